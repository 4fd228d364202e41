import { personUid } from '../sandbox/account/people'
import { expect, test } from './fixtures'

const profile = (name: string) => `/profile/${personUid(name)}`

test('a contact is found, messaged and removed', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/contacts')
  const list = page.getByTestId('contacts-list')
  const rows = list.locator('[data-qe-new^="contact-item|"]')
  await expect(rows.first()).toContainText('Tom Aldridge')
  await expect(list.locator('[data-qe-new^="contact-suggestion|"]')).toHaveCount(6)

  await list.getByPlaceholder('Filter My Contacts').fill('had sam')
  await expect(rows).toHaveCount(1)
  await rows.getByTestId('action:new-mwssage').click()
  await expect(page.locator('.back-header__title')).toContainText('Samir Haddad')

  await page.goBack()
  await page.goto('/contacts')
  await list.getByPlaceholder('Filter My Contacts').fill('nobody')
  await expect(list).toContainText('No Contacts Found for nobody')
  await list.getByPlaceholder('Filter My Contacts').fill('')

  const hana = rows.filter({ hasText: 'Hana Kovac' })
  sandbox.faults.rule({ name: 'remove-contact', times: 1, error: 'Not today' })
  for (const isRefused of [true, false]) {
    await hana.hover()
    await hana.getByTestId('action:toggle').click()
    await hana.getByTestId('action:remove-connection').click()
    if (isRefused) await expect(page.getByText('Not today')).toBeVisible()
    await expect(hana).toHaveCount(isRefused ? 1 : 0)
  }
})

test('a press on a second contact opens the chat with that one, although the first was still loading', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', '/contacts')
  const message = (name: string) =>
    page.getByTestId(`contact-item|${name}`).getByTestId('action:new-mwssage').click()
  sandbox.faults.rule({ name: 'create-chat', delay: 5000 })
  await message('Samir Haddad')
  await message('Hana Kovac')
  await expect(page.locator('.back-header__title')).toContainText('Hana Kovac')
})

test('a user without contacts is sent to their profile, but only after the contacts have loaded', async ({
  openAs,
  sandbox,
}) => {
  sandbox.faults.rule({ name: 'my-contacts-array', delay: 4000 })
  const amelia = await openAs('amelia', '/contacts')
  await expect(amelia.getByTestId('contact-item|Tom Aldridge')).toBeVisible()
  await expect(amelia).toHaveURL('/contacts')

  sandbox.world.contacts.set(personUid('tom'), new Set())
  sandbox.world.contactGroups.set(personUid('tom'), [])
  await expect(await openAs('tom', '/contacts')).toHaveURL('/account/profile')
})

test('a profile never shows data of another person', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', profile('samir'))
  const screen = page.getByTestId('profile-screen')
  await expect(screen).toContainText('Ring before you cancel a CT')
  await expect(screen.getByTestId('contacts')).toContainText('in common')

  sandbox.faults.rule({ name: 'contact-profile', error: 'Busy' })
  await page.getByTestId('contact-item|Leila Rahimi').click()
  await expect(screen.getByRole('heading', { name: 'Leila Rahimi' }).first()).toBeVisible()
  await expect(screen).not.toContainText('Ring before you cancel a CT')
  await expect(screen).toContainText('could not be loaded')
  // The page also retries by itself, and then the button disappears.
  await screen.getByRole('button', { name: 'Try again' }).click()
  sandbox.faults.clear()
  await expect(screen.getByTestId('contacts')).toBeVisible()

  await screen.getByTestId('action:toggle-show-more').click()
  await screen.getByTestId('action:remove-connection').click()
  await expect(page.getByTestId('contact-item|Leila Rahimi')).toHaveCount(0)
  await screen.getByTestId('action:message').click()
  await expect(page.locator('.back-header__title')).toContainText('Leila Rahimi')

  await page.goto(profile('amelia'))
  await expect(page).toHaveURL('/account/profile')
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })
  test('the user opens a contact, goes back, and opens the sections of their own profile', async ({
    openAs,
  }) => {
    const page = await openAs('amelia', '/contacts')
    await page.getByTestId('contact-item|Samir Haddad').tap()
    await expect(page).toHaveURL(profile('samir'))
    await page.getByTestId('profile-screen').getByTestId('action:back').tap()
    await expect(page).toHaveURL('/contacts')

    await page.goto('/account/profile')
    for (const name of ['Edit Profile', 'Clinical Locations', 'Change Email Address', 'Change Password']) {
      await page.getByRole('link', { name }).tap()
      await expect(page.getByRole('heading', { name, level: 1 })).toBeVisible()
      await page.getByRole('button', { name: 'Back' }).last().tap()
    }
    await expect(page).toHaveURL('/account/profile')
  })
})
