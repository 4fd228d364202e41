/*
 * Mounts the window slice on a test root and checks screen tier, title, favicon and link parsing
 * through the real document. Each test must assign the shared `test`, because the clean-up
 * unmounts it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { MainRoot } from '../root'
import { testRoot } from './test-root'
import { windowState } from './window'

const uid = '5b3c0f4e-0000-4000-8000-000000000001'
const host = 'https://app.zozi.example'

/**
 * The slice reads the width only when it starts and on 'resize', so the stub has to come before
 * the event.
 */
const resize = (width: number) => {
  vi.stubGlobal('innerWidth', width)
  window.dispatchEvent(new Event('resize'))
}

const favicon = () => document.querySelector<HTMLLinkElement>('link[rel~="icon"]')!.href.split('/').at(-1)

/**
 * The width is stubbed before the root is made, since `created` measures it. The extra slice
 * listens from the start and so hears the first tier.
 */
function open(width = 1200, buildInfo = {}) {
  vi.stubGlobal('innerWidth', width)
  const tiers: string[] = []
  const listening = {
    created(this: MainRoot) {
      this.when(this, 'tierChange', (tier) => tiers.push(tier))
    },
  }
  const test = testRoot({
    slices: [windowState, listening],
    config: { host, buildInfo: { appType: 'web', ...buildInfo } as never },
    members: { unreadNotifyNumber: 0 },
  })
  // Sets the number before the event, because the favicon is chosen by the member and not by the
  // event's count.
  const unread = (count: number) => {
    test.root.unreadNotifyNumber = count
    test.root.trigger('unread-notifications', count)
  }
  return { ...test, tiers, unread }
}

let test: ReturnType<typeof open>

beforeEach(() => {
  vi.useFakeTimers()
  // Also removes the icon link that an earlier test has added.
  document.head.innerHTML = '<title>Zozi</title>'
})

afterEach(() => {
  // Ends the window listeners and the blinking of this test before the next one starts.
  test.app.unmount()
  vi.unstubAllGlobals()
})

it('announces a tier when the width passes 720 pixels, and once at the start of a wide window', async () => {
  test = open(1200)
  await nextTick()
  expect([test.root.isDesktop, test.tiers]).toEqual([true, ['desktop']])
  // 721 is the narrowest desktop width and 720 the widest mobile one.
  resize(721)
  await nextTick()
  expect(test.tiers).toHaveLength(1)
  resize(720)
  await nextTick()
  expect(test.tiers).toEqual(['desktop', 'mobile'])
  expect(document.documentElement.className).toBe('is-mobile')
})

it('writes the unread number and the screen into the title', () => {
  test = open()
  const titles: string[] = []
  const note = (act: () => void) => {
    act()
    titles.push(document.title)
  }
  note(() => test.root.setMetaTitle(' Ward  (7) \n B '))
  // Every bracketed number goes, the ward's (7) included, from the title and from the remembered
  // screen part alike. Otherwise 'Cases' could not replace 'Ward B' next.
  note(() => test.unread(5))
  note(() => test.root.setMetaTitle('Cases'))
  note(() => test.unread(6))
  note(() => test.root.setMetaTitle())
  note(() => test.unread(0))
  expect(titles).toEqual([
    'Zozi › Ward (7) B',
    '(5) Zozi › Ward B',
    '(5) Zozi › Cases',
    '(6) Zozi › Cases',
    '(6) Zozi',
    'Zozi',
  ])
})

describe('the favicon', () => {
  it('blinks for new unread messages and rests on the alert', () => {
    test = open()
    test.unread(2)
    const seen = Array.from({ length: 6 }, () => {
      vi.advanceTimersByTime(300)
      return favicon()
    })
    const [blink, alert] = ['favicon-blink.ico', 'favicon.ico']
    expect(seen).toEqual([blink, alert, blink, alert, blink, alert])
    // The sixth step, after 1800 ms, ends the interval itself.
    expect(vi.getTimerCount()).toBe(0)
    test.unread(3)
    vi.advanceTimersByTime(300)
    test.unread(0)
    vi.advanceTimersByTime(3000)
    expect(favicon()).toBe('favicon-dull.ico')
  })

  it('stays as it is on Safari', () => {
    test = open(1200, { safari: true })
    test.unread(2)
    expect(document.querySelector('link')).toBeNull()
  })
})

// The host counts only if the link ends there or goes on with a slash, '?' or '#'; hence '.net'
// and '@' make a link external. A path is a preview only if it ends with the uid, so '/chat' stays
// internal.
it.each([
  [`${host}/teams/${uid}`, 'preview-team', `/teams/${uid}`],
  [`#/orgs/${uid}`, 'preview-org', `/orgs/${uid}`],
  [`${host}/#/profile/${uid}`, 'preview-user', `/profile/${uid}`],
  [`${host}/teams/${uid}/chat`, 'internal', `/teams/${uid}/chat`],
  [`${host}/messages?a=1#2`, 'internal', '/messages?a=1#2'],
  [host, 'internal', '/'],
  [`${host}//elsewhere.example/a`, 'internal', '/elsewhere.example/a'],
  [`${host}.net/teams/${uid}`, 'external', undefined],
  [`${host}@elsewhere.example/teams/${uid}`, 'external', undefined],
  ['https://elsewhere.example/', 'external', undefined],
  ['', 'external', undefined],
])('takes the link %s as %s', (link, type, path) => {
  test = open()
  const component = {}
  test.root.$.appContext.config.globalProperties.$router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/teams/:team_uid/:section?', component },
      { path: '/orgs/:org_uid', component },
      { path: '/profile/:contact_uid', component },
    ],
  })
  expect(test.root.zoziParseURI(link)).toMatchObject({ type, href: link, ...(path && { path }) })
})
