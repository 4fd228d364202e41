import { beforeEach, describe, expect, it, vi } from 'vitest'
import { isProdHost, isUnknownHost } from './build-info'

const agents = {
  windows: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) like iPhone Chrome/130 Safari/537.36',
  mac: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Version/17.0 Safari/605.1.15',
  iPhone: 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0) Version/17.0 Mobile/15E148 Safari/604.1',
  android: 'Mozilla/5.0 (Linux; Android 14; Pixel 8) Chrome/130 Mobile Safari/537.36',
  tablet: 'Mozilla/5.0 (Linux; Android 14; SM-X700) Chrome/130 Safari/537.36',
}

async function openOn(userAgent: string, platform = '', maxTouchPoints = 0) {
  vi.resetModules()
  vi.stubGlobal('navigator', { userAgent, platform, maxTouchPoints })
  const { buildInfo } = await import('./build-info')
  vi.unstubAllGlobals()
  return buildInfo
}

beforeEach(() => localStorage.clear())

it.each([
  [
    'a Windows machine with a touch screen',
    agents.windows,
    'Win32',
    10,
    { iOS: false, android: false, safari: false },
  ],
  ['a Mac', agents.mac, 'MacIntel', 0, { iOS: false, safari: true }],
  ['an iPad that asks for desktop pages', agents.mac, 'MacIntel', 5, { iOS: 'iPad', safari: true }],
  ['an iPhone', agents.iPhone, 'iPhone', 5, { iOS: 'iPhone', android: false }],
  ['an Android phone', agents.android, 'Linux', 5, { iOS: false, android: 'mobile', safari: false }],
  ['an Android tablet', agents.tablet, 'Linux', 5, { iOS: false, android: 'tablet' }],
] as const)('recognises %s', async (_, userAgent, platform, touchPoints, expected) => {
  expect(await openOn(userAgent, platform, touchPoints)).toMatchObject(expected)
})

it('a phone counts as a phone only while its window is narrow', async () => {
  const buildInfo = await openOn(agents.iPhone, 'iPhone', 5)
  vi.stubGlobal('innerWidth', 720)
  expect(buildInfo.isPhoneWebApp).toBe(true)
  vi.stubGlobal('innerWidth', 721)
  expect(buildInfo.isPhoneWebApp).toBe(false)
  vi.unstubAllGlobals()
})

it('uses the host that a tester has forced, except inside a frame', async () => {
  localStorage.setItem('🧭 qe:forceHost', 'http://192.168.1.7:8100')
  const forced = await openOn(agents.mac)
  expect([forced.host, forced.actualHost]).toEqual(['http://192.168.1.7:6001', location.origin])
  vi.stubGlobal('top', {})
  expect((await openOn(agents.mac)).host).toBe(location.origin)
  vi.unstubAllGlobals()
})

describe('hosts', () => {
  it.each([
    ['https://app.zozi.example/teams', true, false],
    ['guest-demo.zozi.example', true, false],
    ['app.zozi.example:8443', false, true],
    ['https://app-staging.zozi.example', false, false],
    ['http://192.168.1.7:6011', false, false],
    ['https://app.zozi.example.net', false, true],
  ])('%s: production %s, unknown %s', (host, isProduction, isUnknown) => {
    expect([isProdHost(host), isUnknownHost(host)]).toEqual([isProduction, isUnknown])
  })
})
