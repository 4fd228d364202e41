import { beforeEach, expect, it, vi } from 'vitest'
import type { Config } from './config'

/** A page that was just loaded from the host. */
async function openPage(host = 'http://localhost:6001') {
  vi.resetModules()
  const { useI18n, useI18nActions } = await import('./region')
  const config = { host, buildInfo: {} } as Config
  return { config, ...useI18n(), ...useI18nActions(config) }
}

beforeEach(() => localStorage.clear())

it.each([
  ['http://localhost:6001', 'AU', 'http://localhost:6021'],
  ['http://localhost:6011', 'US', 'http://localhost:7021'],
  ['http://192.168.1.7:6001', 'US', 'http://192.168.1.7:7021'],
  ['https://app.zozi.example', 'AU', 'https://api-au.zozi.example'],
  ['https://app-preproduction.zozi.example', 'US', 'https://api-us-preproduction.zozi.example'],
  ['https://guest-staging.zozi.example', 'AU', 'https://api-au-staging.zozi.example'],
  ['https://app-lime.zozi-dev.example', 'US', 'https://api-unknown-us.zozi-dev.example'],
  ['https://app-demo.zozi.example', 'AU', 'unknown'],
  ['https://elsewhere.example', 'AU', 'unknown'],
  ['https://app.zozi.example', 'NZ', 'unknown'],
])('%s in %s asks %s', async (host, region, expected) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { config, apiHost, setRegion } = await openPage(host)
  await setRegion(region)
  expect([config.apiHost, config.buildInfo.apiHost, apiHost.value]).toEqual([expected, expected, expected])
  expect(warn).toHaveBeenCalledTimes(expected === 'unknown' ? 1 : 0)
})

it('keeps a region through a reload, and begins with AU', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const first = await openPage()
  await first.checkRegion()
  expect([first.appRegion.value, first.i18n.value.postcode]).toEqual(['AU', 'Post Code'])
  await first.setRegion('US')
  await first.checkRegion()
  expect([first.appRegion.value, first.i18n.value.postcode]).toEqual(['US', 'ZIP Code'])

  const reloaded = await openPage()
  await reloaded.checkRegion()
  expect([reloaded.appRegion.value, reloaded.config.apiHost]).toEqual(['US', 'http://localhost:7021'])
  await reloaded.setRegion('elsewhere')
  expect(reloaded.appRegion.value).toBeNull()

  const unknown = await openPage()
  await unknown.checkRegion()
  expect(unknown.appRegion.value).toBe('AU')
})
