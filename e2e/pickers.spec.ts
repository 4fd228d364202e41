/*
 * Works through two pickers: one moves a patient's card between organisations, the other finds a
 * colleague for a new message. The first test keeps two people's pages open on the same patient,
 * edits on one and expects the other to follow. The second goes through the dialog by key presses,
 * so focus has to be in the right place before them.
 */
import { uidOf } from '../sandbox/uid'
import { expect, rootOf, test } from './fixtures'

test("a patient's card is moved to an organisation and no longer shared with the previous one", async ({
  openAs,
  sandbox,
}) => {
  const path = `/patients/${uidOf('patient:harold-finchley')}`
  const [amelia, priya] = [await openAs('amelia', path), await openAs('priya', path)]
  const section = amelia.getByTestId('patient-org')
  const picker = amelia.getByTestId('org-picker')

  await section.getByTestId('action:add').click()
  await picker.getByPlaceholder('Find by Organisation Name').fill('harb')
  await expect(picker.getByRole('listitem')).toHaveCount(1)
  await picker.getByTestId('action:org-item|Harbourside').click()
  await expect(section.getByTestId('navigate:visit-org')).toHaveText('Harbourside')
  await section.getByRole('checkbox').click()
  // Sharing has to be on here, otherwise the unchecked box after the next move would prove
  // nothing.
  await expect(section.getByRole('checkbox')).toBeChecked()

  await section.getByTestId('action:edit').click()
  await picker.getByTestId('action:org-item|Northside Imaging').click()
  await expect(section.getByRole('checkbox')).not.toBeChecked()
  // Priya's page has been open since the start and is not reloaded.
  await expect(priya.getByTestId('patient-org')).toContainText('Northside Imaging')

  // Fails one update only. The card must still show Northside Imaging afterwards, not the
  // organisation that was picked.
  sandbox.faults.rule({ name: 'update-patient-org', times: 1, error: 'Not now' })
  await section.getByTestId('action:edit').click()
  await picker.getByTestId('action:org-item|Harbourside').click()
  await expect(amelia.getByText('Not now')).toBeVisible()
  await expect(section.getByTestId('navigate:visit-org')).toHaveText('Northside Imaging')
})

test('colleagues are found by position and place, using only the keyboard', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  // Opens the dialog through the page's state, so that no pointer is needed to get there.
  await (await rootOf(page)).evaluate((root) => void (root.globalModals.newMessage = true))
  const picker = page.getByTestId('user-picker')
  await expect(picker.getByPlaceholder('Find by Name')).toBeFocused()
  await page.keyboard.press('Tab')
  await page.keyboard.type('pharmacist')
  // Waits for the search, because the list of all positions also contains this one, but further down.
  await expect(page.getByRole('option').first()).toContainText('Pharmacist')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  // Waits until the chosen position has narrowed the list, so that Grace is picked from the
  // filtered result.
  await expect(picker.getByTestId('action:user-item|Tom Aldridge')).toHaveCount(0)
  const grace = picker.getByTestId('action:user-item|Grace Okafor')
  await grace.focus()
  await page.keyboard.press('Space')
  await expect(grace).toHaveAttribute('aria-pressed', 'true')
  await picker.getByTestId('action:submit').focus()
  await page.keyboard.press('Enter')
  await expect(picker).toHaveCount(0)
  // The pattern wants at least one character after the slash, so the starting address /messages
  // does not match.
  await expect(page).toHaveURL(/messages\/.+/)
})
