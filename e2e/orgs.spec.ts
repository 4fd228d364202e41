import { uidOf } from '../sandbox/uid'
import { expect, test } from './fixtures'

test('a link leads to an organisation: an invitation is accepted, a position set, and the place left', async ({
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
