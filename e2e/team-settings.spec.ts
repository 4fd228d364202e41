import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { expect, rootOf, test } from './fixtures'

const team_uid = uidOf('team:respiratory')
const settings = `/teams/${team_uid}/settings`
const save = (page: Page) => page.getByRole('button', { name: 'Save Changes' }).click()
const isSaved = (page: Page) => expect(page.getByRole('button', { name: 'No Changes' })).toBeVisible()

async function addCategory(page: Page, name: string) {
  await page.getByTestId('action:add').click()
  await page.getByTestId('input:category').and(page.locator(':focus')).fill(name)
}

test('two admins change the same lists, and no change is lost', async ({ openAs, sandbox }) => {
  const team = sandbox.world.teams.get(team_uid)!
  const categories = () =>
    team.case_categories.filter(({ deleted }) => !deleted).map(({ category }) => category)
  const before = categories()
  const amelia = await openAs('amelia', `${settings}/guests`)
  const tom = await openAs('tom', `${settings}/guests`)

  for (const page of [amelia, tom]) await page.getByTestId('action:manage-categories').click()
  await addCategory(amelia, 'Sleep study')
  await amelia.getByTestId('action:done').click()
  await save(amelia)
  await isSaved(amelia)

  await addCategory(tom, 'Spirometry')
  await tom.getByTestId('category|New referral').getByTestId('select:priority').selectOption('URGENT')
  await tom.getByTestId('action:done').click()
  await tom.getByTestId('action:manage-identifiers').click()
  await tom.getByTestId('identifier|Provider Number').getByRole('switch', { name: 'Ask' }).click()
  await tom.getByTestId('action:add').click()
  await tom.locator(':focus').fill('Allergies')
  await tom.getByTestId('action:done').click()
  await expect(tom.getByTestId('team-form').getByText('Allergies')).toBeVisible()

  await save(tom)
  await isSaved(tom)

  expect(categories().sort()).toEqual([...before, 'Sleep study', 'Spirometry'].sort())
  expect(team.case_categories.find(({ category }) => category === 'New referral')?.priority).toBe('URGENT')
  const identifiers = team.case_identifiers!.guest
  expect(identifiers.at(-1)?.label).toBe('Allergies')
  expect(identifiers.find(({ label }) => label === 'Provider Number')?.autoask).toBeFalsy()
  await expect(amelia.getByTestId('select:category-preview')).toContainText('Spirometry')
})

test('the text of one admin is not switched off by another, and a former admin is told about unsaved changes', async ({
  openAs,
  sandbox,
}) => {
  const team = sandbox.world.teams.get(team_uid)!
  const amelia = await openAs('amelia', `${settings}/guests`)
  const tom = await openAs('tom', `${settings}/guests`)
  const patients = (page: Page) => page.getByRole('switch', { name: /^Patient Orvane/ })
  await amelia.getByTestId('input:auto_reply_message').fill('In an emergency call 000.')
  await tom.getByRole('switch', { name: /^Automatic Response/ }).click()
  await patients(tom).click()
  await save(tom)
  await isSaved(tom)
  await expect(patients(amelia)).toBeChecked()
  await save(amelia)
  await isSaved(amelia)
  expect(team).toMatchObject({
    auto_reply_message: 'In an emergency call 000.',
    allow_guest_cases: false,
    allow_patient_cases: true,
  })

  // Renaming a new category does not add it twice.
  for (const name of ['Sleep', 'Sleep study']) {
    await amelia.getByTestId('action:manage-categories').click()
    if (name === 'Sleep') {
      await amelia.getByTestId('action:add').click()
      await amelia.keyboard.type(name)
    } else await amelia.getByTestId('category|Sleep').getByTestId('input:category').fill(name)
    await amelia.getByTestId('action:done').click()
    await save(amelia)
    await isSaved(amelia)
  }
  expect(team.case_categories.filter(({ type, deleted }) => type === 'patient' && !deleted)).toMatchObject([
    { category: 'Sleep study' },
    { category: 'Other' },
  ])

  await tom.getByTestId('action:tab:').click()
  await tom.getByTestId('input:description').fill('Written for ten minutes')
  const change = { team_uid, user_uids: [personUid('tom')], level: 'MEMBER' as const }
  await sandbox.faults.act({ as: personUid('amelia'), requests: [['team-change-level', change]] })
  await expect(tom.getByText('Your changes were not saved')).toBeVisible()
})

