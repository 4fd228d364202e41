import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, test } from './fixtures'

const open = (page: Page, name: string) => page.getByTestId(`goto:Zozi-Admin-${name}`).click()
const search = (page: Page, text: string) =>
  page.getByTestId('search-input-form').getByRole('textbox').fill(text)
test('an account gets a feature, is deleted and restored, and refusals are shown', async ({
  openAs,
  sandbox,
}) => {
  const account = () => sandbox.world.accounts.get(personUid('gareth'))!.own
  const page = await openAs('petra', '/zozi-admin/manage-users')
  await search(page, 'gareth')
  const row = page.getByTestId('user-item|Gareth Bowen')
  await row.getByTestId('action:features').click()
  const editor = page.getByTestId('edit-features')
  await editor.getByText('Trace events').click()
  sandbox.faults.rule({ name: 'admin-remove-features', times: 1, error: 'Not now' })
  await editor.getByTestId('action:submit').click()
  await expect(page.getByText('Not now')).toBeVisible()
  await editor.getByTestId('action:submit').click()
  await expect(editor).toHaveCount(0)
  await expect(row).toContainText('Trace events')
  expect(account().features!.map(({ identifier }) => identifier)).toContain('TRACE_EVENTS')

  await row.getByTestId('action:delete').click()
  await expect(page.getByRole('alertdialog')).toContainText('Gareth Bowen (gareth@zozi.example)')
  await answerPrompt(page, 'Yes')
  await expect(row).toContainText('DELETED')
  await row.getByTestId('action:restore').click()
  await answerPrompt(page, 'Yes')
  await expect(row.getByTestId('action:delete')).toBeVisible()
  expect(account().deleted).toBe(false)

  // A second press on "Deactivate" does not activate the account again.
  const { x, y } = (await row.getByTestId('action:deactivate').boundingBox())!
  await row.getByTestId('action:deactivate').click()
  await page.waitForFunction(() => document.querySelector('[data-qe-new="action:activate"]:enabled'))
  await page.mouse.click(x + 5, y + 5)
  await page.waitForTimeout(300)
  expect(sandbox.world.people.get(personUid('gareth'))!.deactivated).toBe(true)
})

test('an organisation keeps its other features when one is switched, and is approved', async ({
  openAs,
  sandbox,
}) => {
  const { record } = sandbox.world.orgs.get(uidOf('org:harbourside'))!
  const page = await openAs('petra', '/zozi-admin/manage-orgs')
  await search(page, 'side')
  const harbourside = page.getByTestId('org-item|Harbourside')
  await expect(harbourside).toBeVisible()
  // Meanwhile a colleague changes them, too.
  record.org_features = record.org_features!.filter((feature) => feature !== 'TEAM_POWERLIST')
  const before = [...record.org_features]
  const editor = page.getByTestId('edit-features')
  await harbourside.getByTestId('action:features').click()
  await editor.getByText('Preview Focus Mode').click()
  await editor.getByTestId('action:submit').click()
  await expect(editor).toHaveCount(0)
  expect([...record.org_features!].sort()).toEqual([...new Set([...before, 'FOCUS_MODE'])].sort())

  // Features that need guest teams are switched off with them.
  expect(before).toContain('PATIENT_CASES')
  await harbourside.getByTestId('action:features').click()
  await editor.getByText('Guest Teams').click()
  for (const name of ['Patient Cases', 'Outbound Cases']) {
    const one = editor.getByRole('switch', { name })
    await expect(one).toBeDisabled()
    await expect(one).not.toBeChecked()
  }
  await editor.getByTestId('action:submit').click()
  await expect(editor).toHaveCount(0)
  expect(record.org_features).not.toContain('PATIENT_CASES')

  const hillside = page.getByTestId('org-item|Hillside Rehabilitation')
  await hillside.getByTestId('action:toggle-approve').click()
  await expect(hillside).not.toContainText('UNAPPROVED')
  await hillside.getByTestId('action:toggle-approve').click()
  await answerPrompt(page, 'Yes')
  await expect(hillside).toContainText('UNAPPROVED')

  // A colleague has already approved it: the press must not undo that.
  const known = sandbox.world.orgs.get(uidOf('org:hillside'))!.record
  known.approved = true
  await hillside.getByTestId('action:toggle-approve').click()
  await expect(hillside).not.toContainText('UNAPPROVED')
  expect(known.approved).toBe(true)
})

/** Gives the rows and cells that a spreadsheet reads from a CSV file. */
function tableOf(text: string): string[][] {
  const rows: string[][] = [[]]
  for (const [, quoted, plain, end] of text.matchAll(/(?:"((?:[^"]|"")*)"|([^",\n]*))(,|\n|$)/g)) {
    rows.at(-1)!.push(quoted?.replaceAll('""', '"') ?? plain!)
    if (!end) break
    if (end === '\n') rows.push([])
  }
  return rows
}

