import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, test } from './fixtures'

const ward = uidOf('group:ward-7b')
const film = 'action:preview-file|Chest film.jpg'

test('files are viewed, enlarged, saved and removed', async ({ openAs }) => {
  const samir = await openAs('samir', `/messages/${ward}`)
  const tom = await openAs('tom', `/messages/${ward}`)
  const preview = samir.getByTestId('media-preview')
  const picture = preview.getByTestId('img')

  await samir.getByTestId(film).click()
  await expect(preview).toContainText('Uploaded Chest film.jpg')
  await picture.click()
  await expect(preview.getByTestId('action:zoom-out')).toBeVisible()
  await samir.keyboard.press('Escape')
  await expect(preview.getByTestId('action:zoom-out')).toHaveCount(0)
  const download = samir.waitForEvent('download')
  await preview.getByTestId('action:download').click()
  expect((await download).suggestedFilename()).toBe('Chest film.jpg')

  await preview.getByTestId('action:delete').click()
  await expect(samir.getByRole('alertdialog')).toContainText('Chest film.jpg')
  await answerPrompt(samir, 'Yes')
  await expect(preview).toContainText('Uploaded Gas 0755.pdf')
  await expect(preview.locator('#pdf-reader')).toBeVisible()
  await expect(tom.getByTestId(film)).toHaveCount(0)
  await samir.keyboard.press('Escape')
  await expect(preview).toHaveCount(0)
  const left = samir.getByTestId('thread-line-medias').filter({ hasText: 'Gas 0755.pdf' })
  await expect(left).toContainText('Uploaded 1 file')
})

test('the viewer page shows a PDF while its reader is signed in', async ({ openAs }) => {
  const file = `${ward}/${uidOf('file:Gas 0755.pdf')}`
  const address = `/pdf/viewer.html?raw=${file}:::http://localhost:6021#pagemode=none`
  const page = await openAs('tom', address)
  await expect(page.getByText('Arterial blood gas')).toBeVisible()
  const other = await page.context().newPage()
  await other.goto('/logout')
  await answerPrompt(other, 'Log out')
  await expect(page.getByText('Sign in to Zozi in this browser')).toBeVisible()
})
