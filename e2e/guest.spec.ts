import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import type { Locator, Page } from '@playwright/test'
import { oneTimeCode } from '../sandbox/account/accounts'
import { pushCases } from '../sandbox/cases/case-records'
import type { Rule } from '../sandbox/faults'
import { loginKeyOf, outboundTokenOf } from '../sandbox/guest/guests'
import { personUid } from '../sandbox/account/people'
import type { Sandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import type { World } from '../sandbox/world'
import { answerPrompt, expect, test } from './fixtures'

const respiratory = uidOf('team:respiratory')
const booking = uidOf('team:ct-and-mr-booking')
const chat = (team_uid: string, group: string) => `http://localhost:6011/chat/${team_uid}/${group}`

const email = (page: Page) => page.locator('[data-qe-old="input:register:email"]')
const codeField = (page: Page) => page.locator('[data-qe-old="input:register:otp"]')
const next = (page: Page) => page.getByRole('button', { name: 'Next' })
const composer = (page: Page) => page.locator('.at-bottom').getByRole('textbox')
const messages = (page: Page) => page.getByTestId('thread')

async function askCode(page: Page, address: string) {
  await email(page).fill(address)
  await next(page).click()
}

async function signIn(page: Page, address: string, path = chat(respiratory, 'new')) {
  await page.goto(path)
  await askCode(page, address)
  await codeField(page).pressSequentially(oneTimeCode)
  await expect(page.getByTestId('action:toggle-menu')).toBeVisible()
}

async function write(page: Page, text: string) {
  await composer(page).fill(text)
  await composer(page).press('Enter')
}

const caseAbout = (world: World, subject: string) =>
  [...world.cases.values()].findLast((one) => one.subject === subject)!

test('a referrer reaches a team, which asks for details, claims the case and closes it', async ({
  page,
  openAs,
  sandbox,
}) => {
  await signIn(page, 'joan@burnside.example')
  await page.getByTestId('action:start-chat').click()
  const form = page.getByTestId('new-chat')
  await form.getByLabel('First Name').fill('joan')
  await form.getByLabel('Last Name').fill('Merrit')
  await form.getByTestId('input:category').selectOption('Other')
  await form.getByLabel('Subject').fill('Oxygen for a flight')
  sandbox.faults.rule({ name: 'team-create-case', times: 1, error: 'Not now' })
  await next(page).click()
  await expect(page.getByText('Not now')).toBeVisible()
  // A press beside the form does not close it while it sends. If the user closes it, the chat still opens.
  sandbox.faults.rule({ name: 'team-create-case', times: 1, delay: 1500 })
  await next(page).click()
  await page.mouse.click(5, 300)
  await expect(form).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(form).toBeHidden()

  await expect(page.getByText('Pending')).toBeVisible()
  const one = caseAbout(sandbox.world, 'Oxygen for a flight')
  expect(one).toMatchObject({ case_type: 'GUEST_INBOUND', category_uid: 'resp-other' })
  const amelia = await openAs('amelia', `/teams/${respiratory}/case/${one.case_id}`)

  // The guest cannot write before the required answers are given.
  await expect(composer(page)).toBeDisabled()
  const answers = page.getByTestId('identifiers-form')
  await answers.getByLabel('day').fill('14')
  await answers.getByLabel('month').fill('02')
  await answers.getByLabel('year').fill('1958')
  await answers.getByLabel('Provider Number').fill('2428914K')
  await answers.getByRole('button', { name: 'Save' }).click()
  await expect(composer(page)).toBeEnabled()

  await amelia.getByTestId('action:claim-case').click()
  await expect(page.getByText('Claimed', { exact: true })).toBeVisible()
  await write(page, 'She flies on Monday.')
  await expect(messages(amelia)).toContainText('She flies on Monday.')
  await write(amelia, 'Two litres will do.')
  await expect(messages(page)).toContainText('Two litres will do.')

  sandbox.faults.rule({ name: 'team-change-case-state', times: 1, error: 'Still busy' })
  await page.getByRole('button', { name: 'Close Chat' }).click()
  const closing = page.getByTestId('close-case')
  await closing.getByTestId('action:confirm-close').click()
  await expect(page.getByText('Still busy')).toBeVisible()
  await expect(page.getByTestId('closed-case')).toHaveCount(0)
  if (!(await closing.isVisible())) await page.getByRole('button', { name: 'Close Chat' }).click()
  await closing.getByTestId('action:confirm-close').click()
  await expect(page.getByTestId('closed-case')).toContainText('Create New Chat')
  await expect(amelia.getByText('This case has been closed').first()).toBeVisible()
})

test('a patient signs in by phone; the team closes the case', async ({ page, openAs, sandbox }) => {
  await page.goto(chat(booking, 'patient'))
  await answerPrompt(page, 'OK')
  await expect(email(page)).toHaveCount(0)
  await page.getByTestId('input:number').fill('0491 570 313')
  await next(page).click()
  await codeField(page).pressSequentially(oneTimeCode)

  await page.getByTestId('action:start-chat').click()
  const form = page.getByTestId('new-chat')
  await form.getByLabel('First Name').fill('Ines')
  await form.getByLabel('Last Name').fill('Okoro')
  await form.getByTestId('input:category').selectOption('My report')
  await next(page).click()
  await expect(page.getByText('Pending')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Close Chat' })).toHaveCount(0)

  const one = caseAbout(sandbox.world, 'My report')
  expect(one.case_type).toBe('GUEST_PATIENT_INBOUND')
  const amelia = await openAs('amelia', `/teams/${booking}/case/${one.case_id}`)
  await amelia.getByTestId('action:claim-case').click()
  await amelia.getByTestId('action:close-case').click()
  await amelia.getByTestId('action:confirm-close').click()
  await expect(page.getByTestId('closed-case')).toBeVisible()
})

test('codes: wrong, expired, sent again, and too many', async ({ page, sandbox }) => {
  const ruth = personUid('ruth')
  await page.clock.install()
  await page.goto(chat(respiratory, 'new'))
  await askCode(page, 'ruth.ellery@eastgate.example')
  await codeField(page).pressSequentially('111111')
  await expect(page.getByText('This code is not valid.')).toBeVisible()

  sandbox.world.passcodes.get(ruth)!.sentAt = 0
  await codeField(page).fill(oneTimeCode)
  const submit = page.getByTestId('action:submit-otp')
  await submit.click()
  await expect(page.getByText('Your code has expired')).toBeVisible()
  await expect(submit).toBeDisabled()

  // After a failed request for a code, the user can ask again without waiting.
  const resend = page.getByTestId('action:resend')
  await page.route('**/api/register-guest', (route) => route.abort(), { times: 1 })
  await resend.click()
  await expect(page.getByText('The connection was lost, please try again.')).toBeVisible()
  await expect(resend).toBeEnabled()
  await resend.click()
  await expect(resend).toHaveCount(0)
  await expect(submit).toBeEnabled()

  sandbox.world.guestAttempts.set(`try:${ruth}`, Array(5).fill(sandbox.world.now()))
  await codeField(page).fill('000000')
  await submit.click()
  await expect(page.getByText('Please wait 5 minutes.', { exact: true })).toBeVisible()
  await expect(codeField(page)).toHaveCount(0)
  await expect(next(page)).toBeDisabled()
  await page.clock.runFor(300_006)
  await expect(next(page)).toBeEnabled()
})

test('the link to a sent case opens it only for its guest', async ({ page, browser, sandbox }) => {
  const one = [...sandbox.world.cases.values()].find(({ guest_uid }) => guest_uid === personUid('neil'))!
  const link = `${chat(one.team_uid, 'new')}?guest_outbound_token=${outboundTokenOf(one)}`
  const sent = `${chat(one.team_uid, one.group_uid)}?guest_outbound_token=${outboundTokenOf(one)}`
  await page.goto(sent)
  await expect(email(page)).toBeDisabled()
  await expect(email(page)).toHaveValue(/•/)
  await next(page).click()
  await codeField(page).pressSequentially(oneTimeCode)
  await expect(messages(page)).toContainText(one.subject)
  // The same link for a guest who is already signed in.
  await page.goto(link)
  await expect(page).toHaveURL(chat(one.team_uid, one.group_uid))

  const other = await (await browser.newContext()).newPage()
  await signIn(other, 'ruth.ellery@eastgate.example')
  await other.goto(link)
  await expect(other.getByText('This link belongs to somebody else.')).toBeVisible()
  await expect(other).toHaveURL(chat(one.team_uid, 'new'))
  await expect(other.getByTestId('action:start-chat')).toBeVisible()
  await other.context().close()
})

test('a link that signs in asks first if another user is signed in', async ({ openAs }) => {
  const page = await openAs('ruth', chat(respiratory, 'new'))
  const chats = page.getByTestId('open-chats')
  const ofRuth = 'Marion Tate'
  await expect(chats).toContainText(ofRuth)
  for (const [answer, isRuth] of [
    ['No', true],
    ['Yes', false],
  ] as const) {
    await page.goto(`${chat(respiratory, 'new')}?from=mail#${loginKeyOf(personUid('desmond'))}`)
    await answerPrompt(page, answer)
    await expect(page).toHaveURL(/\/new(\?from=mail)?$/)
    await expect(chats.getByText(ofRuth)).toHaveCount(isRuth ? 1 : 0)
  }
  await expect(page.getByText('The link has signed you in as Desmond Carrick.')).toBeVisible()
  await expect(page.getByTestId('whose-account')).toContainText('desmond.carrick@eastgate.example')
})

test('chats with two teams do not mix, and the next guest sees nothing of the previous one', async ({
  page,
  sandbox,
}) => {
  const ultrasound = uidOf('team:ultrasound')
  sandbox.world.teams.get(ultrasound)!.allow_guest_cases = true
  await signIn(page, 'ruth.ellery@eastgate.example')
  await page.getByTestId('open-chats').getByText('Marion Tate').click()
  await composer(page).fill('Not sent yet')

  // The form for the other team must not start with the first team's categories.
  await page.goto(chat(ultrasound, 'new'))
  await page.getByTestId('action:start-chat').click()
  await page.getByTestId('new-chat').getByLabel('Subject').fill('Doppler of the left leg')
  await next(page).click()
  await expect(page.getByText('Pending')).toBeVisible()
  await write(page, 'Swollen since Monday')
  const one = caseAbout(sandbox.world, 'Doppler of the left leg')
  expect(one).toMatchObject({ team_uid: ultrasound, case_type: 'GUEST_INBOUND' })

  const menu = page.getByTestId('guest-menu')
  await page.getByTestId('action:toggle-menu').click()
  await menu.getByText('Marion Tate').click()
  await expect(page.getByText('Respiratory', { exact: true })).toBeVisible()
  await expect(composer(page)).toHaveText('Not sent yet')
  await expect(messages(page)).not.toContainText('Swollen since Monday')
  await page.goBack()
  await expect(messages(page)).toContainText('Swollen since Monday')
  await expect(composer(page)).toHaveText('')

  await page.getByTestId('action:toggle-menu').click()
  await page.getByTestId('action:logout').click()
  await page.getByTestId('action:yes').click()
  await expect(email(page)).toHaveValue('')
  await askCode(page, 'somebody.else@eastgate.example')
  await codeField(page).pressSequentially(oneTimeCode)
  await expect(page.getByText('Not Found', { exact: true })).toBeVisible()
  await expect(page.getByText('Ruth')).toHaveCount(0)
  await page.getByTestId('action:toggle-menu').click()
  await expect(menu).toContainText('No open items')
})

test('a guest hears a call of the team and answers it', async ({ page, openAs, sandbox }) => {
  await page.goto(`${chat(respiratory, 'new')}#${loginKeyOf(personUid('ruth'))}`)
  await expect(page.getByTestId('open-chats')).toBeVisible()
  const one = caseAbout(sandbox.world, 'Marion Tate: breathless for two weeks')
  const amelia = await openAs('amelia', `/teams/${respiratory}/case/${one.case_id}`)
  await amelia.getByTestId('action:call').click()
  await page.getByLabel('Answer call').click()
  for (const person of [page, amelia])
    await expect(person.getByTestId('call-mini-view')).toContainText('2 participants')
})

test('a team in the United States is reached through the server there', async ({ page, americanSandbox }) => {
  // The previous guest belongs to the other region.
  await signIn(page, 'ruth.ellery@eastgate.example')
  await page.goto(chat(uidOf('team:pulmonary-clinic'), 'new'))
  await askCode(page, 'kim@lakeview.example')
  await codeField(page).pressSequentially(oneTimeCode)
  await page.getByTestId('action:start-chat').click()
  const form = page.getByTestId('new-chat')
  await form.getByLabel('First Name').fill('Kim')
  await form.getByLabel('Last Name').fill('Alder')
  await form.getByLabel('Subject').fill('Spirometry before surgery')
  await next(page).click()
  await expect(page.getByText('Pending')).toBeVisible()
  const { user_uid: kim } = caseAbout(americanSandbox.world, 'Spirometry before surgery')

  // A link that signs in replaces the previous guest.
  await signIn(page, 'ruth.ellery@eastgate.example')
  await page.goto(`${chat(uidOf('team:pulmonary-clinic'), 'new')}#${loginKeyOf(kim)}`)
  await expect(page.getByTestId('open-chats')).toContainText('Spirometry before surgery')
})

test('an outage while the guest types loses nothing, and a lost answer creates no second case', async ({
  page,
  sandbox,
}) => {
  await signIn(page, 'ruth.ellery@eastgate.example')
  await page.getByTestId('action:start-chat').click()
  const form = page.getByTestId('new-chat')
  await form.getByTestId('input:category').selectOption('New referral')
  sandbox.faults.rule({ name: 'team-create-case', times: 1, lose: 'reply' })
  await next(page).click()
  await page.waitForTimeout(500)
  sandbox.faults.drop({ code: 1006 })
  await expect(page.getByText('The connection was lost')).toBeVisible()
  await next(page).click()
  await expect(page.getByText('Pending')).toBeVisible()
  const made = [...sandbox.world.cases.values()].filter(({ subject }) => subject === 'New referral')
  expect(made).toHaveLength(1)

  const known = [...sandbox.world.cases.values()].find(({ subject }) => subject.startsWith('Marion Tate'))!
  await page.goto(chat(respiratory, known.group_uid))
  await composer(page).pressSequentially('Sats are 8')
  sandbox.faults.outage({ ms: 3000 })
  await composer(page).pressSequentially('4 now')
  await composer(page).press('Enter')
  await expect(messages(page).getByText('Sats are 84 now')).toBeVisible()
  const resend = page.getByTestId('action:resend')
  const arrived = () =>
    sandbox.world.messages.get(known.group_uid)!.filter(({ body }) => body.message === 'Sats are 84 now')
  await expect(async () => {
    if (await resend.isVisible()) await resend.click({ timeout: 1000 })
    expect(arrived()).toHaveLength(1)
  }).toPass({ timeout: 30_000 })
  await expect(resend).toHaveCount(0)
  expect(arrived()).toHaveLength(1)
})

test('files and an edit of a guest are kept when the team closes the chat', async ({ openAs, sandbox }) => {
  const { team_uid, case_id, group_uid } = caseAbout(sandbox.world, 'Marion Tate: breathless for two weeks')
  const change = (state: 'OPEN' | 'CLOSED') =>
    sandbox.faults.act({
      as: personUid('amelia'),
      requests: [['team-change-case-state', { team_uid, case_id, state }]],
    })
  const page = await openAs('ruth', chat(team_uid, group_uid))
  const choosing = page.waitForEvent('filechooser')
  await page.getByTestId('action:Share Media').click()
  const dialog = page.getByTestId('file-upload')
  await dialog.getByTestId('action:add-file').click()
  await (await choosing).setFiles({ name: 'ECG.png', mimeType: 'image/png', buffer: Buffer.from('x') })
  await change('CLOSED')
  await expect(page.getByTestId('closed-case')).toBeVisible()
  await expect(composer(page)).toBeHidden()
  await dialog.getByTestId('action:upload').click()
  await expect(page.locator('.toast', { hasText: 'This case has been closed' })).toBeVisible()
  await change('OPEN')
  await expect(page.getByTestId('closed-case')).toHaveCount(0)
  await dialog.getByTestId('action:upload').click()
  await expect(messages(page)).toContainText('Uploaded 1 file')

  const message = page.locator('.msg-item', { hasText: 'She can come on Thursday' })
  await message.hover()
  await message.getByTitle('Edit', { exact: true }).click()
  await page.locator('.thread-tool-edit').getByRole('textbox').fill('She cannot come')
  await change('CLOSED')
  await expect(page.getByText('Your change was not saved: “She cannot come”')).toBeVisible()
})

test('an open page updates with its team, and counts unread messages in closed chats', async ({
  openAs,
  sandbox,
}) => {
  const { case_id } = caseAbout(sandbox.world, 'Marion Tate: breathless for two weeks')
  const amelia = await openAs('amelia', `/teams/${respiratory}/case/${case_id}`)
  await amelia.getByTestId('action:close-case').click()
  await amelia.getByTestId('action:confirm-close').click()
  await expect(amelia.getByText('This case has been closed').first()).toBeVisible()

  const page = await openAs('ruth', chat(respiratory, 'new'))
  const [menu, open, closed] = ['toggle-menu', 'open', 'closed'].map((name) =>
    page.getByTestId(`action:${name}`),
  )
  const countOf = (button?: Locator) => button!.locator('[data-count-item]')
  const expectCount = (button: Locator | undefined, count: string) =>
    expect(countOf(button)).toHaveAttribute('data-count-item', count)
  await expectCount(menu, '1')

  const team = sandbox.world.teams.get(respiratory)!
  const isOpenAgain = { hide_closed_guest_cases: false, allow_guest_cases: true }
  Object.assign(team, {
    availability: 'Closed until 4 January: ring 000',
    hide_closed_guest_cases: true,
    allow_guest_cases: false,
  })
  sandbox.faults.drop({ code: 1006 })
  await expect(page.getByText('ring 000')).toBeVisible()
  await expect(page.getByTestId('action:new-case')).toHaveCount(0)
  await expectCount(menu, '')

  Object.assign(team, isOpenAgain)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(page.getByTestId('action:new-case')).toBeVisible()
  await menu!.click()
  await expectCount(open, '')
  await expectCount(closed, '1')
  await closed!.click()
  await page.getByTestId('guest-menu').getByText('Marion Tate').click()
  await expect(page.getByTestId('closed-case')).toBeVisible()
  await expectCount(menu, '')

  team.hide_closed_guest_cases = true
  await page.reload()
  await expect(page.getByText('The thread was not found.')).toBeVisible()
  await expect(page.getByText('Your case has been closed.')).toHaveCount(0)
})

test('a guest answers a new question of the team first, then finishes the message they were writing', async ({
  openAs,
  sandbox,
}) => {
  const one = caseAbout(sandbox.world, 'Marion Tate: breathless for two weeks')
  one.identifiers = [
    { uid: 'mrn', label: 'MRN', required: true },
    { uid: 'ward', label: 'Ward' },
  ]
  const ask = { label: 'ASK_IDENTIFIERS', meta: { data: ['mrn', 'ward'] }, active: true, date_modified: 1 }
  one.actionables = [{ ...ask, user_uid: one.user_uid }]
  const page = await openAs('ruth', chat(respiratory, one.group_uid))
  const answer = (label: string) => page.getByTestId(`identifier|${label}`).getByRole('textbox')
  await answer('Ward').fill('7B')
  await expect(composer(page)).toBeDisabled()

  const identifiers = [{ ...one.identifiers[0]!, value: '7741902' }, one.identifiers[1]!]
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [['chat-group-update-identifiers', { group_uid: one.group_uid, identifiers }]],
  })
  await expect(answer('MRN')).toHaveValue('7741902')
  await expect(answer('Ward')).toHaveValue('7B')
  await write(page, 'She is on her way.')
  await expect(messages(page)).toContainText('She is on her way.')

  await composer(page).pressSequentially('She has ')
  one.identifiers.push({ uid: 'gp', label: 'GP', required: true })
  one.actionables[0]!.meta = { data: ['gp'] }
  pushCases(sandbox.world, one.group_uid)
  await expect(composer(page)).toBeDisabled()

  await answer('GP').fill('Dr Lam')
  await answer('GP').press('Enter')
  await expect(composer(page)).toBeFocused()
  await page.keyboard.type('arrived.')
  await page.keyboard.press('Enter')
  await expect(messages(page)).toContainText('She has arrived.')
})

