import { cp, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { answerPrompt, expect, rootOf, test as base, thread } from './fixtures'

/** Gives each test a copy of the site that it can change. */
const test = base.extend<object, { siteFolder: string }>({
  siteFolder: [
    async ({}, use) => {
      const folder = await mkdtemp(join(tmpdir(), 'zozi-release-'))
      await cp(process.env.ZOZI_TEST_SITE!, folder, { recursive: true })
      await use(folder)
      await rm(folder, { recursive: true })
    },
    { scope: 'worker' },
  ],
})

/** Replaces the site by the same code with a later build time. */
async function release(siteFolder: string, page: Page) {
  const builtAt = await (await rootOf(page)).evaluate((root) => root.buildInfo.builtAt)
  for (const name of await readdir(siteFolder, { recursive: true })) {
    if (!name.endsWith('.js')) continue
    const code = await readFile(join(siteFolder, name), 'utf8')
    // The build writes numbers as decimal or hexadecimal, whichever is shorter.
    const next = [10, 16].reduce(
      (text, base) => text.replaceAll(builtAt.toString(base), (builtAt + 60_000).toString(base)),
      code,
    )
    if (next !== code) await writeFile(join(siteFolder, name), next)
  }
}

test('a new release is offered in every tab and applied in all of them', async ({ openAs, siteFolder }) => {
  const page = await openAs('amelia', '/account/details')
  const other = await page.context().newPage()
  await other.goto('/patients')
  await page.evaluate(() => navigator.serviceWorker.ready)

  await release(siteFolder, page)
  await page.evaluate(async () => (await navigator.serviceWorker.ready).update())
  for (const tab of [page, other]) await expect(tab.getByText('Updates Ready')).toBeVisible()
  await other.setViewportSize({ width: 390, height: 844 })
  await expect(other.getByText('Updates Ready')).toBeVisible()
  // The notice is hidden in conversations, where the user writes.
  await other.getByTestId('action:view').first().click()
  await expect(other.getByText('Updates Ready')).toBeHidden()

  // Unsaved changes are only discarded after a question.
  const about = page.getByTestId('input:about')
  await about.fill('On leave until May')
  await page.getByTestId('action:apply').click()
  await answerPrompt(page, 'Cancel')
  await expect(about).toHaveValue('On leave until May')
  await page.getByTestId('action:apply').click()
  const reloads = [page, other].map((tab) => tab.waitForEvent('load'))
  await answerPrompt(page, 'Reload')
  await Promise.all(reloads)
  await expect(page.getByTestId('goto:messages')).toBeVisible()
  await expect(page.getByText('Updates Ready')).toHaveCount(0)
})

test('a reload applies the new release, which is not offered again', async ({ openAs, siteFolder }) => {
  const page = await openAs('amelia', '/messages')
  const other = await page.context().newPage()
  await other.goto('/patients')
  await page.evaluate(() => navigator.serviceWorker.ready)
  const waits = () => page.evaluate(async () => !!(await navigator.serviceWorker.ready).waiting)

  await release(siteFolder, page)
  await page.evaluate(async () => (await navigator.serviceWorker.ready).update())
  await expect(page.getByText('Updates Ready')).toBeVisible()
  await page.reload()
  await expect(page.getByTestId('goto:messages')).toBeVisible()
  // Takes a while, because the page checks some time after its start, and the browser waits until the old
  // worker is idle.
  await expect.poll(waits, { timeout: 40_000 }).toBe(false)
  await expect(page.getByText('Updates Ready')).toHaveCount(0)
  await expect(other.getByText('Updates Ready')).toBeVisible()
})

test('a part of the app loads a moment later if its scripts fail once', async ({ openAs }) => {
  const page = await openAs('amelia', thread('ward-7b'))
  const asked = new Set<string>()
  await page.route('**/assets/*.js', (route) => {
    const url = route.request().url()
    if (asked.has(url)) return route.fallback()
    asked.add(url)
    return route.fulfill({ status: 503 })
  })
  await page.getByTestId('action:toggle-options').click()
  await page.getByTestId('action:Share Patients').click()
  await expect(page.getByTestId('patients-picker')).toBeVisible()
})

test('a page whose release was deleted still rings and signs out, and says what cannot be loaded', async ({
  openAs,
}) => {
  const page = await openAs('amelia', thread('tom'))
  async function sharePatients() {
    await page.getByTestId('action:toggle-options').click()
    await page.getByTestId('action:Share Patients').click()
  }
  const files = /\.(js|css)$/
  const loseFiles = () => page.route(files, (route) => route.fulfill({ status: 404 }))
  for (const part of ['AccountMenu', 'CallWindow', 'LoginPage', 'LogoutPage', 'call-actions'])
    await page.waitForFunction(
      // Waits until the script is imported and not only loaded as a file.
      (name) =>
        (performance.getEntriesByType('resource') as PerformanceResourceTiming[]).some(
          (file) => file.name.includes(`/${name}-`) && file.initiatorType !== 'fetch',
        ),
      part,
    )
  // Waits for the files that these scripts load.
  await page.waitForFunction(
    () => performance.now() - (performance.getEntriesByType('resource').at(-1)?.startTime ?? 0) > 1000,
  )

  await loseFiles()
  await sharePatients()
  const notice = page.getByRole('alert').filter({ hasText: 'A part of Zozi could not be loaded' })
  await expect(notice.getByRole('button', { name: 'Reload' })).toBeVisible()
  await page.unroute(files)
  await sharePatients()
  await expect(page.getByTestId('patients-picker')).toBeVisible()
  await page.keyboard.press('Escape')

  await loseFiles()
  const tom = await openAs('tom', thread('tom'))
  await tom.getByTestId('action:call').click()
  await page.getByLabel('Answer call').click()
  await page.getByTestId('call-mini-view').getByTestId('action:leave-call').click()

  await page.getByTestId('action:toggle-menu(avatar)').click()
  await page.getByTestId('action:logout').click()
  await page.getByTestId('action:yes').click()
  await expect(page.getByRole('heading', { name: 'Enter email to continue' })).toBeVisible()
})
