import type { Page } from '@playwright/test'
import { casesOf, claim, pushCases } from '../sandbox/cases/case-records'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import type { World } from '../sandbox/world'
import { expect, rootOf, test } from './fixtures'

const icu = uidOf('team:icu-outreach')
const respiratory = uidOf('team:respiratory')

const caseOf = (world: World, subject: string) =>
  [...world.cases.values()].find((one) => one.subject.startsWith(subject))!
const inTeam = (team_uid: string, case_id: number) => `/teams/${team_uid}/case/${case_id}`

const details = (page: Page) => page.getByTestId('action:case-details:toggle')
const unfold = (page: Page) => details(page).getByRole('button', { name: 'Details of the case' }).click()
const composer = (page: Page) => page.locator('.at-bottom').getByRole('textbox')

async function write(page: Page, text: string) {
  await composer(page).fill(text)
  await composer(page).press('Enter')
}

test('a case is claimed, discussed, closed with a note and reopened', async ({ openAs, sandbox }) => {
  const one = caseOf(sandbox.world, 'Bed 12: hypercapnic')
  one.labels = ['Awaiting bed', 'Interpreter needed'].map((label) => ({ label }))
  const amelia = await openAs('amelia', inTeam(icu, one.case_id))
  const priya = await openAs('priya', `/cases/${one.group_uid}`)
  const header = priya.getByTestId('back-header')
  await expect(header).toContainText('Pending')

  sandbox.faults.rule({ name: 'team-claim-case', times: 1, error: 'Not now' })
  await amelia.getByTestId('action:claim-case').click()
  await expect(amelia.getByText('Not now')).toBeVisible()
  await amelia.getByTestId('action:claim-case').press('Enter')
  await expect(header).toContainText('ICU0118')
  await expect(composer(amelia)).toBeFocused()

  await write(amelia, 'On my way up.')
  await expect(priya.getByTestId('thread')).toContainText('On my way up.')
  await write(priya, 'He is on the ward now.')
  await expect(amelia.getByTestId('thread')).toContainText('He is on the ward now.')

  await amelia.getByTestId('action:close-case').click()
  const dialog = amelia.getByTestId('close-case')
  await dialog.getByTestId('action:generate-summary').click()
  await expect(dialog.getByText('AI-generated summary.')).toBeVisible()
  await dialog.getByTestId('input:closing-note').fill('NIV started, pH 7.34 after an hour.')
  sandbox.faults.rule({ name: 'send-chat-message', times: 1, error: 'No room' })
  sandbox.faults.rule({ name: 'team-change-case-state', times: 1, error: 'Still busy' })
  await dialog.getByTestId('action:confirm-close').click()
  await expect(amelia.getByText('Still busy')).toBeVisible()
  await dialog.getByTestId('action:confirm-close').click()
  await expect(priya.getByText('This case has been closed').first()).toBeVisible()
  // The note is posted once, although closing needed a second attempt.
  await expect(priya.getByTestId('thread').getByText('Closing Notes')).toHaveCount(1)
  expect(one.past.closing_notes).toBe('NIV started, pH 7.34 after an hour.')

  await amelia.getByTestId('action:reopen-case').click()
  await amelia.getByRole('alertdialog').getByRole('button', { name: 'Yes' }).click()
  await expect(composer(priya)).toBeEnabled()
  await expect(composer(amelia)).toBeFocused()
  await amelia.getByTestId('action:abandon-case').click()
  await expect.poll(() => one.claimed_by).toBeNull()

  // A second press on "Claim" does not abandon the case, however late the answer arrives.
  sandbox.faults.rule({ name: 'team-claim-case', times: 1, delay: 1000 })
  const { x, y, width, height } = (await amelia.getByTestId('action:claim-case').boundingBox())!
  await amelia.getByTestId('action:claim-case').click()
  // Locators check too rarely for this.
  await amelia.waitForFunction(() => document.querySelector('[data-qe-new="action:abandon-case"]:enabled'))
  await amelia.mouse.click(x + width / 2, y + height / 2)
  await amelia.waitForTimeout(300)
  await expect(amelia.getByTestId('action:abandon-case')).toBeEnabled()
  expect(one.claimed_by).toBe(personUid('amelia'))

  // A second press on a cross does not remove the next label.
  await unfold(amelia)
  const cross = details(amelia).getByTestId('label|Awaiting bed').getByRole('button')
  const place = (await cross.boundingBox())!
  await cross.click()
  await expect(cross).toHaveCount(0)
  await amelia.mouse.click(place.x + 5, place.y + 5)
  await write(amelia, 'She speaks Greek.')
  await expect(priya.getByTestId('thread')).toContainText('She speaks Greek.')
  expect(one.labels.map(({ label }) => label)).toEqual(['Interpreter needed'])

  // A second press on "Close" does not close the dialog that the first has opened.
  await amelia.getByTestId('action:close-case').dblclick({ delay: 100 })
  await expect(dialog).toBeVisible()
})

