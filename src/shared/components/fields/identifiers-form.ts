import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { Identifier, IdentifierValue, NameValue } from '@/core/records/identifiers'
import { sameContent } from '@/core/records/upsertable'
import { useI18n } from '@/core/region'
import type { PhoneCheck } from '../../identifier-errors'
import { identifierError } from '../../identifier-errors'
import type { ExpandedIdentifier } from '../../identifiers'
import { trimValues } from '../../composables/form'
import { compactIdentifiers, expandIdentifiers, identifierBase, makeTypesMap } from '../../identifiers'

export interface ServerError {
  /** Of the identifier. */
  uid?: string
  message?: string
}

interface Host {
  given(): Identifier[]
  serverErrors(): ServerError[]
  /** Takes the edited list in its compact form. */
  change(identifiers: Identifier[]): void
}

const typingPause = 250

/** Identifiers that somebody fills in, and what is wrong with them. */
export function useIdentifiersForm({ given, serverErrors, change }: Host) {
  const { i18n } = useI18n()

  const rows = ref<ExpandedIdentifier[]>([])
  const compactRows = () => compactIdentifiers(rows.value)
  watch(
    given,
    (list) => {
      if (!sameContent(list, compactRows())) rows.value = expandIdentifiers(list, makeTypesMap(null, list))
    },
    { deep: true, immediate: true },
  )
  watch(
    rows,
    () => {
      const compact = compactRows()
      if (!sameContent(compact, given())) change(compact)
    },
    { deep: true, immediate: true },
  )

  const refused = ref<Record<string, string>>({})
  watch(
    serverErrors,
    (list) => {
      const known = list.flatMap(({ uid, message }) =>
        uid && message ? [[uid, message.replace('Required Field', 'Required')]] : [],
      )
      refused.value = Object.fromEntries(known)
    },
    { deep: true, immediate: true },
  )

  const parse = shallowRef<PhoneCheck['parse']>()
  async function loadPhoneCheck() {
    if (parse.value || !rows.value.some(({ type }) => identifierBase(type) === 'phone')) return
    parse.value = (await import('../../phone-number')).zoziParsePhoneNumber
  }

  const errors = computed<Record<string, string>>(() => {
    const check = { parse: parse.value, mobile: i18n.value.mobile }
    const found = rows.value.flatMap((row) => {
      const error = refused.value[row.uid] ?? identifierError(row, check)
      return error ? [[row.uid, error]] : []
    })
    return Object.fromEntries(found)
  })

  /** The messages stand still while somebody types. */
  const shownErrors = shallowRef(errors.value)
  const isTyping = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  watch([errors, isTyping], () => {
    if (!isTyping.value) shownErrors.value = errors.value
  })
  onScopeDispose(() => clearTimeout(timer))

  function write(row: ExpandedIdentifier, value: IdentifierValue) {
    row.value = value
    delete refused.value[row.uid]
    isTyping.value = true
    clearTimeout(timer)
    timer = setTimeout(() => (isTyping.value = false), typingPause)
  }

  /** Gives the list as it stands now, if nothing is wrong with it. */
  async function check(): Promise<Identifier[] | undefined> {
    await loadPhoneCheck()
    // Enter leaves no field.
    for (const { type, value } of rows.value)
      if (identifierBase(type) === 'name') trimValues(value as NameValue, ['first_name', 'last_name'])
    isTyping.value = false
    return Object.keys(errors.value).length ? undefined : compactRows()
  }

  const isRefused = ({ uid }: ExpandedIdentifier) => uid in refused.value

  return { rows, shownErrors, isRefused, write, check, loadPhoneCheck }
}