test('a reload while a chat is being created leads to that chat and creates no second one', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('ruth', chat(respiratory, 'new'))
  const start = page.getByTestId('action:start-chat')
  await start.click()
  await page.getByTestId('input:category').selectOption('New referral')
  sandbox.faults.rule({ name: 'team-create-case', times: 1, lose: 'reply' })
  await next(page).click()
  await expect.poll(() => caseAbout(sandbox.world, 'New referral')).toBeTruthy()

  await page.reload()
  await start.click()
  await next(page).click()
  const first = chat(respiratory, caseAbout(sandbox.world, 'New referral').group_uid)
  await expect(page).toHaveURL(first)
  const made = () => [...sandbox.world.cases.values()].filter(({ subject }) => subject === 'New referral')
  expect(made()).toHaveLength(1)
})

type Trouble = 'lost' | 'answered in vain' | '6 s late'

/** Makes the first request of each name fail or arrive late. */
async function troubleOnce(page: Page, sandbox: Sandbox, trouble: Trouble) {
  const met = new Set<string>()
  const isFirst = (name: string) => !met.has(name) && !!met.add(name)
  await page.route('**/api/**', async (route) => {
    const { pathname, search } = new URL(route.request().url())
    if (!isFirst(pathname.split('/')[2]!)) return route.continue()
    if (trouble === '6 s late') await wait(6000)
    if (trouble === '6 s late') return route.continue()
    if (trouble === 'answered in vain')
      await route.fetch({ url: `http://localhost:${sandbox.port}${pathname}${search}` })
    return route.abort()
  })
  sandbox.onRequest = (name) => {
    if (!isFirst(name)) return
    const meets =
      trouble === '6 s late' ? { delay: 6000 } : { lose: trouble === 'lost' ? 'request' : 'reply' }
    sandbox.faults.rule({ name, times: 1, ...meets } as Rule)
    if (trouble !== '6 s late') sandbox.faults.drop({ code: 1006 })
  }
}

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true })
  test.slow()

  for (const trouble of ['lost', 'answered in vain', '6 s late'] as const)
    test(`a patient gets from the link to the closed chat although every first request is ${trouble}`, async ({
      page,
      sandbox,
    }) => {
      await troubleOnce(page, sandbox, trouble)
      /** Presses a button again and again until the page shows the goal. */
      const press = (button: Locator, goal: Locator) =>
        expect(async () => {
          if (!(await goal.isVisible())) await button.click({ timeout: 1000 })
          await expect(goal).toBeVisible({ timeout: 1000 })
        }).toPass({ timeout: 40_000 })
      // Closes the team's notice, which appears as soon as the team has loaded.
      const notices: string[] = []
      // Ignores a notice that is fading out, because it has been answered.
      await page.addLocatorHandler(page.locator('[role=alertdialog]:not([inert])'), async (notice) => {
        notices.push(await notice.innerText())
        await notice.getByRole('button', { name: 'OK' }).click()
      })

      await page.goto(chat(booking, 'patient'))
      await page.getByTestId('input:number').fill('0491 570 313')
      await press(next(page), codeField(page))
      await codeField(page).pressSequentially(oneTimeCode)
      const start = page.getByTestId('action:start-chat')
      const resend = page.getByTestId('action:resend')
      await expect(async () => {
        if (await resend.isVisible()) {
          await resend.click({ timeout: 1000 })
          await codeField(page).fill(oneTimeCode)
        }
        if (!(await start.isVisible())) await page.getByTestId('action:submit-otp').click({ timeout: 1000 })
        await expect(start).toBeEnabled({ timeout: 1000 })
      }).toPass({ timeout: 60_000 })
      expect(notices).toHaveLength(1)

      const form = page.getByTestId('new-chat')
      await press(start, form)
      await form.getByLabel('First Name').fill('Ines')
      await form.getByLabel('Last Name').fill('Okoro')
      await form.getByTestId('input:category').selectOption('My report')
      const answers = page.getByTestId('identifiers-form')
      await press(next(page), answers)
      await answers.getByLabel('day').fill('14')
      await answers.getByLabel('month').fill('02')
      await answers.getByLabel('year').fill('1958')
      await press(answers.getByRole('button', { name: 'Save' }), page.locator('.guest-chat:not(.mustAnswer)'))

      const { team_uid, case_id, group_uid } = caseAbout(sandbox.world, 'My report')
      await write(page, 'When will it be ready?')
      await expect(async () => {
        if (await resend.isVisible()) await resend.click({ timeout: 1000 })
        const sent = sandbox.world.messages.get(group_uid)!
        expect(sent.filter(({ body }) => body.message === 'When will it be ready?')).toHaveLength(1)
        await expect(resend).toHaveCount(0, { timeout: 1000 })
      }).toPass()
      await sandbox.faults.act({
        as: personUid('amelia'),
        requests: [
          ['team-claim-case', { team_uid, case_id }],
          ['team-change-case-state', { team_uid, case_id, state: 'CLOSED' }],
        ],
      })
      await expect(page.getByTestId('closed-case')).toContainText('Create New Chat')
      const made = [...sandbox.world.cases.values()].filter(({ subject }) => subject === 'My report')
      expect(made).toHaveLength(1)
    })
})

