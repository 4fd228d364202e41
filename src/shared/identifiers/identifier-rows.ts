import type { Ref } from 'vue'
import { computed, ref, watch } from 'vue'
import type { Identifier, PhoneValue } from '@/core/records/identifiers'
import type { ExpandedIdentifier, IdentifierPreset, IdentifierType, IdentifierTypes } from './identifiers'
import {
  BASIC_TYPES,
  compactIdentifiers,
  expandIdentifier,
  expandIdentifiers,
  identifierBase,
  makeTypesMap,
} from './identifiers'
import { anyDifference, deepToRaw } from '@/core/plain'

/** Changes the type of a row. A basic type keeps the texts of the row; a preset type replaces all fields. */
export function withType(
  row: ExpandedIdentifier,
  { _notInTypes, ...type }: IdentifierType,
  types: IdentifierTypes,
): ExpandedIdentifier {
  if (type.custom) return expandIdentifier(deepToRaw(type), types)
  const { uid, label, desc, required, autoask, adv } = row
  return expandIdentifier({ uid, label, desc, required, autoask, adv, type: type.type }, types)
}

export const isBasicType = (type: string): boolean => BASIC_TYPES.some((basic) => basic.type === type)

interface Host {
  list(): Identifier[]
  presets(): IdentifierPreset[]
  /** Whether the user can create option lists. */
  withSelect(): boolean
  defaultCountry(): string | undefined
}

/**
 * Keeps an editor's own copy of a list of identifiers. Fields that were not edited here follow the list,
 * because the creator of a case can answer while a team member has it open.
 */
export function useIdentifierRows({ list, presets, withSelect, defaultCountry }: Host) {
  const typesOf = (identifiers: Identifier[]) => makeTypesMap(presets(), identifiers, withSelect())
  /** Fills in the default country, as phone fields do on their own, so that it does not count as an edit. */
  const withCountry = (row: ExpandedIdentifier) => {
    const phone = row.value as PhoneValue
    if (identifierBase(row.type) === 'phone') phone.code ||= defaultCountry() ?? null
    return row
  }
  const rows = ref([]) as Ref<ExpandedIdentifier[]>
  /** The stored rows, with which the edited ones are compared. */
  const stored = ref([]) as Ref<ExpandedIdentifier[]>
  const types = computed(() => typesOf(rows.value))
  const isDirty = computed(() =>
    anyDifference(compactIdentifiers(rows.value), compactIdentifiers(stored.value)),
  )

  function takeOver(row: ExpandedIdentifier, before: ExpandedIdentifier, now: ExpandedIdentifier) {
    for (const field of new Set([...Object.keys(before), ...Object.keys(now)])) {
      if (anyDifference(row[field], before[field])) continue
      row[field] = deepToRaw(now[field])
      before[field] = deepToRaw(now[field])
    }
  }

  /**
   * Matches an identifier without a uid by its label. Identifiers can lack a uid until they are saved here.
   */
  const withUid = (one: Identifier): Identifier =>
    one.uid ? one : { ...one, uid: stored.value.find(({ label }) => label === one.label)?.uid }

  function follow() {
    const given = deepToRaw(list()).map(withUid)
    if (!anyDifference(given, compactIdentifiers(rows.value))) return
    const expanded = expandIdentifiers(given, typesOf(given)).map(withCountry)
    const now = new Map(expanded.map((one) => [one.uid, one]))
    const known = new Set([...rows.value, ...stored.value].map(({ uid }) => uid))

    for (const before of [...stored.value]) {
      const row = rows.value.find(({ uid }) => uid === before.uid)
      const after = now.get(before.uid)
      if (row && after) takeOver(row, before, after)
      else if (row && !anyDifference(row, before)) {
        rows.value.splice(rows.value.indexOf(row), 1)
        stored.value.splice(stored.value.indexOf(before), 1)
      }
    }
    const added = [...now.values()].filter(({ uid }) => !known.has(uid))
    rows.value.push(...added)
    stored.value.push(...deepToRaw(added))
  }
  watch(list, follow, { deep: true, immediate: true })

  const compactRows = () => compactIdentifiers(deepToRaw(rows.value))

  return {
    rows,
    types,
    isDirty,
    compactRows,
    /** Marks the sent rows as stored. Edits made since then still count as changes. */
    saved: (sent: ExpandedIdentifier[]) => (stored.value = deepToRaw(sent)),
    insertItem(item?: Identifier, index = rows.value.length, replace = false): ExpandedIdentifier {
      const row = expandIdentifier(item, types.value)
      rows.value.splice(index, replace ? 1 : 0, row)
      return row
    },
    removeItem(uid: string) {
      rows.value = rows.value.filter((row) => row.uid !== uid)
    },
  }
}
