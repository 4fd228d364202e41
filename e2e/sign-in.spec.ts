import AxeBuilder from '@axe-core/playwright'
import type { Page } from '@playwright/test'
import { password } from '../sandbox/account/accounts'
import { personUid } from '../sandbox/account/people'
import { providerReturn } from '../sandbox/account/sign-in'
import type { Sandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, rootOf, test, thread } from './fixtures'
import { heldBy } from './traces'

const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
const submit = (page: Page) => page.getByTestId('action:submit').click()

async function enter(page: Page, firstName: string, secret = password) {
  await field(page, 'Email Address').fill(`${firstName}@zozi.example`)
  await submit(page)
  await expect(field(page, 'Password')).toBeFocused()
  await field(page, 'Password').fill(secret)
  await submit(page)
}

async function expectAccessible(page: Page) {
  const { violations } = await new AxeBuilder({ page }).analyze()
  expect(violations.filter(({ impact }) => impact === 'serious' || impact === 'critical')).toEqual([])
}

test('signs in by keyboard, sends the password only to the sign-in, and is still there after a reload', async ({
  page,
}) => {
  await page.goto('/')
  const asked = page.waitForRequest('**/api/login-auth-check')
  await field(page, 'Email Address').fill('Amelia@zozi.example')
  await expectAccessible(page)
  await page.keyboard.down('Enter')
  expect((await asked).postDataJSON()).toEqual({ email: 'amelia@zozi.example' })

  await expect(field(page, 'Password')).toBeFocused()
  await expect(page.getByText('Enter password to login')).toBeVisible()
  // Enter is still held down, and must not submit the empty password.
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await expect(page.getByText('Please fix errors')).toHaveCount(0)
  await expectAccessible(page)
  await page.keyboard.type(password)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL('/messages')
  await expect(page.getByRole('heading', { name: 'Messages', level: 1 })).toBeFocused()
  await page.reload()
  await expect(page).toHaveURL('/messages')
  await page.goto('/')
  await expect(page).toHaveURL('/messages')
})

test('after a wrong password or a failed request the user stays on the same step', async ({
  page,
  sandbox,
}) => {
  await page.goto('/')
  await enter(page, 'tom', 'wrong')
  await expect(page.getByRole('alert').filter({ hasText: 'password is wrong' })).toBeVisible()
  await expect(field(page, 'Password')).toHaveValue('')
  await expect(field(page, 'Password')).toBeFocused()

  sandbox.faults.outage({ ms: 60_000 })
  await page.keyboard.type(password)
  await submit(page)
  await expect(page.getByRole('alert').filter({ hasText: 'did not answer' })).toBeVisible()
  await expect(page.getByTestId('action:submit')).toHaveText('Failed!')

  sandbox.faults.clear()
  await expect(page.getByTestId('action:submit')).toHaveText('Login')
  await submit(page)
  await expect(page).toHaveURL('/messages')
})

test('while an answer is slow, typed letters are kept and the form is not submitted twice', async ({
  page,
}) => {
  await page.goto('/')
  const calls: string[] = []
  await page.route('**/api/login*', async (route) => {
    calls.push(new URL(route.request().url()).pathname)
    await new Promise((resolve) => setTimeout(resolve, 1500))
    await route.continue()
  })
  await field(page, 'Email Address').fill('tom@zozi.example')
  await page.keyboard.press('Enter')
  await page.keyboard.type(password, { delay: 60 })
  await expect(field(page, 'Password')).toHaveValue(password)
  await expect(page.getByText('Enter password to login')).toBeVisible()
  await page.keyboard.press('Enter')
  await expect(page.getByTestId('action:submit')).toBeDisabled()
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL('/messages')
  expect(calls).toEqual(['/api/login-auth-check', '/api/login'])
})