test('an edit and files for a case are kept when a colleague closes it', async ({ openAs, sandbox }) => {
  const one = caseOf(sandbox.world, 'Bed 12: hypercapnic')
  const change = (who: string, state: 'OPEN' | 'CLOSED') => {
    const data = { team_uid: icu, case_id: one.case_id, state }
    return sandbox.faults.act({ as: personUid(who), requests: [['team-change-case-state', data]] })
  }
  const page = await openAs('amelia', inTeam(icu, one.case_id))
  await write(page, 'Give 5 mg')
  const message = page.locator('.msg-item', { hasText: 'Give 5 mg' })
  await message.hover()
  await message.getByTitle('Edit', { exact: true }).click()
  await page.locator('.thread-tool-edit').getByRole('textbox').fill('Give 5 mg at most')
  await change('priya', 'CLOSED')
  await expect(page.getByText('Your change was not saved: “Give 5 mg at most”')).toBeVisible()

  await change('amelia', 'OPEN')
  await composer(page).click()
  await page.locator('.at-bottom').getByTestId('action:toggle-options').click()
  const choosing = page.waitForEvent('filechooser')
  await page.getByTestId('action:Share Media').click()
  const dialog = page.getByTestId('file-upload')
  await dialog.getByTestId('action:add-file').click()
  await (await choosing).setFiles({ name: 'ECG.png', mimeType: 'image/png', buffer: Buffer.from('x') })
  await change('priya', 'CLOSED')
  await expect(page.getByTestId('action:reopen-case')).toBeAttached()
  await dialog.getByTestId('action:upload').click()
  await expect(page.locator('.toast', { hasText: 'This case has been closed' })).toBeVisible()
  await change('amelia', 'OPEN')
  await expect(page.getByTestId('action:reopen-case')).toHaveCount(0)
  await dialog.getByTestId('action:upload').click()
  await expect(page.getByTestId('thread')).toContainText('Uploaded 1 file')
  await expect(composer(page)).toBeFocused()
})

test('turning a tablet keeps the unfinished texts of a case', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', inTeam(icu, caseOf(sandbox.world, 'Bed 12: hypercapnic').case_id))
  await page.setViewportSize({ width: 820, height: 1180 })
  await unfold(page)
  await page.getByTestId('action:add-label').click()
  const label = page.getByTestId('label-manager').getByRole('textbox')
  await label.fill('Awaiting b')
  await page.setViewportSize({ width: 1180, height: 820 })
  // The layout is now the one with the patient beside the case.
  await expect(page.locator('.isColumn')).toHaveCount(0)
  await expect(label).toHaveValue('Awaiting b')
})

