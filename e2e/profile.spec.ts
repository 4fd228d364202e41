import { expect, test, thread } from './fixtures'

const ward = thread('ward-7b')

test('a picture opens a person’s profile, from which a message and a patient are sent to them', async ({
  openAs,
}) => {
  const amelia = await openAs('amelia', ward)
  await amelia.getByTestId('thread').getByTestId('action:preview-user(avatar)|Samir Haddad').last().click()
  const profile = amelia.getByTestId('profile-preview')
  await expect(profile).toContainText('Samir Haddad')
  await profile.getByTestId('action:message').click()
  await expect(profile).toHaveCount(0)
  await expect(amelia.locator('.back-header__title')).toContainText('Samir Haddad')
  const samir = await openAs('samir', new URL(amelia.url()).pathname)

  await amelia.getByTestId('action:toggle-options').click()
  await amelia.getByTestId('action:Share Patients').click()
  const picker = amelia.getByTestId('patients-picker')
  await picker.getByPlaceholder('Filter Patients').fill('finch')
  await expect(picker.locator('li')).toHaveCount(1)
  await picker.getByTestId('action:patient-item|Harold Finchley').click()
  await picker.getByTestId('action:subbmit').click()

  const card = samir.getByTestId('thread-line-patient').getByRole('button', { name: 'Patient Card' })
  await expect(card).toContainText('Harold Finchley')
  await card.click()
  await expect(samir).toHaveURL(/\/patients\/[\w-]{36}$/)
})
