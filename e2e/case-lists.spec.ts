import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, rootOf, test } from './fixtures'

const row = (page: Page, subject: string) => page.getByTestId(`cases-list-item|${subject}`)
const rows = (page: Page) => page.getByTestId(/^cases-list-item/)
const tab = (page: Page, slug: 'SENT' | 'INCOMING') => page.getByTestId(`action:tab:${slug}`)

async function choose(page: Page, filter: string) {
  await page.getByTestId('action:toggle(display)').click()
  await page.getByTestId(`item|${filter}`).getByTestId('action:choose').click()
}

async function pickRecipients(page: Page, teams: string[], people: string[]) {
  await page.getByTestId('team-selector').getByTestId('action:open-picker').click()
  const picker = page.getByTestId('share-case')
  for (const name of teams) await picker.getByTestId(`action:team-item|${name}`).click()
  if (people.length) await picker.getByText('Submit to Individuals').click()
  for (const name of people) {
    await picker.getByPlaceholder('Find by Name').fill(name)
    await picker.getByTestId(`action:user-item|${name}`).click()
  }
  await picker.getByTestId('action:submit').click()
}

test('a case is sent to two teams and a colleague, who receives it, and its creator sees that it is claimed', async ({
  openAs,
  sandbox,
}) => {
  const subject = 'New right effusion: ultrasound before noon?'
  const amelia = await openAs('amelia', '/cases/new')
  await pickRecipients(amelia, ['CT and MR booking', 'Respiratory'], ['Leila Rahimi'])
  await amelia.getByTestId('input:subject').fill(subject)
  // Enter in the subject does not send the unfinished case.
  await amelia.keyboard.press('Enter')
  await amelia.getByTestId('input:message').fill('Day 4 of a pneumonia, febrile again.')
  await amelia.getByTestId('choose:HIGH').click()

  // The draft is still there after a reload.
  await amelia.getByTestId('create-case').getByTestId('input:subject').blur()
  await amelia.reload()
  await expect(amelia.getByTestId('input:subject')).toHaveValue(subject)

  const leila = await openAs('leila', '/cases')
  await tab(leila, 'INCOMING').click()
  await amelia.getByTestId('create-case').getByTestId('action:submit').click()
  await expect(amelia.getByTestId('case-thread')).toContainText('Day 4 of a pneumonia')
  await expect(row(amelia, subject)).toContainText('Pending')

  await expect(row(leila, subject)).toContainText(/Day 4.*Unclaimed.*Created: Amelia Forde/)
  const { team_uid, case_id } = [...sandbox.world.cases.values()].find(
    (one) => one.subject === subject && one.individual_uid,
  )!
  await sandbox.faults.act({ as: personUid('leila'), requests: [['team-claim-case', { team_uid, case_id }]] })
  await expect(row(leila, subject)).toContainText('My Case')
  await expect(row(amelia, subject)).toContainText(/Active.*Claimed: Leila Rahimi/)
  expect([...sandbox.world.cases.values()].filter((one) => one.subject === subject)).toHaveLength(3)

  await amelia.goto('/cases/new')
  await expect(amelia.getByTestId('input:subject')).toHaveValue('')
  await expect(amelia.getByTestId('team-selector')).toContainText('Required')
})

test('a failed file can be sent again, and the case is sent only once', async ({ openAs, sandbox }) => {
  let created = 0
  sandbox.onRequest = (name) => name === 'team-create-case' && created++
  // The earlier draft has other recipients.
  const page = await openAs('amelia', '/cases/new')
  await page.getByTestId('input:message').fill('For somebody else')
  await page.goto(`/cases/new?team_uid=${uidOf('team:respiratory')}`)
  await answerPrompt(page, 'Discard')
  await expect(page).toHaveURL('/cases/new')
  await expect(page.getByTestId('team-selector')).toContainText('Respiratory')
  await expect(page.getByTestId('input:message')).toHaveValue('')

  await page.getByTestId('input:subject').fill('Wound photo')
  const chooser = page.waitForEvent('filechooser')
  await page.getByTestId('action:attach-media').click()
  const file = (name: string) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(name) })
  await (await chooser).setFiles([file('gas.txt'), file('ecg.txt')])
  await expect(page.getByTestId('file-thumb')).toHaveCount(2)
  let isRefused = true
  await page.route('**/api/upload', (route) =>
    isRefused && route.request().postData()?.includes('ecg') ? route.abort() : route.fallback(),
  )
  const submit = page.getByTestId('create-case').getByTestId('action:submit')
  await submit.click()
  await expect(page.getByTestId('create-case')).toContainText('The case has been sent')
  isRefused = false
  await submit.click()
  const thread = page.getByTestId('case-thread')
  await expect(thread.getByText('gas.txt')).toHaveCount(1)
  await expect(thread.getByText('ecg.txt')).toHaveCount(1)
  expect(created).toBe(1)
})

