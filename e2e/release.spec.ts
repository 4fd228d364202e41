import { appendFile, cp, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test as base } from './fixtures'

/** A copy of the site, which may change. */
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

test('a new release is offered in every tab and taken over by all of them', async ({
  openAs,
  siteFolder,
}) => {
  const page = await openAs('amelia', '/messages')
  const other = await page.context().newPage()
  await other.goto('/patients')
  await page.evaluate(() => navigator.serviceWorker.ready)

  await appendFile(join(siteFolder, 'service-worker.js'), '\n// the next release')
  await page.evaluate(async () => (await navigator.serviceWorker.ready).update())
  for (const tab of [page, other]) await expect(tab.getByText('Updates Ready')).toBeVisible()

  const reloads = [page, other].map((tab) => tab.waitForEvent('load'))
  await page.getByTestId('action:apply').click()
  await Promise.all(reloads)
  await expect(page.getByTestId('goto:messages')).toBeVisible()
  await expect(page.getByText('Updates Ready')).toHaveCount(0)
})
