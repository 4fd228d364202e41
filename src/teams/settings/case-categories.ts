import type { CaseCategory, TeamCaseKind } from '@/core/records/teams'

/** Normalises a category, so that an unchanged one compares as equal. */
export const tidyCategory = (entry: CaseCategory): CaseCategory => ({
  ...entry,
  custom_response: !!entry.custom_response,
  custom_response_message: entry.custom_response ? (entry.custom_response_message ?? null) : null,
})

const nameOf = ({ category }: CaseCategory) => category.trim().toLowerCase()

/** Compares by uid, or by name if one of them is not saved yet and has none. */
export const isSameCategory = (one: CaseCategory, other: CaseCategory): boolean =>
  one.type === other.type &&
  (one.category_uid && other.category_uid
    ? one.category_uid === other.category_uid
    : !!one.is_other_category === !!other.is_other_category &&
      (!!one.is_other_category || nameOf(one) === nameOf(other)))

/** Whether guests can choose the category. */
export const isVisible = ({ is_other_category, other_enabled }: CaseCategory): boolean =>
  !is_other_category || !!other_enabled

export const newCategory = (type: TeamCaseKind): CaseCategory => ({ type, category: '', priority: 'NORMAL' })

export const newOther = (type: TeamCaseKind): CaseCategory => ({
  type,
  priority: 'NORMAL',
  category: 'Other',
  is_other_category: true,
  other_enabled: false,
})

export const emptyResponse = "Auto-response can't be empty"

/** Gives the problems of the entries by their positions. */
export function categoryProblems(entries: CaseCategory[]): Map<number, string> {
  const names = entries.map(nameOf)
  const problemOf = (entry: CaseCategory, place: number) => {
    const isEmpty = !names[place] && "Category can't be empty"
    const lacksPriority = !entry.priority && 'Priority required'
    const lacksResponse = !!entry.custom_response && !entry.custom_response_message?.trim() && emptyResponse
    const isTwice = names.indexOf(names[place]!) < place && 'Category already exists'
    return entry.is_other_category
      ? lacksPriority || isEmpty || isTwice || lacksResponse
      : isTwice || lacksPriority || lacksResponse || isEmpty
  }
  return new Map(
    entries.flatMap((entry, place) => {
      const problem = problemOf(entry, place)
      return problem ? [[place, problem]] : []
    }),
  )
}