test('Reset also removes the photo of a case that was begun earlier', async ({ openAs }) => {
  const page = await openAs('amelia', '/cases/new')
  const form = page.getByTestId('create-case')
  const chooser = page.waitForEvent('filechooser')
  await page.getByTestId('action:attach-media').click()
  await (await chooser).setFiles([{ name: 'wound.txt', mimeType: 'text/plain', buffer: Buffer.from('A') }])
  await expect(form).toContainText('wound.txt')
  await page.getByTestId('goto:messages').first().click()
  await expect(form).toHaveCount(0)

  await page.goBack()
  await expect(form).toContainText('This was not sent when you left')
  await expect(form).toContainText('wound.txt')
  await form.getByTestId('action:reset').click()
  await answerPrompt(page, 'Discard')
  await expect(form).not.toContainText('wound.txt')
  await expect(form).not.toContainText('This was not sent when you left')
})

test('a case is sent with its files when the user leaves the form, and the next form is empty', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', '/cases/new')
  await pickRecipients(page, ['Respiratory'], [])
  await page.getByTestId('input:subject').fill('Blood gas')
  const chooser = page.waitForEvent('filechooser')
  await page.getByTestId('action:attach-media').click()
  await (await chooser).setFiles([{ name: 'gas.txt', mimeType: 'text/plain', buffer: Buffer.from('7.29') }])
  sandbox.faults.rule({ name: 'team-create-case', times: 1, delay: 3000 })
  await page.getByTestId('create-case').getByTestId('action:submit').click()
  await page.getByTestId('goto:messages').first().click()
  await expect(page).toHaveURL('/messages')
  // A user who returns to the form before the answer finds it empty, so the case cannot be sent twice.
  await page.goBack()
  await expect(page.getByText('Case sent to Respiratory')).toBeVisible()
  await expect(page).toHaveURL('/cases/new')
  await expect(page.getByTestId('input:subject')).toHaveValue('')
  await expect(page.getByTestId('team-selector')).toContainText('Required')
  await expect(page.getByTestId('create-case')).not.toContainText('gas.txt')
  await expect(page.getByTestId('create-case')).not.toContainText('This was not sent when you left')
  const sent = [...sandbox.world.cases.values()].find(({ subject }) => subject === 'Blood gas')!
  await page.goto(`/cases/${sent.group_uid}`)
  await expect(page.getByTestId('case-thread').getByText('gas.txt')).toBeVisible()
})

test('a photo of one patient is never sent with the case of another', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/messages')
  const cases = () => [...sandbox.world.cases.values()].filter(({ subject }) => subject === 'Wound photo')
  const submit = () => page.getByTestId('create-case').getByTestId('action:submit').click()
  const attach = async (name: string) => {
    const chooser = page.waitForEvent('filechooser')
    await page.getByTestId('action:attach-media').click()
    await (await chooser).setFiles([{ name, mimeType: 'text/plain', buffer: Buffer.from(name) }])
    await expect(page.getByTestId('file-thumb')).toHaveCount(1)
  }
  const photos = page.getByTestId('case-thread').getByText(/\.txt$/)
  const write = async (photo: string) => {
    await page.goto(`/cases/new?team_uid=${uidOf('team:respiratory')}`)
    await page.getByTestId('input:subject').fill('Wound photo')
    await attach(photo)
  }
  for (const photo of ['karl.txt', 'agnes.txt']) {
    await write(photo)
    await submit()
    await expect(photos).toHaveText([photo])
  }

  const lose = async (what: 'request' | 'reply') => {
    const before = sent
    sandbox.faults.rule({ name: 'team-create-case', times: 1, lose: what })
    await submit()
    await expect.poll(() => sent).toBe(before + 1)
    sandbox.faults.drop()
    await expect(page.getByText('The connection was lost')).toBeVisible()
  }
  let sent = 0
  sandbox.onRequest = (name) => name === 'team-create-case' && sent++

  // A reload keeps the texts, but not the photo.
  await write('image.txt')
  await lose('reply')
  await page.reload()
  await attach('image.txt')
  await submit()
  await expect(photos).toHaveText(['image.txt'])
  expect(cases()).toHaveLength(3)

  // The page does not know the server's time yet, so the last case could be the lost one.
  sandbox.faults.rule({ name: 'my-chat-groups', delay: 10_000 })
  await write('ivy.txt')
  await lose('request')
  sandbox.faults.clear()
  await submit()
  await expect(photos).toHaveText(['ivy.txt'])
  expect(cases()).toHaveLength(4)
})