test('a user is told on any screen that a colleague has taken over their case', async ({
  openAs,
  sandbox,
}) => {
  const one = caseOf(sandbox.world, 'Bed 12: hypercapnic')
  claim(sandbox.world, one, personUid('amelia'))
  pushCases(sandbox.world, one.group_uid)
  const page = await openAs('amelia', '/cases')
  await page.getByText('Inbox').click()
  await expect(page.getByText('Bed 12: hypercapnic')).toBeVisible()
  await page.getByTestId('main-menu').getByText('Patients', { exact: true }).click()
  claim(sandbox.world, one, personUid('dmitri'))
  pushCases(sandbox.world, one.group_uid)
  const toast = page.locator('.toast', { hasText: 'Bed 12: hypercapnic' })
  await expect(toast).toContainText('Dmitri Volkov has claimed your case')
  await toast.getByRole('button', { name: 'view' }).click()
  await expect(page).toHaveURL(new RegExp(inTeam(icu, one.case_id)))
  await page.getByTestId('main-menu').getByText('Patients', { exact: true }).click()

  for (const state of ['CLOSED', 'OPEN'] as const) {
    Object.assign(one, { claimed_by: personUid('amelia'), state })
    pushCases(sandbox.world, one.group_uid)
  }
  await expect(toast).toContainText('This case has been reopened and is yours again')
})

test('a user who claims a case too late is told who has it', async ({ openAs, sandbox }) => {
  const one = caseOf(sandbox.world, 'Bed 12: hypercapnic')
  const amelia = await openAs('amelia', inTeam(icu, one.case_id))
  await expect(amelia.getByTestId('action:claim-case')).toBeVisible()
  // The colleague claims it only now, because an earlier claim could still reach the page.
  sandbox.onRequest = (name) => {
    if (name === 'team-claim-case') claim(sandbox.world, one, personUid('dmitri'))
  }
  await amelia.getByTestId('action:claim-case').click()
  await expect(amelia.getByText(/^Dmitri \S+ has claimed this case$/)).toBeVisible()
  expect(one.claimed_by).toBe(personUid('dmitri'))

  pushCases(sandbox.world, one.group_uid)
  await amelia.getByTestId('action:claim-case').and(amelia.locator('.line')).click()
  await expect(amelia.getByRole('alertdialog')).toContainText('Are you sure you want to take ownership?')
})

test('a case that did not load can be loaded again', async ({ openAs, sandbox }) => {
  // The page learns of this case only by the request that fails.
  const one = caseOf(sandbox.world, 'Ward 2B: new confusion')
  sandbox.faults.rule({ name: 'get-case-objs', error: 'Busy' })
  const amelia = await openAs('amelia', inTeam(icu, one.case_id))
  const screen = amelia.getByTestId('team-case-thread')
  await expect(screen.getByTestId('action:retry')).toBeVisible()
  sandbox.faults.clear()
  // The case may load by itself just before the press.
  await expect(async () => {
    const retry = screen.getByTestId('action:retry')
    if (await retry.isVisible()) await retry.click({ timeout: 500 })
    await expect(details(amelia)).toContainText('Ward 2B: new confusion', { timeout: 2000 })
  }).toPass()
})

test('a case shows nothing of another team’s case with the same number', async ({ openAs, sandbox }) => {
  const { world } = sandbox
  const phone = (number: string) => [{ label: 'Mobile', type: 'phone', value: { code: 'AU', number } }]
  const sameNumber = ({ case_id }: { case_id: number }) => world.cases.get(`${respiratory}:${case_id}`)
  const first = [...world.cases.values()].find((one) => one.team_uid === icu && sameNumber(one))!
  const second = sameNumber(first)!
  Object.assign(first, { identifiers: phone('0491570156'), state: 'OPEN' })
  Object.assign(second, { identifiers: phone('0491570157'), state: 'OPEN', claimed_by: personUid('amelia') })

  const amelia = await openAs('amelia', inTeam(icu, first.case_id))
  await details(amelia).getByRole('button', { name: 'Mobile' }).click()
  await expect(details(amelia)).toContainText('0491570156')
  await composer(amelia).fill('For the first patient')

  const root = await rootOf(amelia)
  await root.evaluate((store, path) => store.$router.push(path), inTeam(respiratory, second.case_id))
  await expect(details(amelia)).toContainText(second.subject)
  await expect(details(amelia)).toContainText('•••••••157')
  await expect(composer(amelia)).toHaveText('')
})