test('a refused save keeps all changes, and leaving the page asks', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', settings)
  const name = page.getByTestId('input:name')
  await expect(name).toHaveValue('Respiratory')
  await name.fill('Chest')
  sandbox.faults.rule({ name: 'team-update', times: 1, error: 'The server is busy' })
  await save(page)
  await expect(page.getByText('The server is busy')).toBeVisible()
  await page.getByTestId('action:tab:guests').click()
  await page.getByTestId('action:tab:').click()
  await expect(name).toHaveValue('Chest')

  await page.getByTestId('action:tab:guests').click()
  await page.getByRole('switch', { name: /^Disclaimer/ }).click()
  const disclaimer = page.getByRole('textbox', { name: 'Disclaimer' })
  await expect(disclaimer).toBeFocused()
  await page.getByTestId('action:tab:').click()
  await save(page)
  await expect(page.getByText('Please fix errors')).toBeVisible()
  await expect(disclaimer).toBeFocused()
  await disclaimer.fill('In an emergency call 000.')

  await page.getByTestId('action:tab(people)').click()
  await expect(page.getByText('Save changes?')).toBeVisible()
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect(page).toHaveURL(/\/people$/)
  expect(sandbox.world.teams.get(team_uid)?.name).toBe('Chest')
})

test('members who are not admins never see the settings, even if their role loads late', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('mei')
  const root = await rootOf(page)
  const forms = await page.evaluateHandle(() => {
    const seen: Element[] = []
    const look = () => seen.push(...document.querySelectorAll('[data-qe-new="team-form"]'))
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true })
    return seen
  })
  sandbox.faults.rule({ name: 'get-team-objs', delay: 1000 })
  const icu = `/teams/${uidOf('team:icu-outreach')}`
  await root.evaluate(({ $router }, path) => $router.push(path), `${icu}/settings`)
  await expect(page).toHaveURL(`${icu}/people`)
  expect(await forms.evaluate((seen) => seen.length)).toBe(0)
})

test('a report is a valid table, whatever the subjects of guests contain', async ({ openAs, sandbox }) => {
  const guestCase = [...sandbox.world.cases.values()].find(
    (one) => one.team_uid === team_uid && one.case_type === 'GUEST_INBOUND',
  )!
  guestCase.subject = '=HYPERLINK("http://example.org","Results #1")'
  const page = await openAs('amelia', `${settings}/reports`)
  const report = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download guest case metrics (CSV)' }).click()
  const download = await report
  expect(download.suggestedFilename()).toMatch(/^team_.+_guest_case_metrics_\d{8}_\d{6}\.csv$/)
  const text = await readFile(await download.path(), 'utf8')
  expect(text).toMatch(/^\uFEFFLast Change,Case number,.*,Guest First Name,Guest Last Name,.*IDF: /)
  expect(text).toContain(`"'=HYPERLINK(""http://example.org"",""Results #1"")"`)

  const asked: unknown[] = []
  sandbox.onRequest = (name, data) => name === 'team-case-metrics' && asked.push(data)
  await page.getByLabel('To', { exact: true }).first().fill('2026-01-31')
  await page.getByRole('button', { name: 'Download standard case metrics (CSV)' }).click()
  await expect.poll(() => asked.length).toBe(1)
  const lastMoment = await page.evaluate(() => new Date(2026, 1, 1).getTime() - 1)
  expect(asked[0]).toMatchObject({ filters: { startDate: null, endDate: lastMoment } })
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

  test('a new team is kept as a draft and then created', async ({ openAs, sandbox }) => {
    const page = await openAs('amelia', '/teams/new')
    await page.getByTestId('input:name').fill('Night Respiratory')
    await page.waitForTimeout(700)
    await page.reload()
    await expect(page.getByTestId('input:name')).toHaveValue('Night Respiratory')

    await page.getByRole('button', { name: 'Create Team' }).click()
    await expect(page.getByText('Please fix errors')).toBeVisible()
    await page.getByTestId('input:description').fill('Nights only')
    await page.getByTestId('action:open-picker').click()
    await page.getByTestId(/item\|Harbourside/).click()
    sandbox.faults.rule({ name: 'team-create', times: 1, error: 'The server is busy' })
    await page.getByRole('button', { name: 'Create Team' }).click()
    await expect(page.getByText('The server is busy')).toBeVisible()

    const made = () => [...sandbox.world.teams.values()].filter(({ name }) => name === 'Night Respiratory')
    await page.getByRole('button', { name: 'Create Team' }).click()
    await expect(page).toHaveURL(/\/teams\/[^/]+\/chat$/)
    expect(made()).toHaveLength(1)
  })
})
