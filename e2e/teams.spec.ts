import { uidOf } from '../sandbox/uid'
import { expect, test, thread } from './fixtures'

const ward = thread('ward-7b')

test('a link leads to a team; one asks to join, another is invited', async ({ openAs }) => {
  const amelia = await openAs('amelia', ward)
  const mei = await openAs('mei', ward)
  const samir = await openAs('samir', ward)

  const field = amelia.locator('.at-bottom').getByRole('textbox')
  await field.fill(`${new URL(amelia.url()).origin}/teams/${uidOf('team:icu-outreach')}`)
  await field.press('Enter')
  const preview = mei.getByTestId('team-preview')
  const open = () => mei.getByTestId('thread').getByRole('link', { name: '/teams/' }).last().click()
  await open()
  await expect(preview).toContainText('ICU Outreach')
  await preview.getByTestId('action:join-team').click()
  await expect(preview).toHaveCount(0)
  await open()
  await expect(preview.getByTestId('action:cancel-join')).toBeVisible()

  await amelia.getByTestId('thread').getByRole('link', { name: '/teams/' }).last().click()
  await amelia.getByTestId('action:invite-users').click()
  const picker = amelia.getByTestId('user-picker')
  await picker.getByPlaceholder('Find by Name').fill('samir')
  await picker.getByTestId('action:user-item|Samir Haddad').click()
  await picker.getByTestId('action:submit').click()
  await expect(picker).toHaveCount(0)
  await expect(samir.getByTestId('item-team|ICU Outreach')).toBeVisible()
})
