/*
 * Fills `localStorage` with entries under old names, runs both migration steps and checks what is
 * stored afterwards. The uid is bound between the two calls because `patchUserData` composes old
 * and new names from the suffix of `persist.user`. One case follows moves that succeed, the other
 * writes that fail.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'

/** A page that was just loaded. */
async function freshPage() {
  // The done flags are module variables; without a reset the second test would skip the moves.
  // Both imports follow the same reset, so they share one `persist`.
  vi.resetModules()
  return { ...(await import('./persist')), ...(await import('./persist-migrations')) }
}

beforeEach(() => localStorage.clear())

describe('entries of older versions', () => {
  it('move to their current names, once per page', async () => {
    const { persist, patchGeneralData, patchUserData } = await freshPage()
    const old = {
      _qox__userObj: '{"user_uid":"amelia","user_attr":{"a":1},"token":""}',
      _qox__userDeviceId: '12345',
      _guestLoginCreds: '{"code":"77"}',
      'last-known-hash': '123e4',
      _linkPreviewCache_1: 'x',
      unrelated: 'stays',
      '_darkMode:amelia': 'always',
      '_teamDraft:amelia': '{"name":"ICU"}',
      '_darkMode:tom': 'never',
    }
    for (const [key, text] of Object.entries(old)) localStorage.setItem(key, text)

    patchGeneralData()
    persist.user = 'amelia'
    patchUserData()

    expect(persist.obfuscation.getItem('lastLogin')).toEqual({
      userObj: { user_uid: 'amelia', user_attr: { a: 1 } },
      deviceId: '12345',
    })
    expect(persist.obfuscation.getItem('guestLoginCreds')).toEqual({ code: '77' })
    // Without `raw`, 123e4 would come back as the number 1230000.
    expect(persist.getItem('lastHash', null, { raw: true })).toBe('123e4')
    expect(persist.user.getItem('darkMode')).toBe('always')
    expect(persist.user.obfuscation.getItem('teamDraft')).toEqual({ name: 'ICU' })
    const left = Object.keys(localStorage).filter((key) => !/^(🧭|👤) /u.test(key))
    // Old user entries are looked up with the bound uid, as in `_darkMode:amelia`, so Tom's entry
    // is not touched.
    expect(left.sort()).toEqual(['_darkMode:tom', 'unrelated'])

    localStorage.setItem('last-known-hash', 'later')
    patchGeneralData()
    expect(localStorage.getItem('last-known-hash')).toBe('later')
  })

  it('stay if the new ones cannot be written', async () => {
    const { PersistTool, persist, patchGeneralData, patchUserData } = await freshPage()
    localStorage.setItem('_qox__userObj', '{"user_uid":"amelia","token":"t"}')
    localStorage.setItem('_patientDraft:amelia', '{"name":"Harold"}')
    const before = { ...localStorage }
    vi.spyOn(PersistTool.prototype, 'setItem').mockReturnValue(undefined)
    patchGeneralData()
    persist.user = 'amelia'
    patchUserData()
    expect({ ...localStorage }).toEqual(before)
  })
})
