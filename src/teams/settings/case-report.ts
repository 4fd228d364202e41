import type { CaseMetrics } from '@/core/protocol/teams'
import type { Identifier } from '@/core/records/identifiers'
import type { KnownTeam, TeamCaseKind } from '@/core/records/teams'
import { fullCaseNumber } from '@/core/records/case-label'
import type { Cell, Table } from '@/shared/files/csv'
import { csvDuration, csvStamp, csvTime, quoted } from '@/shared/files/csv'
import { normaliseIdentifierObj } from '@/threads/lines/identifier-changes'

/** The prefix of the columns with the guest's name, by the kind of cases. */
const people: Partial<Record<TeamCaseKind, string>> = { guest: 'Guest', patient: 'Patient' }

const hasColumn = ({ type }: Pick<Identifier, 'type'>) => !type?.startsWith('phone')

/** Gives the labels of the template's identifiers, then the others in the cases. Leaves out phone numbers. */
function identifierLabels(team: KnownTeam, kind: TeamCaseKind, rows: CaseMetrics[]): string[] {
  if (kind === 'standard') return []
  const all = [
    ...(team.case_identifiers?.[kind] ?? []),
    ...rows.flatMap(({ identifiers }) => identifiers ?? []),
  ]
  return [...new Set(all.filter(hasColumn).map(({ label }) => label || 'Unknown'))]
}

const identifierText = ({ value, type }: Pick<Identifier, 'value' | 'type'>) =>
  value && typeof value === 'object' ? normaliseIdentifierObj(value, type) : value

const stateLabel = ({ state, claimer_name }: CaseMetrics) =>
  state === 'CLOSED' ? [] : [claimer_name ? 'CLAIMED' : 'UNCLAIMED']

/** Gives the report about a team's cases of one kind. */
export function caseReport(team: KnownTeam, kind: TeamCaseKind, rows: CaseMetrics[], host: string): Table {
  const { team_uid, case_prefix } = team
  const labels = identifierLabels(team, kind, rows)
  const person = people[kind]

  const cells = (row: CaseMetrics): Cell[] => [
    csvTime(row.last_change),
    fullCaseNumber(case_prefix, row.case_id),
    row.state,
    quoted(row.subject ?? ''),
    row.priority,
    ...(person ? [quoted(row.guest_name?.first_name ?? ''), quoted(row.guest_name?.last_name ?? '')] : []),
    quoted(row.creator_name ?? ''),
    quoted(row.claimer_name || null),
    csvTime(row.date_created),
    csvTime(row.date_claimed),
    csvTime(row.date_closed),
    csvDuration(row.date_created, row.date_claimed),
    csvDuration(row.date_created, row.date_closed),
    quoted(row.closing_notes || null),
    `${host}/teams/${team_uid}/case/${row.case_id}`,
    quoted([...stateLabel(row), ...(row.labels ?? [])].join(',')),
    ...labels.map((label) => {
      const found = row.identifiers?.find((one) => hasColumn(one) && (one.label || 'Unknown') === label)
      return quoted(found && identifierText(found))
    }),
  ]

  return {
    name: `team_${team_uid}_${kind}_case_metrics_${csvStamp()}`,
    header: [
      'Last Change',
      'Case number',
      'Case state',
      'Case Subject',
      'Case Priority',
      ...(person ? [`${person} First Name`, `${person} Last Name`] : []),
      'Creator',
      'Claimer',
      'Date Created',
      'Date Claimed',
      'Date Closed',
      'Time to Claim',
      'Time to Close',
      'Closing notes',
      'URL',
      'Case Labels',
      ...labels.map((label) => `IDF: ${label}`),
    ],
    rows: rows.map(cells),
  }
}