test('no code is sent before the window to enter it has loaded', async ({ page }) => {
  const codes: string[] = []
  page.on('request', (request) => request.url().endsWith('/api/register-guest') && codes.push(request.url()))
  const files = '**/PasscodeWindow-*'
  await page.route(files, (route) => route.abort())
  await page.goto(chat(respiratory, 'new'))
  await askCode(page, 'joan@burnside.example')
  await expect(page.getByText('A part of Zozi could not be loaded')).toBeVisible()
  expect(codes).toEqual([])

  await page.unroute(files)
  await next(page).click()
  await expect(codeField(page)).toBeVisible()
  expect(codes).toHaveLength(1)
})

test('a page that is embedded in a clinic’s site and cannot store data offers a new window', async ({
  page,
}) => {
  const frame = `<iframe src="${chat(respiratory, 'new')}" width="400" height="600"></iframe>`
  const clinic = createServer((_, answer) => answer.setHeader('content-type', 'text/html').end(frame))
  await new Promise<void>((resolve) => clinic.listen(0, resolve))
  await page.goto(`http://127.0.0.1:${(clinic.address() as AddressInfo).port}`)
  const opened = page.waitForEvent('popup')
  await page.frameLocator('iframe').getByRole('link', { name: 'Open in a new window' }).click()
  await expect(email(await opened)).toBeVisible()
  clinic.close()
})
