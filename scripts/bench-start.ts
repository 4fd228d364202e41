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

/** What Playwright pretends of a screen ends with the page: during a reload, the old page would be drawn once more. */
const asPeopleHaveIt = {
  viewport: null,
  colorScheme: null,
  reducedMotion: null,
  forcedColors: null,
  contrast: null,
} as const

/** What a page loads first: scripts and styles, compressed (KB). */
export function firstLoad(site: string, page: string): number {
  const links = readFileSync(join(site, page), 'utf8').matchAll(
    /(?:src|href)="(\/[^"]+-[\w-]+\.(?:js|css))"/g,
  )
  return [...links].reduce((sum, [, path]) => sum + statSync(join(site, `${path}.br`)).size, 0) / 1024
}

export interface Start {
  /** From the call of the page until the first row of the list is painted, and the first message (ms). */
  list: number
  thread: number
  /** What was asked for until then. */
  scripts: number
  styles: number
}

/** Tells the console when all of these have been painted for the first time. */
function tellFirstPaints({ selectors, painted }: { selectors: string[]; painted: string }) {
  const seen: Record<string, number> = {}
  // The page may replace it.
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
 * Opens a new window, and gives the function that opens a page there and tells when each of the elements was first
 * painted (ms). Nothing is put into the page while it starts: Playwright's own helpers take 50 ms of its time.
 */
export async function watchedPage(context: BrowserContext, selectors: string[]) {
  await context.addInitScript('globalThis.__name = (value) => value')
  await context.addInitScript(tellFirstPaints, { selectors, painted })
  const page = await context.newPage()
  // A new window is busy with itself at first.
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
 * Opens a conversation in a browser that has only the session, and then again by reloading the page. At the
 * first reload the browser also stores the compiled scripts, which it does once after each release.
 */
export async function measureStarts(ports: { site: number; sandbox: Sandbox }, runs: number) {
  const browser = await chromium.launch({
    executablePath: chromiumPath(),
    args: [...chromiumArgs(ports.site, ports.sandbox.port), '--window-size=1440,987'],
  })
  const cold: Start[] = []
  const reloadedFirst: Start[] = []
  const reloaded: Start[] = []
  // The first one also warms up the server.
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

/** The same over a line as people have it at home, to a server in the next state. */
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
