import type { Identifier } from '@/core/records/identifiers'
import type { PatientLog, PatientObj } from '@/core/records/patients'
import { factsOf } from '../facts'
import { plainValue } from './identifier-value'

/** An item of a list: unchanged, inserted or deleted. */
export interface ChangedItem {
  text: string
  change?: 'inserted' | 'deleted'
}

export interface FieldChange {
  label: string
  now: string
  before: string
  items?: ChangedItem[]
}

const isEmpty = (value: unknown) => value === null || value === undefined || value === ''

const identifierText = ({ label, value }: Identifier) => {
  const shown = plainValue(value)
  return shown ? `${label} : ${shown}` : `${label ?? ''}`
}

/**
 * Gives the inserted and deleted items in the order of the rows, each new one before the one that it
 * replaces.
 */
function changedItems(now: Identifier[], before: Identifier[]): ChangedItem[] {
  const [after, earlier] = [now.map(identifierText), before.map(identifierText)]
  return Array.from({ length: Math.max(after.length, earlier.length) }, (_, index): ChangedItem[] => {
    const [added, gone] = [after[index], earlier[index]]
    return [
      ...(added !== undefined && !earlier.includes(added)
        ? [{ text: added, change: 'inserted' } as const]
        : []),
      ...(gone !== undefined && !after.includes(gone) ? [{ text: gone, change: 'deleted' } as const] : []),
    ]
  }).flat()
}

/** Gives the changed fields of an entry of the activity log. */
export function fieldChanges({ details, updated, previous }: PatientLog['body']): FieldChange[] {
  const after: Partial<PatientObj> = details ?? updated ?? {}
  const before: Partial<PatientObj> = previous ?? {}
  return factsOf('log').flatMap(({ field, label, write }): FieldChange[] => {
    if (after[field] === undefined || (isEmpty(after[field]) && isEmpty(before[field]))) return []
    if (field === 'identifiers') {
      const items = changedItems(after.identifiers ?? [], before.identifiers ?? [])
      return items.length ? [{ label, now: '', before: '', items }] : []
    }
    const texts = { label, now: write(after), before: write(before) }
    if (field === 'provider' && !texts.now && !texts.before) texts.now = 'removed'
    return [texts]
  })
}