test('asks for the code of the second factor', async ({ page }) => {
  await page.goto('/')
  await enter(page, 'ingrid')
  const code = field(page, 'Authentication code')
  await expect(code).toBeFocused()
  await expectAccessible(page)
  // The first complete code is submitted automatically, later ones by the button.
  await code.pressSequentially('654321')
  await expect(page.getByText('This code is not valid.')).toBeVisible()
  await expect(page.getByTestId('action:submit')).toBeDisabled()
  await code.fill('123456')
  await submit(page)
  await expect(page).toHaveURL('/messages')
})

test('opens the page that was asked for after signing in', async ({ page }) => {
  await page.goto('/account/settings')
  await expect(page).toHaveURL('/')
  await enter(page, 'amelia')
  await expect(page).toHaveURL('/account/settings')
})

test('signs in with single sign-on', async ({ page }) => {
  await page.goto('/#email=olivia%40zozi.example')
  await submit(page)
  await expect(page).toHaveURL('/messages')
  expect(await (await rootOf(page)).evaluate(({ userObj }) => userObj.first_name)).toBe('Olivia')
})

test('signing out ends the session on the server and in every tab', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/patients')
  const other = await page.context().newPage()
  await other.goto('/messages')
  await expect.poll(async () => (await rootOf(other)).evaluate((root) => root.wsConnected)).toBe(true)

  await page.goto('/logout')
  await answerPrompt(page, 'Log out')
  for (const tab of [page, other]) await expect(tab).toHaveURL('/')
  const sessions = [...sandbox.world.sessions.values()]
  const mine = sessions.filter(({ user_uid }) => user_uid === personUid('amelia'))
  // The client leaves after three seconds, even if the server has not answered yet.
  await expect.poll(() => mine.at(-1)?.ended).toBe(true)
})

/**
 * Expects that this user is signed in. The name shows that the profile has loaded, because the stored session
 * has none.
 */
const expectUser = (page: Page, name: string) =>
  // Retries, because the page reloads after a change of user.
  expect(async () =>
    expect(await (await rootOf(page)).evaluate(({ userObj }) => userObj.first_name)).toBe(name),
  ).toPass()

const hasSession = ({ world }: Sandbox, firstName: string) =>
  [...world.sessions.values()].some(({ user_uid, ended }) => user_uid === personUid(firstName) && !ended)

test('all tabs of a browser have the same user, also after the server has ended the session', async ({
  page,
  sandbox,
}) => {
  const other = await page.context().newPage()
  for (const tab of [page, other]) await tab.goto('/')
  await enter(page, 'amelia')
  for (const tab of [page, other]) await expectUser(tab, 'Amelia')

  sandbox.world.endSessions([...sandbox.world.sessions.keys()])
  await expect(page.getByText('Please login')).toBeVisible()
  for (const tab of [page, other]) {
    await expect(field(tab, 'Email Address')).toBeVisible()
    // Keys of a user who was writing a message do not end up in the form.
    await tab.keyboard.type('in bed 4')
    await expect(field(tab, 'Email Address')).toHaveValue('')
  }
  await enter(other, 'amelia', 'wrong')
  await expect(other.getByRole('alert').filter({ hasText: 'password is wrong' })).toBeVisible()
  await enter(page, 'tom')
  for (const tab of [page, other]) await expectUser(tab, 'Tom')
})

test('a user who is signed in is asked before single sign-on signs another user in', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia')
  const other = await page.context().newPage()
  await other.goto('/patients')
  const answer = providerReturn('', personUid('Olivia'))

  await page.goto(answer)
  await expect(page.getByRole('alertdialog')).toContainText(
    'Somebody is signed in here already. Sign them out and go on?',
  )
  await answerPrompt(page, 'No')
  await expect(page).toHaveURL('/messages')
  await expectUser(page, 'Amelia')
  await expect.poll(() => hasSession(sandbox, 'Olivia')).toBe(false)

  await page.goto(answer)
  await answerPrompt(page, 'Yes')
  for (const tab of [page, other]) await expectUser(tab, 'Olivia')
  expect(hasSession(sandbox, 'Amelia')).toBe(false)
})

