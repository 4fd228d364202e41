import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium } from '@playwright/test'
import type { Sandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import { chromiumArgs, chromiumPath } from './chromium'
import { slowLine } from './slow-line'

/** What the guests' page loads first: scripts and styles, compressed (KB). */
export function guestWeight(siteFolder: string): number {
  const page = readFileSync(join(siteFolder, 'index-guest.html'), 'utf8')
  const files = [...page.matchAll(/(?:src|href)="(\/[^"]+\.(?:js|css))"/g)].map(([, path]) => path!)
  return files.reduce((sum, path) => sum + gzipSync(readFileSync(join(siteFolder, path))).length, 0) / 1024
}

/** Until a guest can type an address, on a phone far away: the first time, and again (ms). */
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
    const page = await context.newPage()
    // A new window is busy with itself at first.
    await page.waitForTimeout(1000)
    const usable = async () => {
      const time = await page.waitForFunction(
        () => document.querySelector('[data-qe-old="input:register:email"]') && performance.now(),
      )
      return (await time.jsonValue()) as number
    }
    await page.goto(`http://localhost:6011/chat/${uidOf('team:respiratory')}/new`, { waitUntil: 'commit' })
    cold.push(await usable())
    await page.waitForTimeout(1500)
    await page.reload({ waitUntil: 'commit' })
    warm.push(await usable())
    await context.close()
  }
  await browser.close()
  site.close()
  server.close()
  return { cold, warm }
}
