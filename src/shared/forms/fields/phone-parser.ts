import { shallowRef } from 'vue'
import { loadPart } from '@/core/lazy'
import type { Identifier } from '@/core/records/identifiers'
import type { ValueChecks } from '../../identifiers/identifier-errors'
import { identifierBase } from '../../identifiers/identifiers'

/**
 * Loads the parser for phone numbers only if one of the identifiers needs it, because its library is large.
 */
export function usePhoneParser(identifiers: () => Identifier[]) {
  const parse = shallowRef<ValueChecks['parse']>()

  async function loadParser() {
    if (parse.value || !identifiers().some(({ type }) => identifierBase(type) === 'phone')) return
    parse.value = (await loadPart(() => import('./phone-number'))).zoziParsePhoneNumber
  }

  return { parse, loadParser }
}