test('after a session has expired, a link opens for the next user who signs in', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia')
  const endAll = () => sandbox.world.endSessions([...sandbox.world.sessions.keys()])
  const reopen = async (path: string) => {
    // Leaves the page first, so that it does not notice the end of the session.
    await page.goto('about:blank')
    endAll()
    await page.goto(path)
  }
  await reopen('/account/settings')
  await expect(page).toHaveURL('/')
  await enter(page, 'tom')
  await expect(page).toHaveURL('/account/settings')

  await reopen(providerReturn('', personUid('Olivia')))
  await expectUser(page, 'Olivia')
  await expect(page).toHaveURL('/messages')
  // Going back does not send the provider's answer again.
  await page.goBack()
  expect(page.url()).not.toContain('code=')
})

/** Gives the uid of the user whose notifications the service worker shows. */
const notifiedUser = (page: Page) =>
  page.evaluate(async () => {
    // Checks first, because opening a missing database would create an empty one.
    if (!(await indexedDB.databases()).some(({ name }) => name === 'SWDB')) return undefined
    return new Promise((resolve) => {
      const opened = indexedDB.open('SWDB')
      opened.onsuccess = () => {
        const store = opened.result.transaction('clientState').objectStore('clientState')
        const asked = store.get('currentUserUid')
        asked.onsuccess = () => resolve(asked.result)
      }
    })
  })

test('after signing out, no incoming call stays on the screen and no notifications reach the next user', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia')
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  await expect.poll(() => notifiedUser(page)).toBe(personUid('amelia'))
  const call = { callType: 'msg_group', uid: uidOf('group:ward-7b') } as const
  await sandbox.faults.act({ as: personUid('tom'), requests: [['rtc-start-call', call]] })
  await expect(page.getByLabel('Answer call')).toBeVisible()

  await page.getByTestId('action:toggle-menu(text)').click()
  await page.getByTestId('action:logout').click()
  await page.getByTestId('action:yes').click()
  await expect(page).toHaveURL('/')
  await expect(page.getByLabel('Answer call')).toHaveCount(0)
  await expect.poll(() => notifiedUser(page)).toBe(null)
})

test('signing out removes the user’s texts from memory and from the browser', async ({
  openAs,
  sandbox: { world },
}) => {
  const messages = world.messages.get(uidOf('group:ward-7b'))!.map(({ body }) => body.message!)
  const texts = ['Finchley', ...messages.filter((text) => /^[\w ,.]{20,}$/.test(text)).slice(-5)]
  const page = await openAs('amelia', thread('ward-7b'))
  const other = await page.context().newPage()
  await other.goto('/patients')
  await expect(page.getByText(texts.at(-1)!)).toBeVisible()
  await expect(other.getByText('Finchley').first()).toBeVisible()
  expect(await heldBy(page, texts)).toEqual(texts)

  await page.getByTestId('action:toggle-menu(text)').click()
  await page.getByTestId('action:logout').click()
  await page.getByTestId('action:yes').click()
  for (const tab of [page, other]) {
    await expect(field(tab, 'Email Address')).toBeVisible()
    expect(await heldBy(tab, texts)).toEqual([])
  }
})

const isConnected = (page: Page) =>
  expect.poll(async () => (await rootOf(page)).evaluate((root) => root.wsConnected)).toBe(true)

test('signs out in every tab while the server is down, also in browsers without shared workers', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia')
  await page.context().addInitScript(() => Reflect.deleteProperty(window, 'SharedWorker'))
  const other = await page.context().newPage()
  await other.goto('/patients')
  for (const tab of [page, other]) await isConnected(tab)

  sandbox.faults.outage({ ms: 60_000 })
  await page.getByTestId('action:toggle-menu(text)').click()
  await page.getByTestId('action:logout').click()
  await page.getByTestId('action:yes').click()
  for (const tab of [page, other]) await expect(tab).toHaveURL('/')
  await page.reload()
  await expect(field(page, 'Email Address')).toBeVisible()
})
