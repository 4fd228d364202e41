import type { Page, Route } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { expect, test, thread } from './fixtures'

const answer = (page: Page) =>
  new Promise<string>((resolve) =>
    page.once('dialog', async (dialog) => {
      await dialog.accept()
      resolve(dialog.message())
    }),
  )

const question = 'Zozi has failed to load, retry?'

test('a page whose code does not load clears its data and starts again', async ({ page }) => {
  await page.clock.install()
  await page.route('**/assets/main-*.js', (route) => route.abort())
  await page.goto('/')
  await page.evaluate(() => localStorage.setItem('stale', 'yes'))
  const asked = answer(page)
  await page.clock.runFor(10_000)
  expect(await asked).toBe(question)

  await expect(page.getByRole('heading', { name: 'Cleaning up' })).toBeVisible()
  await page.unroute('**/assets/main-*.js')
  await page.clock.runFor(3000)
  await expect(page).toHaveURL('/')
  expect(await page.evaluate(() => localStorage.getItem('stale'))).toBeNull()
})

test('a start that fails is reported and can be tried again', async ({ page }) => {
  await page.addInitScript(() => {
    window.SharedWorker = class {
      constructor() {
        throw new Error('no worker')
      }
    } as never
  })
  const report = page.waitForRequest('**/api/debug')
  const asked = answer(page)
  await page.goto('/')
  expect(await asked).toBe(question)
  expect((await report).postDataJSON()).toMatchObject({ message: 'no worker' })
  await expect(page.getByRole('heading', { name: 'Cleaning up' })).toBeVisible()
})

test('the first screen appears although one of its scripts failed to load', async ({ page }) => {
  // Fails late, because parts that wait for the same request fail with it, and the browser does not repeat
  // it.
  const lose = async (route: Route) => {
    await page.waitForTimeout(300)
    await route.fulfill({ status: 503 })
  }
  await page.route('**/assets/AccountField-*.js', lose, { times: 1 })
  await page.goto('/')
  await expect(page.getByRole('textbox', { name: 'Email Address' })).toBeVisible()
})

test('the first conversation needs few files', async ({ openAs }) => {
  const page = await openAs('amelia', thread('ward-7b'))
  await expect(page.getByTestId('thread').locator('.msg-item').first()).toBeVisible()
  const files = await page.evaluate(() => {
    const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    const begin = loaded.find(({ name }) => name.includes('/main-'))!.responseEnd
    // Leaves out later files, which the page loads in advance for other screens.
    return loaded
      .filter(({ startTime }) => startTime < begin + 1900)
      .map(({ name }) => new URL(name).pathname)
  })
  expect(files.filter((name) => name.endsWith('.js')).length).toBeLessThanOrEqual(8)
  expect(files.filter((name) => name.endsWith('.css')).length).toBeLessThanOrEqual(4)
})

test('a page connects once while its code is still loading, and only as its own user', async ({
  openAs,
  sandbox,
}) => {
  const connected: string[] = []
  sandbox.onRequest = (name, _, { uid }) => name === '_auth' && connected.push(uid)
  /** Opens a page whose code does not arrive before `load` is called. */
  const open = async (name: string, path: string) => {
    connected.length = 0
    const page = await openAs(name, 'about:blank')
    let load = () => {}
    const arrival = new Promise<void>((resolve) => (load = resolve))
    await page.route(/\/(main|index-guest)-[^/]+\.js/, async (route) => {
      await arrival
      await route.continue()
    })
    await page.goto(path, { waitUntil: 'commit' })
    return { page, load }
  }

  const amelia = await open('amelia', thread('ward-7b'))
  await expect.poll(() => connected).toEqual([personUid('amelia')])
  amelia.load()
  await expect(amelia.page.getByTestId('thread').locator('.msg-item').first()).toBeVisible()
  const second = await amelia.page.context().newPage()
  await second.goto(thread('ward-7b'))
  await expect(second.getByTestId('thread').locator('.msg-item').first()).toBeVisible()
  // Retries, because a connection can be replaced, but there must never be two for long.
  await expect.poll(() => sandbox.connections).toBe(1)

  const one = [...sandbox.world.cases.values()].find(({ guest_uid }) => guest_uid === personUid('neil'))!
  const guest = await open('neil', `http://localhost:6011/chat/${one.team_uid}/${one.group_uid}`)
  await expect.poll(() => connected).toEqual([personUid('neil')])
  guest.load()
  await expect(guest.page.locator('.msg-item').first()).toBeVisible()
  await expect.poll(() => sandbox.connections).toBe(2)

  // These addresses can sign in another user, so the page does not connect early.
  const ways = ['/external-login?user_uid=x&token=y', '/?oidc=x&code=y']
  for (const path of ways) await open('tom', path)
  await amelia.page.waitForTimeout(1500)
  expect(connected).toEqual([])

  sandbox.faults.status({ status: 'maintenance' })
  const closed = await open('tom', '/messages')
  closed.load()
  await expect(closed.page.getByLabel('Maintenance')).toBeVisible()
  expect(connected).toEqual([])
  await expect.poll(() => sandbox.connections).toBe(2)
})

test('the first visit in a browser is not interrupted', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  await page.evaluate(async () => {
    Object.assign(globalThis, { isFirst: true })
    await navigator.serviceWorker.register('/service-worker.js')
  })
  await page.waitForTimeout(1500)
  expect(await page.evaluate(() => 'isFirst' in globalThis)).toBe(true)
})
