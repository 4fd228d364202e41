import type { Page } from '@playwright/test'
import { password } from '../sandbox/account/accounts'
import { personUid } from '../sandbox/account/people'
import type { Sandbox } from '../sandbox/server'
import { expect, rootOf, test } from './fixtures'

/** Finds a field by name. The names of required fields end with an asterisk. */
const field = (page: Page, name: string) =>
  page.getByRole('textbox', { name: new RegExp(`^${name}( \\*)?$`) })
const submit = (page: Page) => page.getByTestId('action:submit').click()

/** Gives the code of the latest mail for this purpose. */
const mailed = ({ world }: Sandbox, purpose: string) =>
  [...world.mailedCodes].findLast(([, code]) => code.purpose === purpose)?.[0]

async function signIn(page: Page, email: string, secret = password) {
  await field(page, 'Email Address').fill(email)
  await submit(page)
  await field(page, 'Password').fill(secret)
  await submit(page)
}

test('a user who has forgotten the password sets a new one and signs in with it', async ({
  page,
  sandbox,
}) => {
  await page.goto('/')
  await field(page, 'Email Address').fill('tom@zozi.example')
  await submit(page)
  await page.getByRole('button', { name: 'Forgot Password' }).click()
  await expect.poll(() => mailed(sandbox, 'reset')).toBeTruthy()

  await page.goto(`/reset-password/${mailed(sandbox, 'reset')}`)
  await field(page, 'Email').fill('tom@zozi.example')
  await field(page, 'New Password').fill('ward seven')
  await field(page, 'Confirm Password').fill('ward sevem')
  await submit(page)
  await expect(page.getByText('must be the same as New Password')).toBeVisible()
  await field(page, 'Confirm Password').fill('ward seven')

  // A phone-sized window replaces the whole layout.
  await page.setViewportSize({ width: 500, height: 800 })
  await expect(page.locator('.layout__mobile')).toBeVisible()
  await expect(field(page, 'Confirm Password')).toHaveValue('ward seven')
  await submit(page)
  await expect(page).toHaveURL('/')
  await expect(page.getByText('Your password has been changed.')).toBeVisible()
  await expect(field(page, 'New Password')).toHaveCount(0)
  await signIn(page, 'tom@zozi.example', 'ward seven')
  await expect(page).toHaveURL('/messages')
})

test('a link confirms an email address once, and signs out any other user', async ({ openAs, sandbox }) => {
  const page = await openAs('anh')
  await expect.poll(() => sandbox.world.accounts.get(personUid('anh'))?.own.validated).toBe(false)
  await sandbox.faults.act({ as: personUid('anh'), requests: [['resend-email-confirmation']] })
  const other = await openAs('tom')
  await other.goto(`/confirm-email/${mailed(sandbox, 'confirm')}`)
  await expect(other.getByText('Your email address is confirmed.')).toBeVisible()
  await other.setViewportSize({ width: 500, height: 800 })
  await expect(other.getByText('Your email address is confirmed.')).toBeVisible()
  await other.getByRole('link', { name: 'Continue to Zozi' }).click()
  await expect(field(other, 'Email Address')).toBeVisible()

  await page.goto('/confirm-change-email/unknown')
  await expect(page.getByRole('alert')).toHaveText('This link is not valid any more.')
})

async function chooseAmerica(page: Page) {
  await page.getByRole('button', { name: 'Region: Australia' }).click()
  await page.getByRole('button', { name: 'United States' }).click()
  await expect(page.getByRole('button', { name: 'Region: United States' })).toBeVisible()
}

test('users of another region choose it and sign in there', async ({ page }) => {
  await page.goto('/')
  await chooseAmerica(page)
  await signIn(page, 'dana@zozi.example')
  await expect(page).toHaveURL('/messages')
})

test('all tabs connect to the region of the session, whichever region was chosen in them', async ({
  page,
}) => {
  const other = await page.context().newPage()
  for (const tab of [page, other]) await tab.goto('/')
  await chooseAmerica(other)
  await signIn(page, 'amelia@zozi.example')
  const isConnected = async (tab: Page) =>
    expect.poll(async () => (await rootOf(tab)).evaluate((root) => root.wsConnected)).toBe(true)
  for (const tab of [page, other]) await isConnected(tab)
  await page.reload()
  await isConnected(page)
})

