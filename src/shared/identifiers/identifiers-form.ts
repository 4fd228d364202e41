/*
 * Keeps an editable, expanded copy of a list of identifiers in step with the compact list of its
 * host. Two deep watchers carry changes, one in each direction, and each acts only if the compact
 * forms differ, which keeps them from triggering each other forever. The errors join the refusals
 * of the server with the local checks, and check() hands out the compact list only when none is
 * left.
 */
import { computed, ref, watch } from 'vue'
import type { Identifier, IdentifierValue, NameValue } from '@/core/records/identifiers'
import { useI18n } from '@/core/region'
import { useAfterTyping } from '../forms/after-typing'
import { trimValues } from '../forms/form'
import type { RefusedIdentifier } from './identifier-errors'
import { identifierError } from './identifier-errors'
import type { ExpandedIdentifier } from './identifiers'
import { compactIdentifiers, expandIdentifiers, identifierBase, makeTypesMap } from './identifiers'
import { usePhoneParser } from '../forms/fields/phone-parser'
import { useSlowPatterns } from './slow-patterns'
import { anyDifference } from '@/core/plain'

interface Host {
  given(): Identifier[]
  serverErrors(): RefusedIdentifier[]
  /** Takes the edited list in its compact form. */
  change(identifiers: Identifier[]): void
}

/** Keeps the identifiers that the user fills in, and their errors. */
export function useIdentifiersForm({ given, serverErrors, change }: Host) {
  const { i18n } = useI18n()

  const rows = ref<ExpandedIdentifier[]>([])
  const compactRows = () => compactIdentifiers(rows.value)
  watch(
    given,
    (list) => {
      // The types map is built from the list itself, so a type such as "date:DOB" is known here
      // without any presets.
      if (anyDifference(list, compactRows())) rows.value = expandIdentifiers(list, makeTypesMap(null, list))
    },
    { deep: true, immediate: true },
  )
  watch(
    rows,
    () => {
      const compact = compactRows()
      // Expanding gives a uid to an identifier that has none, so the compact list can differ from
      // the given one before the user edits anything.
      if (anyDifference(compact, given())) change(compact)
    },
    { deep: true, immediate: true },
  )

  const refused = ref<Record<string, string>>({})
  watch(
    serverErrors,
    (list) => {
      // A refusal without a uid or a message is dropped, as it could not be shown at a row. If a
      // uid occurs twice, the later message wins.
      const known = list.flatMap(({ uid, message }) =>
        uid && message ? [[uid, message.replace('Required Field', 'Required')]] : [],
      )
      refused.value = Object.fromEntries(known)
    },
    { deep: true, immediate: true },
  )

  const { parse, loadParser } = usePhoneParser(() => rows.value)
  const { fitsSlowly, settled } = useSlowPatterns()
  const errors = computed<Record<string, string>>(() => {
    const checks = { parse: parse.value, mobile: i18n.value.mobile, fitsSlowly }
    const found = rows.value.flatMap((row) => {
      // A refusal hides the result of the local check for as long as it is kept.
      const error = refused.value[row.uid] ?? identifierError(row, checks)
      return error ? [[row.uid, error]] : []
    })
    return Object.fromEntries(found)
  })

  const { shown: shownErrors, typed, stop } = useAfterTyping(() => errors.value)

  function write(row: ExpandedIdentifier, value: IdentifierValue) {
    row.value = value
    // The refusal was about the old value. If it stayed, the row would keep its error and check()
    // could not succeed.
    delete refused.value[row.uid]
    typed()
  }

  /** Gives the current list, or undefined if it has errors. */
  async function check(): Promise<Identifier[] | undefined> {
    await loadParser()
    // Trims the names here, because Enter does not leave the field.
    for (const { type, value } of rows.value)
      if (identifierBase(type) === 'name') trimValues(value as NameValue, ['first_name', 'last_name'])
    stop()
    // A slow pattern counts as fitting until its worker has answered, so reading the errors
    // directly could miss one.
    return (await settled(() => Object.keys(errors.value).length)) ? undefined : compactRows()
  }

  const isRefused = ({ uid }: ExpandedIdentifier) => uid in refused.value

  return { rows, shownErrors, isRefused, write, check, loadParser }
}
