import { expect, test } from './fixtures'

test('an identifiers form accepts only a real date and a phone number of the country, then saves both', async ({
  openAs,
}) => {
  const page = await openAs('amelia', '/d/identifiers')
  await page.getByTestId('action:samples').click()
  const form = page.getByTestId('identifiers-form')
  const row = (label: string) => form.getByTestId(`identifier|${label}`)
  const save = form.getByTestId('action:submit')

  await row('Patient name').getByLabel('First Name').fill('Harold')
  await row('Patient name').getByLabel('Last Name').fill('Carrow')

  // 1951 had no 29 February. The cursor moves on to the next field by itself.
  await row('Date of birth').getByLabel('day').click()
  await page.keyboard.type('29021951')
  await page.keyboard.press('Enter')
  await expect(row('Date of birth')).toContainText('Incomplete Date')
  await expect(row('Date of birth').getByLabel('day')).toBeFocused()
  await page.keyboard.type('28')

  const phone = row('Mobile')
  await phone.getByLabel('Phone number').fill('07911 123456')
  await expect(phone).toContainText('07911 123456 is not a valid AU mobile phone number.')
  await save.click()
  await expect(form).toContainText('Please fill required fields or fix errors.')

  await phone.getByRole('combobox').click()
  await page.keyboard.type('united k')
  await expect(phone.getByRole('option').first()).toHaveText(/\+44\s*United Kingdom/)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(phone.getByRole('combobox')).toHaveValue('United Kingdom')
  await expect(phone.getByRole('combobox')).toBeFocused()
  await expect(phone).not.toContainText('not a valid')

  await save.click()
  await expect(page.getByText('Fake Save!')).toBeVisible()
  const saved = await page.getByTestId('model').allInnerTexts()
  expect(saved.map((text) => JSON.parse(text).value)).toEqual([
    { first_name: 'Harold', last_name: 'Carrow' },
    'Feb 28 1951',
    undefined,
    { code: 'GB', number: '07911 123456' },
    undefined,
  ])
})