test('an expired link that upgrades a guest says so', async ({ page }) => {
  await page.goto('/register/unknown')
  await expect(page.getByRole('heading', { name: 'Invalid Link' })).toBeVisible()
  await page.getByRole('link', { name: 'Continue to Zozi' }).click()
  await expect(field(page, 'Email Address')).toBeVisible()
})

const wizard = (page: Page) => page.getByTestId('account-wizard')

test('a newcomer registers, confirms the address, joins an organisation and writes to a colleague', async ({
  page,
  sandbox,
}) => {
  await page.goto('/')
  await field(page, 'Email Address').fill('nora.lind@harbourside.example')
  await submit(page)
  await page.getByRole('button', { name: 'Register' }).click()
  await expect(field(page, 'Work Email')).toHaveValue('nora.lind@harbourside.example')
  await field(page, 'First Name').fill('nora')
  await field(page, 'Last Name').fill('Lind')
  await field(page, 'Password').fill('too short')
  await page.getByText('I agree').click()

  // A phone-sized window replaces the whole layout.
  await page.setViewportSize({ width: 500, height: 800 })
  await expect(page.locator('.layout__mobile')).toBeVisible()
  await expect(field(page, 'Last Name')).toHaveValue('Lind')
  await page.setViewportSize({ width: 1280, height: 800 })
  await submit(page)
  await expect(page.getByText('minimum length is 10')).toBeVisible()
  await field(page, 'Password').fill('long enough')
  await submit(page)

  await expect(wizard(page)).toContainText('nora.lind@harbourside.example')
  await page.keyboard.press('Escape')
  // The link opens in another tab, and the set-up continues by itself.
  const mail = await page.context().newPage()
  await mail.goto(`/confirm-email/${mailed(sandbox, 'confirm')}`)
  await expect(mail.getByText('Your email address is confirmed.')).toBeVisible()
  await mail.close()

  await expect(wizard(page)).toContainText('Please complete your registration')
  await expect(field(page, 'First Name')).toHaveValue('Nora')
  await wizard(page).getByRole('button', { name: 'Administrative Staff' }).click()
  await submit(page)

  await expect(wizard(page)).toContainText('Join your organisation')
  await wizard(page)
    .getByRole('button', { name: /^Harbourside/ })
    .click()
  // The server receives the request, but its answer is lost.
  sandbox.faults.rule({ name: 'org-change-level', lose: 'reply', times: 1 })
  await page.getByTestId('action:join').click()
  await expect(wizard(page)).toHaveCount(0)

  await page.getByRole('button', { name: 'New Message' }).first().click()
  const picker = page.getByTestId('user-picker')
  await picker.getByPlaceholder('Find by Name').fill('Tom Aldridge')
  await picker.getByTestId('action:user-item|Tom Aldridge').click()
  await picker.getByTestId('action:submit').click()
  await expect(page).toHaveURL(/messages\/.{36}$/)
})

async function register(page: Page, email?: string) {
  await page.getByText('I am a').click()
  if (email) await field(page, 'Work Email').fill(email)
  await field(page, 'Password').fill('long enough')
  await page.getByText('I agree').click()
  await submit(page)
}

test('the link of an organisation leads to that organisation, also with another email address', async ({
  page,
  sandbox,
}) => {
  const org = [...sandbox.world.orgs.values()].find(({ record }) => record.org_name === 'Harbourside')!
  await page.goto(
    `/organisations/${org.org_uid}/register#first_name=Nora;last_name=Lind;email=olivia@zozi.example`,
  )
  await register(page)
  await expect(page.getByText('uses Single Sign On')).toBeVisible()

  await page.reload()
  await register(page, 'nora@elsewhere.example')
  await wizard(page).getByRole('button', { name: 'Edit Email' }).click()
  await page.getByRole('textbox', { name: 'Send to new email address' }).fill('nora.lind@elsewhere.example')
  await submit(page)
  await expect(wizard(page)).toContainText('login with nora@elsewhere.example until then')
  const mail = await page.context().newPage()
  await mail.goto(`/confirm-change-email/${mailed(sandbox, 'change')}`)
  await expect(mail.getByText('Your email address has been changed.')).toBeVisible()

  await wizard(page).getByRole('button', { name: 'Administrative Staff' }).click()
  await submit(page)
  await expect(wizard(page).getByRole('list', { name: 'Organisations' }).getByRole('listitem')).toHaveCount(1)
  await page.getByTestId('action:join').click()
  await expect(wizard(page)).toHaveCount(0)
  await expect(page).toHaveURL(new RegExp(`/orgs/${org.org_uid}`))
  await expect(page.getByRole('button', { name: 'Cancel Join' })).toBeVisible()
})