test('the creator fills in the identifiers that a team asks for, while the team edits them', async ({
  openAs,
  sandbox,
}) => {
  const one = caseOf(sandbox.world, 'Bed 12: hypercapnic')
  one.case_type = 'GUEST_INBOUND'
  one.identifiers = [
    { uid: 'mrn', label: 'MRN', type: 'text', value: '' },
    { uid: 'bed', label: 'Bed', type: 'text', value: '7B 12' },
  ]
  claim(sandbox.world, one, personUid('amelia'))
  const amelia = await openAs('amelia', inTeam(icu, one.case_id))
  const priya = await openAs('priya', `/cases/${one.group_uid}`)

  await unfold(amelia)
  await amelia.getByTestId('action:manage-identifiers').click()
  const manager = amelia.getByTestId('identifiers-manager')
  await manager.getByTestId('identifier|MRN').getByTestId('action:select').check()
  await manager.getByTestId('action:ask').click()

  const form = priya.getByTestId('identifiers-form')
  const [mrn, save] = [
    form.getByTestId('identifier|MRN').getByRole('textbox'),
    form.getByTestId('action:submit'),
  ]
  await mrn.fill('7741902')
  await manager.getByTestId('identifier|Bed').getByTestId('input:text').fill('ICU 3')
  // The user corrects a mistake before the answer arrives.
  sandbox.faults.rule({ name: 'chat-group-update-identifiers', delay: 8000, times: 1 })
  await save.click()
  await mrn.fill('7741920')
  await expect.poll(() => one.identifiers[0]!.value).toBe('7741902')
  await priya.reload()
  await expect(mrn).toHaveValue('7741920')
  await save.click()
  await expect(form).toHaveCount(0)

  await expect(manager.getByTestId('identifier|MRN').getByTestId('input:text')).toHaveValue('7741920')
  await manager.getByTestId('action:done').click()
  await expect(manager).toHaveCount(0)
  await expect(details(amelia)).toContainText('ICU 3')
  expect(one.identifiers.map(({ value }) => value)).toEqual(['7741920', 'ICU 3'])
})

test('the files of a case open from its thread, and lead back to it', async ({ openAs, sandbox }) => {
  const one = [...sandbox.world.cases.values()].find(({ subject }) => subject?.startsWith('Home oxygen'))!
  const path = `/cases/team/${one.team_uid}/${one.case_id}`
  const page = await openAs('amelia', path)
  await page.getByTestId('action:options-button').last().click()
  await page.getByTestId('action:Files Manager').click()
  await expect(page.getByTestId('case-files(claimed)')).toContainText('Home oxygen')
  await page.getByTestId('navigate:case').click()
  await expect(page).toHaveURL(path)

  // Inside its team, the same case has the header of the team.
  const link = page.getByTestId('back-header').getByTestId('goto:team')
  await link.click()
  await expect(page).toHaveURL(inTeam(one.team_uid, one.case_id))
  await expect(link).toHaveCount(0)
})

test('a team writes to anyone, and the text is kept when another recipient is chosen', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', '/messages')
  const root = await rootOf(page)
  await root.evaluate((root, team_uid) => (root.globalModals.teamPreviewUID = team_uid), respiratory)
  await page.getByTestId('action:message-anyone').click()
  const dialog = page.getByTestId('user-picker')
  const choose = async (name: string) => {
    await dialog.getByRole('textbox').first().fill(name)
    await dialog.getByText(name).click()
    await dialog.getByTestId('action:submit').click()
  }
  await choose('Ada Whitfield')
  await dialog.getByTestId('input:subject').fill('Home oxygen for Harold')
  await dialog.getByTestId('action:back-to-recipient').click()
  await choose('Hana Kovac')
  await expect(dialog).toContainText('To Hana Kovac on behalf of Respiratory')

  await page.keyboard.press('Escape')
  await page.getByRole('alertdialog').getByRole('button', { name: 'No' }).click()
  const chooser = page.waitForEvent('filechooser')
  await dialog.getByTestId('action:attach-media').click()
  await (await chooser).setFiles([{ name: 'gas.txt', mimeType: 'text/plain', buffer: Buffer.from('7.29') }])
  await page.route('**/api/upload', (route) => route.abort())
  await dialog.getByTestId('action:submit-case').click()
  // The user cannot go back, because that would allow to send the case twice.
  await expect(dialog).toContainText('The case has been sent')
  await expect(dialog.getByTestId('action:back-to-recipient')).toHaveCount(0)
  await page.keyboard.press('Escape')
  await expect(page).toHaveURL(new RegExp(`/teams/${respiratory}/case/`))
  const sent = [...sandbox.world.cases.values()].filter(({ subject }) =>
    subject.startsWith('Home oxygen for'),
  )
  const teams = sent.map(({ team_uid }) => sandbox.world.teams.get(team_uid)!)
  expect(teams.map(({ individual_uid }) => individual_uid)).toEqual([undefined, personUid('hana')])
})

