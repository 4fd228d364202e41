import { uidOf } from '../sandbox/uid'
import { expect, test } from './fixtures'

test('a link opens an organisation: the user accepts an invitation, sets a position, and leaves', async ({
  openAs,
}) => {
  const handover = `/messages/${uidOf('group:night-handover')}`
  const amelia = await openAs('amelia', handover)
  const hana = await openAs('hana', handover)
  const field = amelia.locator('.at-bottom').getByRole('textbox')
  await field.fill(`${new URL(amelia.url()).origin}/orgs/${uidOf('org:northside-imaging')}`)
  await field.press('Enter')

  const preview = hana.getByTestId('org-preview')
  const open = () => hana.getByTestId('thread').getByRole('link', { name: '/orgs/' }).last().click()
  await open()
  await preview.getByTestId('action:accept-invite').click()
  await expect(preview).toHaveCount(0)

  await open()
  await preview.getByTestId('action:toggle-show').click()
  await preview.getByText('Set your position').click()
  await hana.getByLabel('Organisation Position').fill('Sonographer')
  await hana.keyboard.press('Enter')
  await expect(preview.getByTestId('action:edit-position')).toContainText('Sonographer')

  const inMenu = hana.getByTestId('item-org|Northside Imaging')
  await expect(inMenu).toBeVisible()
  await preview.getByTestId('action:leave-org').click()
  await hana.getByRole('button', { name: 'Yes' }).click()
  await expect(inMenu).toHaveCount(0)
})

test('a new user registers with the link of an organisation, joins, and sees no private posts after leaving', async ({
  openAs,
  page,
  sandbox,
}) => {
  const harbourside = `/orgs/${uidOf('org:harbourside')}`
  const amelia = await openAs('amelia', `${harbourside}/people`)
  const mail = await amelia.getByTestId('action:email-link').first().getAttribute('href')
  await page.goto(decodeURIComponent(mail!).match(/http\S+$/)![0])

  await page.getByText('I am a Health Professional').click()
  await page.getByLabel('First Name').fill('Nora')
  await page.getByLabel('Last Name').fill('Lind')
  await page.getByLabel('Work Email').fill('nora@elsewhere.example')
  await page.getByLabel('Password').first().fill('long enough')
  await page.getByText('I agree').click()
  await page.getByTestId('action:submit').click()
  const wizard = page.getByTestId('account-wizard')
  await expect(wizard).toContainText('nora@elsewhere.example')
  const confirmation = await page.context().newPage()
  await confirmation.goto(`/confirm-email/${[...sandbox.world.mailedCodes.keys()].at(-1)}`)
  await expect(confirmation.getByText('Your email address is confirmed.')).toBeVisible()
  await confirmation.close()
  await wizard.getByRole('button', { name: 'Administrative Staff' }).click()
  await page.getByTestId('action:submit').click()
  await expect(wizard).toContainText('Join your organisation')
  await expect(wizard.getByRole('button', { name: /^Northside/ })).toHaveCount(0)
  await page.getByTestId('action:join').click()
  await expect(wizard).toHaveCount(0)
  await expect(page).toHaveURL(`${harbourside}/feed`)

  const posts = page.getByRole('article')
  const secret = page.getByRole('article', { name: 'Night staffing over the long weekend' })
  await expect(posts).toHaveCount(2)
  await amelia
    .getByRole('listitem')
    .filter({ hasText: 'Nora Lind' })
    .getByTestId('action:accept-request')
    .click()
  await expect(secret).toBeVisible()
  await page.getByTestId('action:toggle-show').click()
  await page.getByTestId('action:leave-org').click()
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect(page).toHaveURL('/messages')
  await page.goBack()
  await expect(posts).toHaveCount(2)
  await expect(secret).toHaveCount(0)
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 } })

  test('an invitation is accepted in the list, and the tabs open the sections of the organisation', async ({
    openAs,
  }) => {
    const page = await openAs('hana', '/orgs')
    const row = page.getByTestId('org-list-item|Northside Imaging')
    await row.getByTestId('action:accept-invite').click()
    await expect(row.getByTestId('action:accept-invite')).toHaveCount(0)
    await row.getByRole('link').click()
    await expect(page).toHaveURL(`/orgs/${uidOf('org:northside-imaging')}/feed`)
    await expect(page.getByRole('article', { name: 'MR 2 is up again' })).toBeVisible()
    await page.getByRole('button', { name: 'People' }).click()
    await expect(page.getByTestId('org-people')).toContainText('Hana Kovac')
  })
})