test('another tab reports that a case was not sent because its tab was closed while offline', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', `/cases/new?team_uid=${uidOf('team:respiratory')}`)
  const other = await page.context().newPage()
  await other.goto('/messages')
  await page.getByTestId('input:subject').fill('Blood gas 7.19')
  sandbox.faults.outage({ ms: 60_000 })
  await page.getByTestId('create-case').getByTestId('action:submit').click()
  await expect(page.getByTestId('create-case').getByText('Sending…')).toBeVisible()
  await page.close()
  sandbox.faults.clear()
  await expect(other.getByText('Your case Blood gas 7.19 was not sent.')).toBeVisible()
  await other.goto('/cases/new')
  await expect(other.getByTestId('input:subject')).toHaveValue('Blood gas 7.19')
})

test('a case that was sent without its photo is reported, although the next one has the same subject', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', '/messages')
  const later = await page.context().newPage()
  await later.goto('/messages')
  const send = async (from: Page, photo: string) => {
    const path = `/cases/new?team_uid=${uidOf('team:respiratory')}`
    await (await rootOf(from)).evaluate((root, path) => void root.$router.push(path), path)
    if (from === later) await answerPrompt(later, 'Discard')
    await from.getByTestId('input:subject').fill('Wound photo')
    const chooser = from.waitForEvent('filechooser')
    await from.getByTestId('action:attach-media').click()
    await (await chooser).setFiles([{ name: photo, mimeType: 'text/plain', buffer: Buffer.from(photo) }])
    await from.getByTestId('create-case').getByTestId('action:submit').click()
  }
  const made = () => [...sandbox.world.cases.values()].filter(({ subject }) => subject === 'Wound photo')
  sandbox.faults.rule({ name: 'team-create-case', times: 1, delay: 3000 })
  await send(page, 'karl.txt')
  await expect.poll(made).toHaveLength(1)
  await page.close()
  await send(later, 'agnes.txt')
  await expect(later.getByTestId('case-thread').getByText('agnes.txt')).toBeVisible()
  sandbox.faults.drop()
  const told = later.locator('.toast', { hasText: 'Your case Wound photo was sent without its files.' })
  await told.getByText('view').click({ timeout: 30_000 })
  await expect(later).toHaveURL(`/cases/${made()[0]!.group_uid}`)
})

test('a case moves up in "Recent" as soon as a message is written in it', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/cases')
  await tab(page, 'INCOMING').click()
  await page.getByTestId(/^action:switch-input/).click()
  const last = rows(page).nth(3)
  await expect(last).toBeVisible()
  const subject = (await last.getAttribute('data-qe-new'))!.split('|')[1]!
  const { group_uid } = [...sandbox.world.cases.values()].find((one) => one.subject === subject)!
  const message = { group_uid, message: 'Seen, thank you', key: 1 }
  await sandbox.faults.act({ as: personUid('amelia'), requests: [['send-chat-message', message]] })
  await expect(rows(page).first()).toContainText(subject)
})

test('the Inbox is filtered, searched and sorted, also on a phone', async ({ openAs }) => {
  const page = await openAs('amelia', '/cases')
  await tab(page, 'INCOMING').click()
  await expect(rows(page).nth(2)).toContainText('potassium')
  await page.getByTestId(/^action:switch-input/).click()
  await expect(rows(page).nth(2)).toContainText('rigors on dialysis')

  await page.setViewportSize({ width: 390, height: 844 })
  await choose(page, 'Sent to Me')
  await expect(rows(page).first()).toContainText('AF00')
  await expect(row(page, 'Home oxygen: resting sats 84 %')).toHaveCount(0)
  await choose(page, 'My Cases')
  await page.getByPlaceholder('Filter Cases').fill('ellery oxygen')
  await expect(rows(page)).toHaveCount(1)
  await page.getByPlaceholder('Filter Cases').fill('nobody')
  await page.getByTestId('action:clear-filters').click()
  await row(page, 'Home oxygen: resting sats 84 %').click()
  await expect(page.getByTestId('team-case-thread')).toBeVisible()
})
