import type { Envelope } from '@/core/protocol/envelope'
import type { ProfessionEntry } from '@/core/records/own-user'
import type { Root } from '@/core/root'

/** The lists that a field offers. */
export interface WorkLists {
  profession?: boolean
  specialty?: boolean
}

/** A selected entry of one list. Its id is null if only the other list contains the label. */
export type ChosenWork = Omit<ProfessionEntry, 'id'> & { id: string | null }

/** A profession or specialty; has both ids if both lists contain it. */
export interface WorkRow {
  label: string
  profession_id: string | null
  specialty_id: string | null
  license_required?: boolean
  icon: string
}

const makeRow =
  (isProfession: boolean) =>
  ({ id, label, license_required }: ProfessionEntry): WorkRow => ({
    label,
    profession_id: isProfession ? id : null,
    specialty_id: isProfession ? null : id,
    license_required,
    icon: isProfession ? 'icon-user' : 'icon-star',
  })

/** Merges the entries with the same label. */
function merged(rows: WorkRow[]): WorkRow[] {
  const byLabel = new Map<string, WorkRow>()
  for (const row of rows) {
    const first = byLabel.get(row.label)
    if (!first) byLabel.set(row.label, { ...row })
    else if (first.profession_id) first.specialty_id = row.specialty_id
    else first.profession_id = row.profession_id
  }
  return [...byLabel.values()]
}

/** Searches the lists. Gives an error if one of them fails. */
export async function findWork(
  root: Root,
  searchText: string,
  { profession, specialty }: WorkLists,
  combine = false,
): Promise<Envelope<WorkRow[]>> {
  const query = { searchText, limit: 999 }
  const lists = [
    ...(profession ? ['find-medical-profession' as const] : []),
    ...(specialty ? ['find-medical-specialty' as const] : []),
  ]
  const replies = await Promise.all(lists.map((list) => root.wsFetchList(list, query)))
  const refusal = replies.find(({ data, error }) => error || !data)
  if (refusal) return { error: refusal.error }
  const rows = replies.flatMap(({ data }, at) => data!.map(makeRow(lists[at] === 'find-medical-profession')))
  if (!searchText) rows.sort((one, other) => one.label.localeCompare(other.label))
  return { data: combine ? merged(rows) : rows }
}
