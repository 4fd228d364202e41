import { personUid } from '../sandbox/account/people'
import { expect, rootOf, test, thread } from './fixtures'

const ward = thread('ward-7b')

test('a picture leads to a person, a message to them, and a patient into the conversation', async ({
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

test('whoever writes on while a conversation is still being opened loses no word', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', `/profile/${personUid('hana')}`)
  sandbox.faults.rule({ name: 'create-chat', delay: 1000, times: 1 })
  await page.getByTestId('action:message').click()
  await page.keyboard.type('Do not give him potassium today', { delay: 60 })
  const message = page.locator('.at-bottom').getByRole('textbox')
  await expect(message).toHaveText('Do not give him potassium today')

  // Nor when something comes over it, and goes again by itself.
  await message.fill('')
  await (
    await rootOf(page)
  ).evaluate((root) => {
    setTimeout(() => root.$prompt.yesNo('Take over?', 'Somebody asks'), 500)
    setTimeout(() => root.$prompt.dismiss(), 1500)
  })
  await page.keyboard.type('Do not give him potassium today', { delay: 100 })
  await expect(message).toHaveText('Do not give him potassium today')
})

test('what is typed while a dialog is still loading is no part of the message', async ({ openAs }) => {
  const page = await openAs('amelia', ward)
  const message = page.locator('.at-bottom').getByRole('textbox')
  await message.pressSequentially('Do not give ')
  await page.getByTestId('action:toggle-options').click()
  await page.route('**/PatientsPicker*.js', (route) => setTimeout(() => route.continue(), 1000))
  await page.getByTestId('action:Share Patients').click()
  await page.keyboard.type('finch', { delay: 60 })
  await expect(page.getByPlaceholder('Filter Patients')).toHaveValue('finch')
  await page.keyboard.press('Escape')
  await expect(message).toBeFocused()
  await page.keyboard.type('potassium')
  await expect(message).toHaveText('Do not give potassium')
})
