/*
 * Exercises the shared `persist` store against both browser storages: round trips of values,
 * separation by user, listeners and refused access. The module is loaded once here, so the bound
 * user and the listener map outlive a test. `beforeEach` empties the storages and unbinds the
 * user, while listeners stay registered unless `off` removes them.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { PersistTool, persist } from './persist'

/**
 * Browsers send this event only to the other pages of an origin, so a plain write within the test
 * would call no listener.
 */
const otherPageWrites = (key: string | null, newValue: string | null) =>
  window.dispatchEvent(new StorageEvent('storage', { key, newValue }))

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  persist.user = null
})

describe('the persist tool', () => {
  it.each([
    ['a record', { a: [1, null, 'x'] }, { a: [1, null, 'x'] }],
    ['a text', 'hello', 'hello'],
    ['a text that is JSON', 'true', true],
    ['emoji and other scripts', { note: 'Überwachung 👍🏽 한국어 🧭' }, { note: 'Überwachung 👍🏽 한국어 🧭' }],
    ['false', false, false],
    ['the text "null"', 'null', 'default'],
    ['nothing', null, 'default'],
  ])('reads back %s, plain and scrambled', (_, value, expected) => {
    for (const store of [persist, persist.obfuscation]) {
      // The earlier value proves that null removes the entry instead of leaving it. The text
      // "null" is stored, but parses to null and so gives the default too.
      store.setItem('key', 'before')
      store.setItem('key', value)
      expect(store.getItem('key', 'default')).toEqual(expected)
    }
  })

  it('stores scrambled entries unreadable, without halves of surrogate pairs', () => {
    persist.obfuscation.setItem('lastLogin', { token: 'secret 👍🏽' })
    const stored = localStorage.getItem('🧭 lastLogin')!
    expect(stored).not.toContain('secret')
    // Encoding replaces a lone surrogate, so the round trip would then differ. Shifted by 0xe800,
    // the emoji's unit 0xd83d becomes 0xc03d, outside the surrogate range.
    expect(new TextDecoder().decode(new TextEncoder().encode(stored))).toBe(stored)
  })

  it('reads a build hash of digits as text with `raw`', () => {
    persist.setItem('lastHash', '123456789')
    expect(persist.getItem('lastHash', null, { raw: true })).toBe('123456789')
  })

  it('separates the entries of users, and stores nothing without a user', () => {
    persist.user.setItem('darkMode', 'always')
    persist.user = 'amelia'
    persist.user.setItem('darkMode', 'never')
    expect(Object.keys(localStorage)).toEqual(['👤 darkMode:amelia'])
    persist.user = 'tom'
    expect(persist.user.getItem('darkMode', 'auto')).toBe('auto')
    persist.user.clearItems()
    // Only keys ending in `:tom` were cleared, so the entry of amelia is left.
    expect(localStorage.length).toBe(1)
    expect(() => new PersistTool().clearItems()).toThrow('prefix')
  })

  it('uses the session storage where a call asks for it', () => {
    persist.setItem('updaterPressed', 1, { sessionStorage })
    expect(sessionStorage.getItem('🧭 updaterPressed')).toBe('1')
    expect(persist.getItem('updaterPressed')).toBeNull()
  })

  it('reports what another page writes, until the listener is removed', () => {
    const heard = vi.fn()
    persist.on(' a, b ,,c', heard)
    otherPageWrites('🧭 b', '"new"')
    // Lacks the prefix, so it matches no registered full key.
    otherPageWrites('b', 'foreign')
    expect(heard).toHaveBeenCalledOnce()
    expect(heard.mock.lastCall![0]).toMatchObject({ key: 'b', fullKey: '🧭 b', newValue: '"new"' })
    persist.off('a,b', heard)
    otherPageWrites('🧭 b', '1')
    otherPageWrites('🧭 c', '1')
    // One call for `b` before `off`, one for `c` after it.
    expect(heard).toHaveBeenCalledTimes(2)
    // The other page has cleared the storage.
    otherPageWrites(null, null)
    // A null key reaches every callback still registered, here just the one for `c`.
    expect(heard).toHaveBeenCalledTimes(3)
  })

  it('does not throw if the storage is full or refused', () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const refuse = () => {
      throw new DOMException('refused')
    }
    const engine = { setItem: refuse, getItem: refuse, removeItem: refuse } as unknown as Storage
    expect(persist.setItem('key', 1, { localStorage: engine })).toBeUndefined()
    expect(persist.setItem('key', null, { localStorage: engine })).toBeUndefined()
    expect(persist.getItem('key', 'default', { localStorage: engine })).toBe('default')
  })
})
