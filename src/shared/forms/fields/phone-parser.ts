import { shallowRef } from 'vue'
import type { Identifier } from '@/core/records/identifiers'
import type { PhoneCheck } from '../../identifiers/identifier-errors'
import { identifierBase } from '../../identifiers/identifiers'

/** What judges phone numbers is heavy, and loaded where there are some. */
export function usePhoneParser(identifiers: () => Identifier[]) {
  const parse = shallowRef<PhoneCheck['parse']>()

  async function loadParser() {
    if (parse.value || !identifiers().some(({ type }) => identifierBase(type) === 'phone')) return
    parse.value = (await import('./phone-number')).zoziParsePhoneNumber
  }

  return { parse, loadParser }
}
