import { expect, it } from 'vitest'
import type { CaseMetrics } from '@/core/protocol/teams'
import type { KnownTeam } from '@/core/records/teams'
import { csvText } from '@/shared/files/csv'
import { caseReport } from './case-report'

const team = {
  team_uid: 'resp',
  case_prefix: 'RESP',
  case_identifiers: {
    standard: [],
    patient: [],
    guest: [{ label: 'Ward, bed', type: 'text' }, { label: 'Mobile', type: 'phone:Home' }, { type: 'name' }],
  },
} as Partial<KnownTeam> as KnownTeam

const at = (hour: number, minute = 0) => new Date(2026, 2, 3, hour, minute).getTime()
const row: CaseMetrics = {
  case_id: 42,
  state: 'OPEN',
  subject: 'Oxygen, "now"',
  priority: 'HIGH',
  guest_name: { first_name: '=1+1', last_name: 'Ellery' },
  creator_name: 'Ruth Ellery',
  claimer_name: 'Amelia Forde',
  last_change: at(15, 4),
  date_created: at(13),
  date_claimed: at(14, 30),
  date_closed: null,
  closing_notes: null,
  labels: ['Home oxygen'],
  identifiers: [
    { label: 'Ward, bed', type: 'text', value: '7B, 2' },
    { label: '', type: 'name', value: { first_name: 'Ada', last_name: 'Byron' } },
    { label: 'Weight', type: 'text', value: '-5' },
  ],
}

it('writes a guest case with the identifiers of the team and of the case', () => {
  const { name, header, rows } = caseReport(team, 'guest', [row], 'https://zozi.test')
  expect(name).toMatch(/^team_resp_guest_case_metrics_\d{8}_\d{6}$/)
  const [heading, line] = csvText(header, rows).split('\n')
  expect(heading).toContain(',Guest First Name,Guest Last Name,Creator,')
  expect(heading).toMatch(/,Case Labels,"IDF: Ward, bed",IDF: Unknown,IDF: Weight$/)
  expect(line).toBe(
    '2026/03/03 15:04:00,RESP0042,OPEN,"Oxygen, ""now""",HIGH,"\'=1+1","Ellery","Ruth Ellery","Amelia Forde",' +
      '2026/03/03 13:00:00,2026/03/03 14:30:00,,1 hour 30 minutes,,,https://zozi.test/teams/resp/case/42,' +
      '"CLAIMED,Home oxygen","7B, 2","Ada Byron","-5"',
  )
})
