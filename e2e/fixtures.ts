import type { AddressInfo } from 'node:net'
import type { BrowserContext, Locator, Page } from '@playwright/test'
import { test as base, expect } from '@playwright/test'
import { preview } from 'vite'
import { personUid } from '../sandbox/account/people'
import { Mishaps } from '../sandbox/mishaps'
import type { Sandbox } from '../sandbox/server'
import { startSandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import { chromiumArgs } from '../scripts/chromium'
import type { MainRoot } from '../src/core/root'
import { missingScripts } from './missing-scripts'
import { newcomerStorage, storedSession } from './stored-session'

interface TestFixtures {
  /**
   * Opens a new browser in which this person, given by first name, is signed in. More tabs:
   * `page.context().newPage()`.
   */
  openAs(firstName: string, path?: string): Promise<Page>
  freshHospital: void
}

interface WorkerFixtures {
  /** The test server: its data, and switches for faults. */
  sandbox: Sandbox
  /** The same for the region of the United States. */
  americanSandbox: Sandbox
  /** The built site. */
  siteFolder: string
  siteTrouble: Mishaps
  sitePort: number
}

const serverOf = (region: 'AU' | 'US') =>
  [
    async ({}, use: (sandbox: Sandbox) => Promise<void>) => {
      const sandbox = await startSandbox({ port: 0, quiet: true, region, awkward: 7 })
      await use(sandbox)
      await sandbox.close()
    },
    { scope: 'worker' },
  ] as const

export const test = base.extend<TestFixtures, WorkerFixtures>({
  sandbox: [...serverOf('AU')],
  americanSandbox: [...serverOf('US')],

  siteFolder: [process.env.ZOZI_TEST_SITE!, { scope: 'worker', option: true }],

  siteTrouble: [async ({}, use) => use(new Mishaps(7)), { scope: 'worker' }],

  sitePort: [
    async ({ siteFolder, siteTrouble }, use) => {
      const site = await preview({
        logLevel: 'silent',
        plugins: [missingScripts(siteFolder, siteTrouble)],
        build: { outDir: siteFolder },
        preview: { port: 0 },
      })
      await use((site.httpServer.address() as AddressInfo).port)
      await site.close()
    },
    { scope: 'worker' },
  ],

  /** Each worker has its own site and server. */
  launchOptions: [
    async ({ launchOptions, sandbox, americanSandbox, sitePort }, use) => {
      await use({
        ...launchOptions,
        executablePath: process.env.ZOZI_CHROMIUM,
        args: chromiumArgs(sitePort, sandbox.port, americanSandbox.port),
      })
    },
    { scope: 'worker' },
  ],

  storageState: async ({}, use) => use(newcomerStorage()),

  freshHospital: [
    async ({ sandbox, americanSandbox, siteTrouble }, use) => {
      siteTrouble.restart()
      for (const server of [sandbox, americanSandbox]) {
        server.onRequest = undefined
        server.faults.clear()
        server.faults.reset()
      }
      await use()
    },
    { auto: true },
  ],

  async openAs({ browser, sandbox, contextOptions }, use) {
    const contexts: BrowserContext[] = []
    const errors: Error[] = []
    await use(async (firstName, path = '/') => {
      const storageState = storedSession(sandbox.world, personUid(firstName))
      const context = await browser.newContext({ ...contextOptions, storageState })
      contexts.push(context)
      context.on('weberror', (failure) => errors.push(failure.error()))
      const page = await context.newPage()
      await page.goto(path)
      return page
    })
    for (const context of contexts) await context.close()
    expect(errors, 'uncaught errors in the pages').toEqual([])
  },
})

interface MountedElement extends Element {
  _vnode?: { component: { proxy: MainRoot } }
}

/** Gives the root store of a page, for state that no screen shows. */
export const rootOf = (page: Page) =>
  page.evaluateHandle(async () => {
    const root = () => document.querySelector<MountedElement>('#app')?._vnode?.component.proxy
    while (!root()) await new Promise(requestAnimationFrame)
    return root()!
  })

/** Answers the question that the page asks. */
export const answerPrompt = (page: Page, answer: string) =>
  page.getByRole('alertdialog').getByRole('button', { name: answer }).click()

/** Makes what has just moved ignore presses for ten times as long, because a busy machine presses late. */
export async function holdLonger(page: Page) {
  const session = await page.context().newCDPSession(page)
  await session.send('Animation.enable')
  await session.send('Animation.setPlaybackRate', { playbackRate: 0.1 })
}

/** Watches a list until its rows next change. Gives whether the moved rows ignore presses at first. */
export async function watchMove(list: Locator): Promise<() => Promise<boolean>> {
  const move = await list.evaluateHandle((rows) => {
    const isHeld = () => [...rows.children].some((row) => getComputedStyle(row).pointerEvents === 'none')
    const held = new Promise<boolean>((resolve) =>
      new MutationObserver(() => requestAnimationFrame(() => resolve(isHeld()))).observe(rows, {
        childList: true,
      }),
    )
    return { held }
  })
  return () => move.evaluate(({ held }) => held)
}

/** Gives the path of a conversation of the test data, by its name there. */
export const thread = (name: string) => `/messages/${uidOf(`group:${name}`)}`

export { expect }