test('a guest registers with their known email address and keeps their account', async ({
  page,
  sandbox,
}) => {
  const uid = personUid('ruth')
  await sandbox.faults.act({ as: uid, requests: [['guest-upgrade-link']] })
  await page.goto(`/register/${mailed(sandbox, 'upgrade')}`)
  await expect(page.getByRole('heading', { name: 'Hello Ruth' })).toBeVisible()
  await expect(field(page, 'Work Email')).toHaveAttribute('readonly')
  await register(page)
  await expect(wizard(page)).toContainText('Please complete your registration')
  expect(await (await rootOf(page)).evaluate(({ userObj }) => userObj.user_uid)).toBe(uid)
})

test('the refusal of an organisation is shown, and a user who has another one can close the set-up', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('zainab', '/messages')
  await expect(wizard(page)).toContainText('Please add your AHPRA number')
  await page.keyboard.press('Escape')
  await field(page, 'AHPRA number').fill('MED 000 177')
  sandbox.faults.rule({ name: 'update-profile', error: 'Not today.', times: 1 })
  await submit(page)
  await expect(page.getByText('Not today.')).toBeVisible()
  // The update of the account arrives, but the answer is lost.
  sandbox.faults.rule({ name: 'update-profile', lose: 'reply', times: 1 })
  await submit(page)
  await expect(wizard(page)).toHaveCount(0)
  await expect(page.getByRole('status', { name: 'Loading', exact: true })).toHaveCount(0)
  expect(sandbox.world.accounts.get(personUid('zainab'))?.own.license_number).toBe('MED000177')

  const root = await rootOf(page)
  await root.evaluate((store) =>
    store.trigger('awiz-open', { slideName: 'ChooseOrg', storeUpdates: { forceCloseBtn: 'always' } }),
  )
  await wizard(page)
    .getByRole('button', { name: /^Bayview/ })
    .click()
  sandbox.faults.rule({ name: 'org-change-level', error: 'Members join by invitation', times: 1 })
  await page.getByTestId('action:join').click()
  await expect(page.getByText('Members join by invitation')).toBeVisible()
  await wizard(page).getByRole('button', { name: 'Close' }).click()
  await expect(wizard(page)).toHaveCount(0)
  await expect(page).toHaveURL('/messages')
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 } })

  test('creates an organisation with its first teams, and none of them twice', async ({
    openAs,
    sandbox,
  }) => {
    const page = await openAs('amelia', '/messages')
    const root = await rootOf(page)
    await root.evaluate((store) => store.trigger('awiz-open', { slideName: 'ChooseOrg' }))
    await wizard(page).getByRole('button', { name: 'Create' }).click()
    await wizard(page).getByText('I am authorised').click()
    await page.getByTestId('action:next').click()
    await page.getByTestId('input:org_name').fill('Hillcrest Rehabilitation')
    await field(page, 'Description').fill('After stroke and surgery')
    await expect(page.getByTestId('action:next')).toBeDisabled()
    await page.getByRole('combobox', { name: 'Medical Location' }).click()
    await page.keyboard.type('dialysis')
    await page.getByRole('option').first().click()
    await page.getByTestId('action:next').click()
    await wizard(page).getByText('Invite Only').click()
    await submit(page)

    await expect(wizard(page)).toContainText('Create Teams')
    await wizard(page).getByRole('checkbox', { name: 'Create Admin Team' }).uncheck()
    sandbox.onRequest = (name, data) => {
      if (name === 'team-create' && (data as { name: string }).name === 'Clinicians')
        sandbox.faults.rule({ name: 'team-create', error: 'Not now.', times: 1 })
    }
    await submit(page)
    await expect(page.getByText('Not now.')).toBeVisible()
    sandbox.onRequest = undefined
    sandbox.faults.clear()
    await submit(page)
    await expect(wizard(page)).toHaveCount(0)
    const org = [...sandbox.world.orgs.values()].find(({ record }) =>
      record.org_name?.startsWith('Hillcrest'),
    )
    const teams = [...sandbox.world.teams.values()].filter(({ org_uid }) => org_uid === org?.org_uid)
    expect(org?.record.invite_only).toBe(true)
    expect(teams.map(({ name }) => name).sort()).toEqual(['Clinicians', 'General Chat'])
  })
})
