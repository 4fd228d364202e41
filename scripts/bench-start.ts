import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { BrowserContext, Page } from '@playwright/test'
import { chromium } from '@playwright/test'
import { storedSession } from '../e2e/stored-session'
import { personUid } from '../sandbox/account/people'
import type { Sandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import { chromiumArgs, chromiumPath } from './chromium'
import { slowLine } from './slow-line'

const conversation = `/messages/${uidOf('group:ward-7b')}`
const listRow = '.messages-list .list-item__name:not(:empty)'
const threadLine = '.thread-display .msg-item'
const painted = 'First paints: '

/**
 * Switches off Playwright's emulation of the screen. It ends with the page, so a reload would draw the old
 * page once more.
 */
const asPeopleHaveIt = {
  viewport: null,
  colorScheme: null,
  reducedMotion: null,
  forcedColors: null,
  contrast: null,
} as const

/** Gives the compressed size of the scripts and styles that a page loads first (KB). */
export function firstLoad(site: string, page: string): number {
  const links = readFileSync(join(site, page), 'utf8').matchAll(
    /(?:src|href)="(\/[^"]+-[\w-]+\.(?:js|css))"/g,
  )
  return [...links].reduce((sum, [, path]) => sum + statSync(join(site, `${path}.br`)).size, 0) / 1024
}

export interface Start {
  /**
   * The time from the navigation to the first painted row of the list, and to the first painted message (ms).
   */
  list: number
  thread: number
  /** The number of files requested until then. */
  scripts: number
  styles: number
}

/** Runs in the page: logs when each element was first painted, once all have been. */
function tellFirstPaints({ selectors, painted }: { selectors: string[]; painted: string }) {
  const seen: Record<string, number> = {}
  // The page may replace `console.info`.
  const tell = console.info.bind(console)
  const look = () => {
    for (const selector of selectors) {
      if (selector in seen || !document.querySelector(selector)) continue
      seen[selector] = NaN
      const { port1, port2: ask } = new MessageChannel()
      port1.onmessage = () => {
        seen[selector] = performance.now()
        if (selectors.every((one) => seen[one]! > 0)) tell(painted + JSON.stringify(seen))
      }
      ask.postMessage(null)
    }
    if (Object.keys(seen).length < selectors.length) requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
}

/**
 * Opens a window and gives a function that opens a page there and tells when each element was first painted
 * (ms). Uses no Playwright helpers while the page starts, because they take 50 ms.
 */
export async function watchedPage(context: BrowserContext, selectors: string[]) {
  await context.addInitScript('globalThis.__name = (value) => value')
  await context.addInitScript(tellFirstPaints, { selectors, painted })
  const page = await context.newPage()
  // A new window needs some time for its own start.
  await page.waitForTimeout(1000)
  return async (open: (page: Page) => Promise<unknown>) => {
    const [message] = await Promise.all([
      page.waitForEvent('console', (message) => message.text().startsWith(painted)),
      open(page),
    ])
    return JSON.parse(message.text().slice(painted.length)) as Record<string, number>
  }
}

async function start(context: BrowserContext, open: () => Promise<Record<string, number>>): Promise<Start> {
  const files: string[] = []
  const note = (request: { url(): string; resourceType(): string }) => files.push(request.resourceType())
  context.on('request', note)
  const times = await open()
  context.off('request', note)
  const count = (type: string) => files.filter((file) => file === type).length
  return {
    list: times[listRow]!,
    thread: times[threadLine]!,
    scripts: count('script'),
    styles: count('stylesheet'),
  }
}

/**
 * Measures opening a conversation without a cache, at the first reload and at the second one. At the first
 * reload, the browser also stores the compiled scripts, which happens once after each release.
 */
export async function measureStarts(ports: { site: number; sandbox: Sandbox }, runs: number) {
  const browser = await chromium.launch({
    executablePath: chromiumPath(),
    args: [...chromiumArgs(ports.site, ports.sandbox.port), '--window-size=1440,987'],
  })
  const cold: Start[] = []
  const reloadedFirst: Start[] = []
  const reloaded: Start[] = []
  // The first run only warms up the server.
  for (let run = -1; run < runs; run++) {
    const context = await browser.newContext({
      ...asPeopleHaveIt,
      storageState: storedSession(ports.sandbox.world, personUid('amelia')),
    })
    const open = await watchedPage(context, [listRow, threadLine])
    const first = await start(context, () =>
      open((page) => page.goto(`http://localhost:6001${conversation}`)),
    )
    const again = () =>
      start(context, () =>
        open(async (page) => {
          await page.waitForTimeout(3500)
          await page.reload()
        }),
      )
    const second = await again()
    const third = await again()
    if (run >= 0) {
      cold.push(first)
      reloadedFirst.push(second)
      reloaded.push(third)
    }
    await context.close()
  }
  await browser.close()
  return { cold, reloadedFirst, reloaded }
}

/** Measures the same over a slow connection. */
export async function measureSlowStarts(ports: { site: number; sandbox: Sandbox }, runs: number) {
  const line = { roundTrip: 80, megabits: 10 }
  const site = await slowLine(ports.site, line)
  const server = await slowLine(ports.sandbox.port, line)
  const starts = await measureStarts(
    { site: site.port, sandbox: { ...ports.sandbox, port: server.port } },
    runs,
  )
  site.close()
  server.close()
  return starts
}
