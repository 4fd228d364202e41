/*
 * Times how soon the address field of the guest page is painted, in a new browser context for each
 * run, so that no cache carries over. Page and sandbox are both reached through slow lines, and
 * the paint times come from watchedPage. The caller gets the raw times of all runs and takes the
 * medians itself.
 */
import type { Page } from '@playwright/test'
import { chromium } from '@playwright/test'
import type { Sandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import { watchedPage } from './bench-start'
import { chromiumArgs, chromiumPath } from './chromium'
import { slowLine } from './slow-line'

const addressField = '[data-qe-old="input:register:email"]'

/**
 * Measures how long it takes until a guest can type an address over a slow connection, at the first visit and
 * at a repeated one (ms).
 */
export async function measureGuestStarts(ports: { site: number; sandbox: Sandbox }, runs: number) {
  const line = { roundTrip: 80, megabits: 10 }
  const site = await slowLine(ports.site, line)
  const server = await slowLine(ports.sandbox.port, line)
  const browser = await chromium.launch({
    executablePath: chromiumPath(),
    args: chromiumArgs(site.port, server.port),
  })
  const cold: number[] = []
  const warm: number[] = []
  for (let run = 0; run < runs; run++) {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
    const open = await watchedPage(context, [addressField])
    const address = `http://localhost:6011/chat/${uidOf('team:respiratory')}/new`
    cold.push((await open((page) => page.goto(address)))[addressField]!)
    const again = async (page: Page) => {
      // This pause is not part of the result, because the page's clock starts over with the
      // reload.
      await page.waitForTimeout(3500)
      await page.reload()
    }
    // The time of this first reload is dropped.
    await open(again)
    warm.push((await open(again))[addressField]!)
    await context.close()
  }
  await browser.close()
  site.close()
  server.close()
  return { cold, warm }
}