test('a case is shared with a team and a person, who is mentioned; without a team it asks for a recipient', async ({
  openAs,
  sandbox,
}) => {
  const { world } = sandbox
  const one = caseOf(world, 'Bed 12: hypercapnic')
  claim(world, one, personUid('amelia'))
  const amelia = await openAs('amelia', inTeam(icu, one.case_id))
  const priya = await openAs('priya', `/cases/${one.group_uid}`)
  const recipients = () => casesOf(world, one.group_uid).map(({ team_uid }) => world.teams.get(team_uid)!)

  await amelia.locator('.at-bottom').getByTestId('action:toggle-options').click()
  await amelia.getByTestId('action:Share Case').click()
  const dialog = amelia.getByTestId('share-case')
  await dialog.getByText('Respiratory', { exact: true }).click()
  await dialog.getByText('Share to Individuals').click()
  // The team that was picked on the other tab stays visible, and is enough to submit.
  await expect(dialog.getByTestId('selected-display')).toContainText('Respiratory')
  await expect(dialog.getByTestId('action:submit')).toBeEnabled()
  await dialog.getByRole('textbox').first().fill('Grace')
  await dialog.getByText('Grace Okafor').click()
  sandbox.faults.rule({ name: 'team-share-case', times: 1, error: 'Not now' })
  await dialog.getByTestId('action:submit').click()
  await expect(amelia.getByText('Not now')).toBeVisible()
  await dialog.getByTestId('action:submit').click()
  await expect(dialog).toHaveCount(0)
  await expect.poll(() => recipients().length).toBe(3)

  await composer(amelia).pressSequentially('Please look, @Gra')
  await expect(amelia.getByRole('option', { name: /Grace/ })).toBeVisible()
  await composer(amelia).press('Enter')
  await composer(amelia).press('Enter')
  const called = () => one.actionables.filter(({ label }) => label === 'CASE_MENTION')
  await expect.poll(() => called().map(({ user_uid }) => user_uid)).toEqual([personUid('grace')])

  const requests = recipients().map(
    ({ team_uid }) => ['team-remove-case', { team_uid, group_uid: one.group_uid }] as const,
  )
  sandbox.faults.rule({ name: 'send-chat-message', times: 1, error: 'No room' })
  await write(amelia, 'Give 5 mg')
  await expect(amelia.getByTestId('action:resend')).toBeVisible()
  await composer(amelia).fill('and call me')
  await sandbox.faults.act({ as: personUid('priya'), requests: requests.map((request) => [...request]) })
  await expect(amelia.getByText('Access to this case has been removed')).toBeVisible()
  // The message keeps her text, because she can no longer open the case.
  await expect(amelia.locator('.toast', { hasText: 'You can no longer write here' })).toContainText(
    /Give 5 mg\s*and call me/,
  )
  await priya.getByTestId('action:add-recipient').click()
  await expect(priya.getByTestId('share-case')).toBeVisible()

  one.state = 'CLOSED'
  await priya.reload()
  await expect(priya.getByTestId('thread')).toContainText('Please review for NIV now.')
})
