import { expect, test, thread } from './fixtures'

test('testers open their panel, and its settings are kept after a reload', async ({ openAs }) => {
  const page = await openAs('amelia', thread('ward-7b'))
  const label = page.getByRole('button', { name: 'localhost:6001' })
  const panel = page.getByRole('dialog', { name: 'Tests' })

  // The hidden label appears again under the pointer.
  await expect(label).toBeAttached()
  await page.mouse.move(720, 1)
  await label.click()
  await panel.getByRole('button', { name: 'show host label' }).click()
  await panel.getByLabel('fake safe area').check()
  await expect(page.locator('html')).toContainClass('fakeSafeArea')
  await Promise.all([page.waitForEvent('load'), panel.getByLabel('Force Inline Worker').click()])

  await expect(page.locator('html')).toContainClass('fakeSafeArea')
  await label.click()
  await expect(panel.getByLabel('Force Inline Worker')).toBeChecked()
  await panel.getByLabel('fake safe area').uncheck()
  await expect(page.locator('html')).not.toContainClass('fakeSafeArea')
  await page.mouse.click(900, 850)
  await expect(panel).toBeHidden()
})

test('the entries generator fills a test server', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/patients')
  await page.getByRole('button', { name: 'localhost:6001' }).focus()
  await page.keyboard.press('Enter')
  await page.getByLabel('Entries generator').check()
  const row = page.getByRole('group', { name: 'Patient' })
  const before = sandbox.world.patients.size
  await row.getByRole('button', { name: 'Create' }).click()
  await expect(page.getByText('Patient generator 1 of 1 created!')).toBeVisible()
  expect(sandbox.world.patients.size).toBe(before + 1)

  sandbox.faults.rule({ name: 'create-patient', times: 1, error: 'No' })
  await row.getByRole('button', { name: 'Create' }).click()
  await expect(page.getByText('Patient generator 0 of 1 created!')).toBeVisible()

  const cases = page.getByRole('group', { name: 'Case' })
  await cases.getByLabel('teams search').fill('nobody has this name')
  await expect(cases.getByRole('button', { name: 'Create' })).toBeDisabled()
  await cases.getByLabel('teams search').fill('icu')
  await cases.getByRole('button', { name: 'Create' }).click()
  await expect(page.getByText('Case generator 1 of 1 created!')).toBeVisible()
})

test('the inspector copies a selector that finds the element again', async ({ openAs }) => {
  const page = await openAs('amelia', thread('ward-7b'))
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.getByRole('button', { name: 'localhost:6001' }).focus()
  await page.keyboard.press('Enter')
  await page.getByLabel('qe inspector').check()

  await page.getByText('Leila Rahimi').last().click({ button: 'right' })
  await page.getByRole('button', { name: '(copy)' }).click()
  const selector = await page.evaluate(() => navigator.clipboard.readText())
  expect(selector).toContain('[data-qe-new="message-list-item|Leila Rahimi"]')
  await expect(page.locator(selector)).toContainText('Leila Rahimi')
})

test('every demo page opens, and the set-up of an organisation can be tried on its own', async ({
  openAs,
}) => {
  const page = await openAs('amelia', '/d')
  const demos = page.getByTestId('demo-list').getByRole('link')
  await expect(demos).toHaveCount(9)
  for (const link of await demos.all()) {
    await link.click()
    await expect(page.getByTestId('back-header')).toContainText((await link.innerText()).trim())
  }
  await page.getByTestId('action:create-org-wizard').click()
  const wizard = page.getByRole('dialog', { name: 'Create Organisation' })
  await expect(wizard.getByRole('button', { name: 'Back' })).toHaveCount(0)
  await wizard.getByRole('button', { name: 'Close' }).click()
  await expect(wizard).toBeHidden()
})