async function chooseHarbourside(page: Page) {
  await page.getByTestId('org-selector').getByText('Select Organisation').click()
  const picker = page.getByTestId('org-picker')
  await picker.getByRole('textbox').first().fill('Harbourside')
  await picker.getByText('Harbourside', { exact: true }).click()
}

test('every export is a table without formulas, and a refused one is reported', async ({
  openAs,
  sandbox,
}) => {
  const formula = '=HYPERLINK("https://elsewhere.example", "Results")\n'
  for (const one of sandbox.world.cases.values()) one.subject = formula
  const page = await openAs('petra', '/zozi-admin/billing-support')
  await chooseHarbourside(page)
  await page.getByTestId('org-picker').getByTestId('action:submit').click()

  sandbox.faults.rule({ name: 'admin-guest-case-volume', times: 1, error: 'Not now' })
  await page.getByText('Download CSV (Guest Case Volume)').click()
  await expect(page.getByText('Not now')).toBeVisible()

  const exported: string[][][] = []
  async function exportAll(count: number) {
    const buttons = page.getByTestId('action:download')
    await expect(buttons).toHaveCount(count)
    for (const button of await buttons.all()) {
      const download = page.waitForEvent('download')
      await button.click()
      exported.push(tableOf(await readFile(await (await download).path(), 'utf8')))
    }
  }
  await exportAll(3)
  await open(page, 'Miscellaneous')
  await page.getByLabel('From', { exact: true }).fill('2026-01-01')
  await page.getByLabel('To', { exact: true }).fill('2026-01-31')
  await exportAll(4)
  await open(page, 'Integrations')
  await chooseHarbourside(page)
  await exportAll(1)

  for (const [header, ...rows] of exported)
    expect(new Set(rows.map((cells) => cells.length)), header!.join()).toEqual(new Set([header!.length]))
  expect(exported[1]![1]).toContain(`'${formula}`)
  expect(exported.flat(2).filter((cell) => cell.startsWith('='))).toEqual([])
})

test('an integration is added for a whole organisation once', async ({ openAs, sandbox }) => {
  const asked: string[] = []
  sandbox.onRequest = (name) => name === 'admin-bulk-integrations' && asked.push(name)
  const page = await openAs('petra', '/zozi-admin/integrations')
  await chooseHarbourside(page)
  await page.getByTestId('action:new-integration').click()
  const setup = page.getByTestId('integration-setup')
  await setup.getByRole('listitem').first().getByRole('button').click()

  // The server adds the integrations, but its answer is lost: a second attempt must not add them again.
  sandbox.faults.rule({ name: 'admin-bulk-integrations', times: 1, lose: 'request' })
  await setup.getByTestId('action:submit').click()
  await expect.poll(() => asked.length).toBe(1)
  sandbox.faults.drop()
  await expect(page.getByText('may have been added all the same')).toBeVisible()

  sandbox.faults.rule({ name: 'admin-bulk-integrations', times: 1, delay: 500 })
  await setup.getByTestId('action:submit').dblclick()
  await expect(page.getByRole('table')).toContainText('Forde')
  expect(asked).toHaveLength(2)
})

test('only the help account can open its message, also after a reload', async ({ openAs, sandbox }) => {
  const zozi = await openAs('zozi', '/zozi-admin/zozi-help-message')
  await zozi.getByTestId('input:message').fill('Welcome aboard')
  await zozi.getByTestId('action:submit').click()
  await expect.poll(() => sandbox.world.helpMessage.message).toBe('Welcome aboard')
  await zozi.reload()
  await expect(zozi.getByTestId('input:message')).toHaveValue('Welcome aboard')

  const sally = await openAs('sally', '/zozi-admin/manage-users')
  await expect(sally).toHaveURL(/messages$/)
  await sally.goto('/zozi-admin')
  await expect(sally.getByTestId('zozi-admin-menu').getByRole('link')).toHaveCount(3)
  await open(sally, 'Miscellaneous')
  await sally.getByText('Export', { exact: true }).last().click()
  await expect(sally.getByText('Please select a date range')).toBeVisible()
})

test('the growth chart shows the network at the chosen time', async ({ openAs }) => {
  const page = await openAs('sally', '/zozi-admin/growth-chart')
  await expect(page.getByText('Choose a Date')).toBeVisible()
  await page.getByTestId('choose:0').click()
  await expect(page.getByTestId('choose:users').locator('[data-count-item="0"]')).toHaveCount(0)
  const whole = page.frameLocator('iframe').getByRole('button', { name: '1:1' })
  await page.frameLocator('iframe').getByRole('button', { name: 'Zoom in' }).click()
  await expect(whole).toBeVisible()
  await whole.click()
  await expect(whole).toBeHidden()
  await page.getByTestId('choose:custom').click()
  await expect(page.getByText('Choose Custom Date')).toBeVisible()
})
