import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { expect, holdLonger, rootOf, test } from './fixtures'

const list = (page: Page) => page.getByTestId('messages-list')
const rows = (page: Page) => list(page).getByTestId(/^message-list-item/)
const row = (page: Page, name: string) => list(page).getByTestId(`message-list-item|${name}`)
const heading = (page: Page, name: string) => page.getByTestId('message-thread').getByText(name).first()

const search = (page: Page, text: string) => list(page).getByTestId('input:text').fill(text)

async function choose(page: Page, filter: string) {
  await page.getByTestId('action:toggle(chevron)').click()
  await page.getByTestId(`item|${filter}`).getByTestId('action:choose').click()
}

const picker = (page: Page) => page.getByTestId('user-picker')

async function pick(page: Page, ...names: string[]) {
  for (const name of names) {
    await picker(page).getByPlaceholder('Find by Name').fill(name)
    await picker(page).getByTestId(`action:user-item|${name}`).click()
  }
  await picker(page).getByTestId('action:submit').click()
}

test('the list is filtered by name and kind, including conversations that are not loaded yet', async ({
  openAs,
}) => {
  const page = await openAs('amelia', '/messages')
  await expect(row(page, 'Ward 7B Respiratory')).toBeVisible()

  await search(page, 'hana')
  await expect(rows(page)).toContainText([/Night handover/, /Hana Kovac/, /Dialysis Tuesday list/])
  await choose(page, 'Group Messages')
  await expect(rows(page)).toHaveCount(2)
  await search(page, 'nobody')
  await page.getByTestId('action:clear-filters').click()
  await search(page, 'victor')
  await expect(rows(page)).toHaveCount(1)
})

test('more conversations load as the list is scrolled', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  await row(page, 'Ward 7B Respiratory').hover()
  await expect(async () => {
    await page.mouse.wheel(0, 5000)
    await expect(rows(page).last()).toContainText('Victor', { timeout: 100 })
  }).toPass()
})

test('a new message moves its conversation up and marks it, until it is opened', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', '/messages')
  const conversation = row(page, 'Palliative link')
  await expect(conversation.getByLabel('Unread')).toHaveCount(0)
  const message = { group_uid: uidOf('group:palliative-link'), message: 'She sleeps well', key: 1 }
  await sandbox.faults.act({ as: personUid('grace'), requests: [['send-chat-message', message]] })
  await expect(rows(page).first()).toContainText('Grace: She sleeps well')
  await expect(conversation.getByLabel('Unread')).toBeVisible()
  await conversation.click()
  // An early press does not take the focus from the message field.
  const field = page.locator('.at-bottom').getByRole('textbox')
  await expect(field).toBeFocused()
  const { x, y } = (await field.boundingBox())!
  await page.mouse.click(x + 20, y + 20)
  await page.keyboard.type('Good to hear')
  await page.keyboard.press('Enter')
  await expect(page.getByTestId('thread')).toContainText('Good to hear')
  await expect(heading(page, 'Palliative link')).toBeVisible()
  await expect(conversation.getByLabel('Unread')).toHaveCount(0)

  // A user who searches for the open conversation can write in it at once.
  await search(page, 'pall')
  await conversation.click()
  await expect(field).toBeFocused()
  await page.keyboard.type('Until six')
  await expect(field).toHaveText('Until six')
})

test('a press on a conversation that has just moved opens no other one', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/messages')
  await row(page, 'Hana Kovac').hover()
  const { x, y } = (await row(page, 'Hana Kovac').boundingBox())!
  await page.mouse.move(x + 90, y + 20)
  await holdLonger(page)
  const message = { group_uid: uidOf('group:palliative-link'), message: 'She sleeps well', key: 1 }
  await sandbox.faults.act({ as: personUid('grace'), requests: [['send-chat-message', message]] })
  await expect(rows(page).first()).toContainText('She sleeps well')
  await page.mouse.click(x + 90, y + 20)
  await row(page, 'Hana Kovac').click()
  await expect(heading(page, 'Hana Kovac')).toBeVisible()
  await page.goBack()
  await expect(page).toHaveURL('/messages')
})

test('a quick press where the pin appears opens the conversation', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  const pin = row(page, 'Hana Kovac').locator('.pin')
  // A list takes no press for a moment after its rows have come.
  await expect(async () => {
    await page.mouse.move(900, 300)
    const { x, y } = (await pin.boundingBox())!
    await page.mouse.click(x + 8, y + 8)
    await expect(heading(page, 'Hana Kovac')).toBeVisible({ timeout: 1000 })
  }).toPass()
})

