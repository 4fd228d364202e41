import type { Page } from '@playwright/test'
import { password } from '../sandbox/accounts'
import { personUid } from '../sandbox/people'
import type { Sandbox } from '../sandbox/server'
import { expect, test } from './fixtures'

/** The name of a field that must be filled in ends with an asterisk. */
const field = (page: Page, name: string) =>
  page.getByRole('textbox', { name: new RegExp(`^${name}( \\*)?$`) })
const submit = (page: Page) => page.getByTestId('action:submit').click()

/** The code of the latest mail for this purpose. */
const mailed = ({ world }: Sandbox, purpose: string) =>
  [...world.mailedCodes].findLast(([, code]) => code.purpose === purpose)?.[0]

async function signIn(page: Page, email: string, secret = password) {
  await field(page, 'Email Address').fill(email)
  await submit(page)
  await field(page, 'Password').fill(secret)
  await submit(page)
}

test('whoever forgot the password sets a new one and signs in with it', async ({ page, sandbox }) => {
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

  // A window of another width draws the page anew.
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

test('confirms an address once, and signs out whoever else is here', async ({ openAs, sandbox }) => {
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

test('people of another region choose it and sign in there', async ({ page }) => {
  await page.goto('/')
  await page.getByRole('button', { name: 'Region: Australia' }).click()
  await page.getByRole('button', { name: 'United States' }).click()
  await expect(page.getByRole('button', { name: 'Region: United States' })).toBeVisible()
  await signIn(page, 'dana@zozi.example')
  await expect(page).toHaveURL('/messages')
})

test('a link that no longer upgrades a guest says so', async ({ page }) => {
  await page.goto('/register/unknown')
  await expect(page.getByRole('heading', { name: 'Invalid Link' })).toBeVisible()
  await page.getByRole('link', { name: 'Continue to Zozi' }).click()
  await expect(field(page, 'Email Address')).toBeVisible()
})
