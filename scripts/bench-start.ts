import type { BrowserContext, Page } from '@playwright/test'
import { chromium } from '@playwright/test'
import { storedSession } from '../e2e/stored-session'
import { personUid } from '../sandbox/people'
import type { Sandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import { chromiumArgs, chromiumPath } from './chromium'
import { slowLine } from './slow-line'

const conversation = `/messages/${uidOf('group:ward-7b')}`
const listRow = '.messages-list .list-item__name:not(:empty)'
const message = '.thread-display .msg-item'

export interface Start {
  /** From the call of the page until the first row of the list is painted, and the first message (ms). */
  list: number
  thread: number
  /** What was asked for until then. */
  scripts: number
  styles: number
}

/** Notes in the page when something is painted for the first time. */
const noteFirstPaints = (selectors: string[]) => {
  const seen: Record<string, number> = {}
  Object.assign(globalThis, { firstPaints: seen })
  const look = () => {
    for (const selector of selectors) {
      if (selector in seen || !document.querySelector(selector)) continue
      seen[selector] = NaN
      const { port1: painted, port2: ask } = new MessageChannel()
      painted.onmessage = () => (seen[selector] = performance.now())
      ask.postMessage(null)
    }
    if (Object.keys(seen).length < selectors.length) requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
}

const firstPaints = async (page: Page) => {
  const times = await page.waitForFunction((count) => {
    const { firstPaints } = globalThis as unknown as { firstPaints?: Record<string, number> }
    const known = Object.values(firstPaints ?? {}).filter((time) => time > 0)
    return known.length === count && firstPaints
  }, 2)
  return times.jsonValue() as Promise<Record<string, number>>
}

async function start(context: BrowserContext, page: Page, open: () => Promise<unknown>): Promise<Start> {
  const files: string[] = []
  const note = (request: { url(): string; resourceType(): string }) => files.push(request.resourceType())
  context.on('request', note)
  await open()
  const times = await firstPaints(page)
  context.off('request', note)
  const count = (type: string) => files.filter((file) => file === type).length
  return {
    list: times[listRow]!,
    thread: times[message]!,
    scripts: count('script'),
    styles: count('stylesheet'),
  }
}

/** Opens a conversation in a browser that has only the session, and then again by reloading the page. */
export async function measureStarts(ports: { site: number; sandbox: Sandbox }, runs: number) {
  const browser = await chromium.launch({
    executablePath: chromiumPath(),
    args: chromiumArgs(ports.site, ports.sandbox.port),
  })
  const cold: Start[] = []
  const reloaded: Start[] = []
  // The first one also warms up the server.
  for (let run = -1; run < runs; run++) {
    const context = await browser.newContext({
      viewport: { width: 1440, height: 900 },
      storageState: storedSession(ports.sandbox.world, personUid('amelia')),
    })
    await context.addInitScript('globalThis.__name = (value) => value')
    await context.addInitScript(noteFirstPaints, [listRow, message])
    const page = await context.newPage()
    const first = await start(context, page, () => page.goto(`http://localhost:6001${conversation}`))
    await page.waitForTimeout(1500)
    const second = await start(context, page, () => page.reload())
    if (run >= 0) {
      cold.push(first)
      reloaded.push(second)
    }
    await context.close()
  }
  await browser.close()
  return { cold, reloaded }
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
