import type { AddressInfo } from 'node:net'
import type { BrowserContext, Page } from '@playwright/test'
import { test as base, expect } from '@playwright/test'
import { preview } from 'vite'
import { profileOf, startSession } from '../sandbox/accounts'
import { personUid } from '../sandbox/people'
import type { Sandbox } from '../sandbox/server'
import { startSandbox } from '../sandbox/server'
import { persist } from '../src/core/persist'
import type { MainRoot } from '../src/core/root'

const origin = 'http://localhost:6001'

interface TestFixtures {
  /** A browser of its own in which this person is signed in, by first name. More tabs: `page.context().newPage()`. */
  openAs(firstName: string, path?: string): Promise<Page>
  freshHospital: void
}

interface WorkerFixtures {
  /** The stand-in server: its world, and switches for everything that goes wrong. */
  sandbox: Sandbox
  sitePort: number
}

/** What the browser of somebody who signed in earlier has stored. */
function storedSession({ world }: Sandbox, user_uid: string) {
  const localStorage: { name: string; value: string }[] = []
  const { approved, validated, registrationStatus, user_attr } = profileOf(world, user_uid)
  const token = startSession(world, user_uid)
  const userObj = { user_uid, token, approved, validated, registrationStatus, user_attr }
  const storage = { setItem: (name: string, value: string) => void localStorage.push({ name, value }) }
  persist.obfuscation.setItem('lastLogin', { userObj }, { localStorage: storage as Storage })
  return { cookies: [], origins: [{ origin, localStorage }] }
}

export const test = base.extend<TestFixtures, WorkerFixtures>({
  sandbox: [
    async ({}, use) => {
      const sandbox = await startSandbox({ port: 0, quiet: true })
      await use(sandbox)
      await sandbox.close()
    },
    { scope: 'worker' },
  ],

  sitePort: [
    async ({}, use) => {
      const site = await preview({
        logLevel: 'silent',
        build: { outDir: process.env.ZOZI_TEST_SITE },
        preview: { port: 0 },
      })
      await use((site.httpServer.address() as AddressInfo).port)
      await site.close()
    },
    { scope: 'worker' },
  ],

  /** The page believes itself on port 6001 and its server on 6021; each worker has both to itself. */
  launchOptions: [
    async ({ launchOptions, sandbox, sitePort }, use) => {
      const ports = `MAP localhost:6001 127.0.0.1:${sitePort}, MAP localhost:6021 127.0.0.1:${sandbox.port}`
      await use({
        ...launchOptions,
        executablePath: process.env.ZOZI_CHROMIUM,
        args: [
          `--host-resolver-rules=${ports}`,
          '--disable-background-networking',
          '--disable-sync',
          '--no-first-run',
        ],
      })
    },
    { scope: 'worker' },
  ],

  freshHospital: [
    async ({ sandbox }, use) => {
      sandbox.onRequest = undefined
      sandbox.faults.clear()
      sandbox.faults.reset()
      await use()
    },
    { auto: true },
  ],

  async openAs({ browser, sandbox, contextOptions }, use) {
    const contexts: BrowserContext[] = []
    const errors: Error[] = []
    await use(async (firstName, path = '/') => {
      const storageState = storedSession(sandbox, personUid(firstName))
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

/** The root store of a page, for what no screen shows. */
export const rootOf = (page: Page) =>
  page.evaluateHandle(async () => {
    const root = () => document.querySelector<MountedElement>('#app')?._vnode?.component.proxy
    while (!root()) await new Promise(requestAnimationFrame)
    return root()!
  })

export { expect }
