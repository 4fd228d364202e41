/*
 * Checks that a URL or a bare host leads to the right guest environment and to the right kind of
 * host.
 */
import { expect, it, vi } from 'vitest'
import { guestEnvByHostStr, guestLocationStrType } from './guest-hosts'

// Replaces only the aliases; `productDomain` stays real, so the rows must match it.
vi.mock('./deployment', async (original) => ({
  ...(await original<object>()),
  guestAliases: {
    production: ['chat.clinic.example'],
    staging: ['try.clinic.example'],
    demo: [],
    preproduction: [],
    development: ['clinic.localhost:6011'],
  },
}))

// `clinic.localhost:6011` is a listed alias, but counts as `zozi` because the pattern for port
// 6011 is tried first.
it.each([
  ['https://guest.zozi.example/chat/1', 'production', 'zozi'],
  ['guest-staging.zozi.example', 'staging', 'zozi'],
  ['192.168.1.7:6011', 'development', 'zozi'],
  ['clinic.localhost:6011', 'development', 'zozi'],
  ['https://try.clinic.example', 'staging', 'alias'],
  ['chat.clinic.example', 'production', 'alias'],
  ['app.zozi.example', undefined, undefined],
  ['guestXzozi.example', undefined, undefined],
  ['', undefined, undefined],
])('%s is %s, %s', (text, environment, type) => {
  expect(guestEnvByHostStr(text)).toBe(environment)
  expect(guestLocationStrType(text, ['try.clinic.example', 'chat.clinic.example'])).toBe(type)
})
