import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { expect, test, thread } from './fixtures'

const search = (page: Page) => page.getByTestId('global-search')
const field = (page: Page) => search(page).getByTestId('input:term')
const rows = (page: Page) => search(page).getByTestId(/^action:result-item/)

async function find(page: Page, text: string) {
  await field(page).click()
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

test('a word finds an old message, and the result opens it', async ({ openAs, sandbox }) => {
  const { teams, messages, cases } = sandbox.world
  const { team_uid } = [...teams.values()].find((team) => team.name === 'Pharmacy')!
  const { group_uid } = [...cases.values()].find((one) => one.subject === '5C bed 4: potassium 6.1')!
  const later = Array.from({ length: 60 }, (_, key) => ({ message: `Round ${key}`, key: key + 2 }))
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [{ message: 'The zebra trolley is on 4', key: 1 }, ...later].flatMap((text) => [
      ['send-team-message', { team_uid, ...text }],
      ['send-chat-message', { group_uid: group_uid!, ...text }],
    ]),
  })
  const highlighted = (page: Page) => page.locator('.msg-highlight')

  const page = await openAs('amelia', '/patients')
  const old = messages.get(uidOf('group:ward-7b'))![1]!.body.message!
  await find(page, old.split(' ').slice(0, 3).join(' '))
  await rows(page).filter({ hasText: 'Ward 7B' }).click()
  await expect(highlighted(page)).toContainText(old)
  await expect(highlighted(page)).toBeInViewport()
  await expect(rows(page)).toHaveCount(0)
  for (let times = 0; times < 2; times++) {
    await expect(highlighted(page)).toHaveCount(0)
    await find(page, 'Booking a CTPA')
    await rows(page).filter({ hasText: 'Ward 7B' }).press('Enter')
    await expect(highlighted(page)).toContainText('Booking a CTPA')
    await expect(highlighted(page)).toBeFocused()
  }
  await expect(highlighted(page)).toHaveCount(0)

  for (const kind of ['Team Message', 'Case Message']) {
    await find(page, 'zebra')
    await rows(page).filter({ hasText: kind }).click()
    await expect(highlighted(page)).toContainText('The zebra trolley')
    await expect(highlighted(page)).toBeInViewport()
  }
})

test('names are found without their accents, using only the keyboard', async ({ openAs }) => {
  const page = await openAs('amelia', thread('ward-7b'))
  await find(page, 'alvarez')
  await search(page).getByTestId('choose:users').click()
  await expect(rows(page)).toHaveText([/Mateo Álvarez/])
  await search(page).getByTestId('choose:all').click()
  await field(page).fill('bed')
  await field(page).press('Enter')
  await expect(rows(page)).toHaveCount(10)
  await expect(rows(page).first()).not.toContainText('Álvarez')

  await page.keyboard.press('ArrowDown')
  await expect(rows(page).first()).toBeFocused()
  await page.keyboard.press('ArrowRight')
  await expect(search(page).getByTestId('paginate')).toContainText('2')
  await expect(rows(page).first()).toBeFocused()
  await page.keyboard.press('ArrowUp')
  await expect(field(page)).toBeFocused()

  await search(page).getByTestId('action:toggle-contextual').click()
  await expect(rows(page).filter({ hasNotText: 'Ward 7B' })).toHaveCount(0)
  await page.keyboard.press('Escape')
  await expect(rows(page)).toHaveCount(0)
  await expect(field(page)).toHaveValue('')
})

test('results of an earlier search are never shown, nor a failure as “nothing found”', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', '/messages')
  const nothing = search(page).getByText('No results found.')
  sandbox.faults.rule({ name: 'search', times: 1, delay: 1500 })
  await find(page, 'alvarez')
  await find(page, 'zebra')
  await expect(nothing).toBeVisible()
  await page.waitForTimeout(1700)
  await expect(nothing).toBeVisible()
  await field(page).fill('potassium')
  await expect(nothing).toBeHidden()

  sandbox.faults.rule({ name: 'search', times: 1, error: 'Busy' })
  await field(page).press('Enter')
  await search(page).getByTestId('action:retry').click()
  await expect(rows(page).first()).toContainText(/potassium/i)
})

test('a conversation that has loaded does not take the focus from the search', async ({
  openAs,
  sandbox,
}) => {
  sandbox.faults.rule({ name: 'my-chat-groups', delay: 1500 })
  const page = await openAs('amelia', thread('ward-7b'))
  await field(page).click()
  await expect(page.getByTestId('input:field')).toBeVisible()
  await page.keyboard.type('potassium')
  await expect(field(page)).toHaveValue('potassium')
})
