import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import type { RequestName } from '../src/core/protocol'
import { answerPrompt, expect, test } from './fixtures'

const card = (page: Page, name: string) =>
  page.getByTestId('integration-list').getByRole('listitem').filter({ hasText: name })
test('an integration is set up, changed, switched off and removed, and refusals are shown', async ({
  openAs,
  sandbox,
}) => {
  const mine = () => sandbox.world.integrations.get(personUid('tom')) ?? []
  const page = await openAs('tom', '/account/integrations')
  // A narrow window, in which the account menu leaves little space.
  await page.setViewportSize({ width: 820, height: 1180 })
  const refuseOnce = async (name: RequestName, press: () => Promise<void>) => {
    const error = `Not today: ${Math.random()}`
    sandbox.faults.rule({ name, times: 1, error })
    await press()
    await expect(page.getByText(error)).toBeVisible()
  }

  await page.getByTestId('action:new-integration').click()
  const setup = page.getByTestId('integration-setup')
  await setup.getByTestId('action:VOYAGER').click()
  await setup.getByTestId('input:alias').fill('Chest films')
  await setup.getByTestId('input:include-teams').check()
  const submit = () => setup.getByTestId('action:submit').click()
  await refuseOnce('new-integration', submit)
  await submit()
  await expect(setup).toHaveCount(0)

  const films = card(page, 'Voyager: Voyager PACS')
  await films.getByTestId('action:expand').click()
  await films.getByTestId('input:description').fill('Chest clinic films')
  const update = () => films.getByTestId('action:submit').click()
  await refuseOnce('change-integration', update)
  expect(mine()[0]).toMatchObject({ alias: 'Chest films', include_user_teams: true })
  await update()
  await expect.poll(() => mine()[0]!.alias).toBe('Chest clinic films')

  const off = films.getByRole('switch')
  await refuseOnce('change-integration-status', () => off.click())
  await expect(off).not.toBeChecked()
  // The switch ignores a second press for a moment.
  await expect(async () => {
    await off.click()
    await expect(off).toBeChecked({ timeout: 1000 })
  }).toPass()
  await expect(films.getByTestId('input:description')).not.toBeEditable()

  const remove = async () => {
    await films.getByTestId('action:delete').click()
    await answerPrompt(page, 'Yes')
  }
  await refuseOnce('change-integration', remove)
  await remove()
  await expect(page.getByText("You don't currently have any integrations configured")).toBeVisible()
  expect(mine()).toEqual([])
})

test('unsaved changes to integrations ask before they are lost, and a team that has opted out is removed', async ({
  openAs,
  sandbox,
}) => {
  const [radiology] = sandbox.world.integrations.get(personUid('amelia'))!
  const [respiratory, icu] = ['respiratory', 'icu-outreach'].map((name) => uidOf(`team:${name}`))
  radiology!.team_uids = [respiratory!, icu!]
  sandbox.world.teams.get(icu!)!.include_in_integrations = false
  const page = await openAs('amelia', '/account/integrations')
  const reports = card(page, 'Pro Medicus: Visage RIS')
  await reports.getByTestId('action:expand').click()
  await expect(reports.getByText('Respiratory', { exact: true })).toBeVisible()
  await expect(reports.getByText('ICU Outreach')).toHaveCount(0)
  await reports.getByTestId('input:description').fill('All reports')

  sandbox.faults.rule({ name: 'change-integration', times: 1, error: 'Not today' })
  const leave = () => page.getByRole('link', { name: 'Settings', exact: true }).click()
  await leave()
  await expect(page.getByRole('alertdialog')).toContainText('You have 1 unsaved integration')
  await answerPrompt(page, 'Yes')
  await expect(page.getByText('1 Integrations failed to update')).toBeVisible()
  await expect(page).toHaveURL(/integrations$/)
  await leave()
  await answerPrompt(page, 'Yes')
  await expect(page).toHaveURL(/settings$/)
  expect(radiology).toMatchObject({ alias: 'All reports', team_uids: [respiratory] })
})

test('staff add an integration for a whole organisation, once', async ({ openAs, sandbox }) => {
  const page = await openAs('petra', '/zozi-admin/integrations')
  await page.getByTestId('org-selector').getByText('Select Organisation').click()
  const picker = page.getByTestId('org-picker')
  await picker.getByRole('textbox').first().fill('Northside')
  await picker.getByText('Northside Imaging', { exact: true }).click()
  const add = page.getByTestId('action:new-integration')
  const submit = async () => {
    await add.click()
    await page.getByTestId('action:VOYAGER').click()
    await page.getByTestId('integration-setup').getByTestId('action:submit').click()
  }
  sandbox.faults.rule({ name: 'admin-bulk-integrations', times: 1, delay: 1500, error: 'Not today' })
  await submit()
  await page.keyboard.press('Escape')
  await expect(add).toBeDisabled()
  const refusal = page.locator('.toast', { hasText: 'Not today' })
  await refusal.getByRole('button', { name: 'Close' }).click()
  await submit()
  await expect(page.getByRole('table').getByText('VOYAGER').first()).toBeVisible()
  const download = page.waitForEvent('download')
  await page.getByText('Download as CSV').click()
  const table = await readFile(await (await download).path(), 'utf8')
  expect(table.split('\n')[0]).toBe('Type,Endpoint URL,User UID,First name,Last name')
  expect(table.split('\n')).toHaveLength(await page.getByRole('row').count())
})
