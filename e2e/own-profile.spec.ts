import { password } from '../sandbox/account/accounts'
import { personUid } from '../sandbox/account/people'
import { expect, test } from './fixtures'

const me = personUid('amelia')

test('a profile is edited while updates arrive, and a refusal loses nothing', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/account/details')
  const field = (name: string) => page.getByTestId(`input:${name}`)
  const save = page.getByRole('button', { name: 'Save Profile' })
  await expect(field('first_name')).toHaveValue('Amelia')

  await field('about').fill('Clinic on Thursdays.')
  const elsewhere = { last_name: 'Forde-Hale', about: 'Old news' }
  await sandbox.faults.act({ as: me, requests: [['update-profile', elsewhere]] })
  await expect(field('last_name')).toHaveValue('Forde-Hale')
  await expect(field('about')).toHaveValue('Clinic on Thursdays.')

  sandbox.faults.rule({ name: 'update-profile', times: 1, error: 'Not today' })
  await save.click()
  await expect(page.getByText('Not today')).toBeVisible()
  await expect(field('about')).toHaveValue('Clinic on Thursdays.')

  // Another tab saves at the same moment.
  sandbox.onRequest = (name) => {
    if (name !== 'update-profile') return
    sandbox.onRequest = undefined
    void sandbox.faults.act({ as: me, requests: [['update-profile', { post_code: '2065' }]] })
  }
  await page.getByTestId('goto:profile').click()
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect(page).toHaveURL('/account/profile')
  expect(sandbox.world.accounts.get(me)!.own.post_code).toBe('2065')
  await expect(page.getByTestId('profile-detail')).toContainText('Clinic on Thursdays.')
  await expect(page.getByTestId('profile-detail')).toContainText('Amelia Forde-Hale')

  await page.getByTestId('goto:edit-profile').click()
  await field('first_name').fill(' ')
  await save.click()
  await expect(page.getByText('Please fix errors')).toBeVisible()
  await page.getByTestId('goto:profile').click()
  await page.getByRole('button', { name: 'No', exact: true }).click()
  await expect(page.getByTestId('profile-detail')).toContainText('Amelia Forde-Hale')
})

test('others see the primary position first', async ({ openAs, sandbox }) => {
  const [amelia, samir] = [
    await openAs('amelia', '/account/details'),
    await openAs('samir', `/profile/${me}`),
  ]
  const seen = samir.getByTestId('profile-detail').locator('p').filter({ hasText: ' at ' }).first()
  await expect(seen).toContainText('at Harbourside')

  await amelia.getByTestId('action:manage-org-positions').click()
  const dialog = amelia.getByTestId('org-position-modal')
  await dialog.getByTestId('input:choose-org').selectOption('... at Northside Imaging')
  await dialog.getByRole('textbox').fill('Reader')
  await dialog.getByTestId('action:toggle-primary').check()
  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(dialog).toHaveCount(0)
  const position = amelia.getByTestId('input:org-position')
  await expect(position.locator(':checked')).toHaveText('Reader at Northside Imaging')
  await expect(seen).toContainText('Reader at Northside Imaging')

  await position.selectOption('Respiratory Registrar at Harbourside')
  sandbox.faults.rule({ name: 'org-update-member-position', times: 1, error: 'Not today' })
  const save = amelia.getByRole('button', { name: 'Save Profile' })
  await save.click()
  await expect(amelia.getByText('Not today')).toBeVisible()
  await save.click()
  await expect(amelia).toHaveURL('/account/profile')
  await expect(seen).toContainText('at Harbourside')
})

test('email address and password change only with the current password', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/account/password')
  const field = (name: string) => page.getByTestId(`input:${name}`)
  await field('password').fill('not this one')
  await field('new-password').fill('nine char')
  await field('confirm-password').fill('nine chaR')
  await page.getByRole('button', { name: 'Save Password' }).click()
  await expect(page.getByText('minimum length is 10')).toBeVisible()
  await expect(page.getByText('must be the same as New Password')).toBeVisible()

  await field('new-password').fill('a longer secret')
  await field('confirm-password').fill('a longer secret')
  await page.getByRole('button', { name: 'Save Password' }).click()
  await expect(page.getByText('This is not your current password.')).toBeVisible()
  await field('password').fill(password)
  await expect(page.getByText('This is not your current password.')).toHaveCount(0)
  await page.getByRole('button', { name: 'Save Password' }).click()
  await expect(page).toHaveURL('/account/profile')
  await expect(page.getByText('Your password has been changed.')).toBeVisible()
  expect(sandbox.world.accounts.get(me)!.password).toBe('a longer secret')

  await page.getByTestId('goto:change-email').click()
  // The password that confirms the user is not an unsaved change, so leaving does not ask.
  await field('password').fill('a longer secret')
  await page.getByTestId('goto:profile').click()
  await expect(page).toHaveURL('/account/profile')

  await page.getByTestId('goto:change-email').click()
  await field('password').fill('a longer secret')
  await field('email').fill('samir@zozi.example')
  await page.getByRole('button', { name: 'Change Email Address' }).click()
  await expect(page.getByText('This email address is in use.').first()).toBeVisible()
  await field('email').fill('forde@zozi.example')
  await page.getByRole('button', { name: 'Change Email Address' }).click()
  await expect(
    page.getByText('Please confirm the email that we have sent to forde@zozi.example'),
  ).toBeVisible()
})

test('places of work are added, made primary and removed', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/account/locations')
  const rows = page.locator('[data-qe-new^="location|"]')
  await expect(rows).toHaveCount(2)
  const chest = rows.filter({ hasText: 'Chest Clinic' })

  sandbox.faults.rule({ name: 'primary-user-location', times: 1, error: 'Not today' })
  await chest.getByRole('checkbox').click()
  await expect(page.getByText('Not today')).toBeVisible()
  await expect(chest.getByRole('checkbox')).not.toBeChecked()
  await chest.getByRole('checkbox').click()
  await expect(chest.getByRole('checkbox')).toBeChecked()
  await expect(rows.getByRole('checkbox', { checked: true })).toHaveCount(1)

  await page.getByTestId('action:add').click()
  const dialog = page.getByTestId('add-location')
  const number = dialog.getByTestId('input:provider_no')
  await dialog.getByRole('combobox').fill('eastgate')
  await page.getByRole('option').first().click()
  await number.fill('12AB')
  await expect(dialog.getByText('Must be a valid Medicare provider number')).toBeVisible()
  sandbox.faults.rule({ name: 'add-user-location', times: 1, error: 'Provider Number is already in use.' })
  await number.fill('123456AB')
  await dialog.getByRole('button', { name: 'Save Location' }).click()
  await expect(dialog.getByText('Provider Number is already in use.')).toBeVisible()
  await number.fill('123457AB')
  await expect(dialog.getByText('Provider Number is already in use.')).toHaveCount(0)

  // Closing the dialog keeps the unsaved change, so leaving the page asks.
  await page.keyboard.press('Escape')
  await page.getByTestId('goto:profile').click()
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect(page).toHaveURL('/account/profile')
  await page.getByTestId('goto:clinical-locations').click()
  await expect(rows.filter({ hasText: '123457AB' })).toHaveCount(1)

  await chest.getByTestId('action:remove').click()
  await expect(rows).toHaveCount(2)
  await expect(chest).toHaveCount(0)
})
