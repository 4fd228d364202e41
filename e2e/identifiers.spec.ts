import { expect, test } from './fixtures'

test('the editor of identifiers shows errors, saves changes, and asks the user for identifiers', async ({
  openAs,
}) => {
  const page = await openAs('amelia', '/d/identifiers')
  await page.getByLabel('move').check()
  await page.getByLabel('ask', { exact: true }).check()
  const manager = page.getByTestId('identifiers-manager')
  const row = (label: string) => manager.getByTestId(`identifier|${label}`)
  const labels = () =>
    manager.getByTestId('input:label').evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value))
  const done = manager.getByTestId('action:done')

  await manager.getByTestId('action:add').click()
  await page.keyboard.type('Card')
  await row('Card').getByTestId('select:type').selectOption('Advanced')
  await row('Card').getByTestId('select:advanced-type').selectOption('Medicare Card (AU)')
  await row('Medicare Card').getByTestId('input:text').fill('29514')
  await manager.getByTestId('action:add').click()
  await page.keyboard.type('medicare card ')
  await expect(manager.getByRole('status')).toHaveText('Requires 10 digitsLabels must be unique')
  await done.click()
  await expect(page.getByText('Please fix errors')).toBeVisible()

  await row('Medicare Card').getByTestId('input:text').fill('2951412345')
  await page.keyboard.press('Tab')
  await row('medicare card ').getByTestId('input:label').fill('Ward')
  await expect(manager.getByRole('status')).toBeEmpty()

  // Moves a row by mouse, then by keyboard.
  const places = [row('Ward'), row('Medicare Card')].map((one) =>
    one.getByTestId('action:move').boundingBox(),
  )
  const [from, to] = await Promise.all(places)
  await page.mouse.move(from!.x + 5, from!.y + 5)
  await page.mouse.down()
  await page.mouse.move(to!.x + 5, to!.y + 5, { steps: 4 })
  await page.mouse.up()
  await expect.poll(labels).toEqual(['Ward', 'Medicare Card'])
  await row('Ward').getByTestId('action:move').press('ArrowDown')
  await expect.poll(labels).toEqual(['Medicare Card', 'Ward'])

  // Changes are saved before the request is sent.
  await row('Ward').getByTestId('action:select').check()
  await manager.getByTestId('action:ask').click()
  await expect(page.getByText('Fake Save!')).toBeVisible()
  await expect(manager.getByText('1 identifier shown to user.')).toBeVisible()
  await expect(row('Ward').getByTestId('input:text')).toBeDisabled()

  // Delete needs two presses on the same row.
  await manager.getByTestId('action:hide').click()
  await row('Ward').getByTestId('action:delete').click()
  await row('Medicare Card').getByTestId('action:delete').click()
  await expect.poll(labels).toEqual(['Medicare Card', 'Ward'])
  await row('Medicare Card').getByTestId('action:delete').click()
  await expect.poll(labels).toEqual(['Ward'])
})