test('a conversation is archived and restored', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  const conversation = row(page, 'Night handover')
  const act = async (action: string) => {
    await conversation.hover()
    await conversation.getByTestId('action:toggle').click()
    await conversation.getByTestId(`action:${action}`).click()
    await expect(conversation).toHaveCount(0)
  }
  // A second press on the button that opens the actions triggers none of them.
  await conversation.hover()
  const toggle = conversation.getByTestId('action:toggle')
  const { x } = (await toggle.boundingBox())!
  await toggle.click()
  await conversation.getByTestId('action:archive').click({ trial: true })
  const { y, height } = (await conversation.boundingBox())!
  await page.mouse.click(x + 12, y + height - 18)
  await expect(conversation.getByTestId('action:archive')).toBeHidden()
  await act('archive')
  await choose(page, 'Archived')
  await act('restore')
  await page.getByTestId('action:clear').last().click()
  await expect(conversation).toBeVisible()
})

test('conversations that are pinned or unpinned in one tab change in the other, too', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  const other = await page.context().newPage()
  await other.goto('/messages')
  const name = 'Dr. Victor Lang'
  const turn = (tab: Page, action: 'pin' | 'unpin') =>
    row(tab, name).getByTestId(`action:${action}`).press('Enter')
  const inMenu = (tab: Page) => tab.getByTestId(`item-msg-group|${name}`)
  await search(page, 'victor')
  await turn(page, 'pin')
  await expect(inMenu(other)).toBeVisible()
  await search(other, 'victor')
  await turn(other, 'unpin')
  await expect(inMenu(page)).toHaveCount(0)
  await expect(row(page, name).getByTestId('action:pin')).toHaveCount(1)
})

test('a new group is opened, and offered when the same people are picked again', async ({
  openAs,
  sandbox,
}) => {
  const created: unknown[] = []
  sandbox.onRequest = (name, data) => name === 'create-chat' && created.push(data)
  const page = await openAs('amelia', '/messages')
  const root = await rootOf(page)
  const start = () => root.evaluate((root) => void (root.globalModals.newMessage = true))

  await start()
  await pick(page, 'Tom Aldridge', 'Luca Ferrari')
  await expect(page).toHaveURL(/messages\/.{36}$/)
  const url = page.url()
  await page.goBack()

  sandbox.faults.rule({ name: 'my-chat-groups-for-members', error: 'Busy', times: 1 })
  await start()
  await pick(page, 'Luca Ferrari', 'Tom Aldridge')
  await expect(page.getByText('Busy')).toBeVisible()
  await picker(page).getByTestId('action:submit').click()
  const offer = page.getByRole('dialog', { name: '1 thread already exists' })
  await offer.getByTestId('action:view').click()
  await expect(page).toHaveURL(url)
  expect(created).toEqual([[personUid('tom'), personUid('luca')].sort()])

  // The message field also takes the focus if the group is already open.
  await page.getByTestId('action:new-message').first().click()
  await pick(page, 'Tom Aldridge', 'Luca Ferrari')
  await offer.getByTestId('action:view').click()
  await expect(page).toHaveURL(url)
  await expect(page.locator('.at-bottom').getByRole('textbox')).toBeFocused()
})

test('on a phone a row is swiped for its actions and pressed to open it', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  await page.setViewportSize({ width: 390, height: 844 })
  const conversation = row(page, 'Night handover')
  // Waits until the list takes presses.
  await conversation.hover()
  const { x, y } = (await conversation.boundingBox())!
  await page.mouse.move(x + 300, y + 30)
  await page.mouse.down()
  await page.mouse.move(x + 150, y + 30, { steps: 5 })
  await page.mouse.up()
  await expect(conversation.getByTestId('action:leave')).toBeInViewport()
  await expect(page).toHaveURL(/messages$/)

  await row(page, 'Leila Rahimi').click()
  await expect(heading(page, 'Leila Rahimi')).toBeVisible()
  await page.getByTestId('action:back').first().click()
  await expect(conversation).toBeInViewport()
})

test('a dialog that is still loading does not open over a conversation that the user has opened meanwhile', async ({
  openAs,
}) => {
  const page = await openAs('amelia', '/messages')
  await page.route('**/MessagesNewUserPicker*.js', (route) => setTimeout(() => route.continue(), 1500))
  const isThere = page.waitForResponse('**/MessagesNewUserPicker*.js')
  await page.getByTestId('action:new-message').first().click()
  await row(page, 'Owen Pritchard').click()
  await expect(page.locator('.back-header__title')).toContainText('Owen Pritchard')
  await isThere
  await page.waitForTimeout(500)
  await expect(page.getByRole('dialog')).toHaveCount(0)
})
