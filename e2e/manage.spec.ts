import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, test, thread } from './fixtures'

const ward = uidOf('group:ward-7b')
const film = 'sandbox/files/samples/Chest film.jpg'

async function openFromOptions(page: Page, option: string) {
  await page.getByTestId('action:options-button').click()
  await page.getByTestId(`action:${option}`).click()
}

test('a group gets another name, picture and member, and loses one', async ({ openAs, sandbox }) => {
  const amelia = await openAs('amelia', thread('ward-7b'))
  const tom = await openAs('tom', thread('ward-7b'))
  await openFromOptions(amelia, 'Manage Chat')

  const name = amelia.getByTestId('manage-message').getByRole('textbox')
  await name.fill('Ward 7B & friends')
  await name.press('Enter')
  await expect(tom.getByTestId('back-header')).toContainText('Ward 7B & friends')
  sandbox.faults.rule({ name: 'chat-group-meta', times: 1, error: 'Names are taken care of' })
  await name.fill('Mine')
  await name.press('Enter')
  await expect(amelia.getByText('Names are taken care of')).toBeVisible()
  await expect(name).toHaveValue('Ward 7B & friends')

  await amelia.getByTestId('action:change-image').click()
  const chooser = amelia.waitForEvent('filechooser')
  await amelia.getByTestId('action:pick-image').click()
  await (await chooser).setFiles(film)
  await amelia.getByTestId('input:scale').press('End')
  await amelia.getByTestId('action:save').click()
  await expect(amelia.getByText('Members (6)')).toBeVisible()
  expect(sandbox.world.media.get(`group_image/${ward}`)?.mime).toBe('image/jpeg')
  expect(sandbox.world.groups.get(ward)?.label).toBe('Ward 7B & friends')

  await amelia.getByTestId('action:add-member').click()
  await answerPrompt(amelia, 'Yes')
  await amelia.getByTestId('user-picker').getByTestId('action:user-item|Hana Kovac').click()
  // A member who is removed during an outage is not added again.
  sandbox.faults.outage({ ms: 1500 })
  const removal = { group_uid: ward, rm_user_uid: personUid('priya') }
  await sandbox.faults.act({ as: personUid('tom'), requests: [['chat-group-remove-member', removal]] })
  await amelia.getByTestId('action:submit').click()
  await expect(tom.getByTestId('back-header')).toContainText('Hana')
  await expect(tom.getByTestId('back-header')).not.toContainText('Priya')
  await amelia.getByRole('button', { name: 'Remove Samir Haddad' }).click()
  await answerPrompt(amelia, 'Yes')
  await expect(amelia.getByText('Members (5)')).toBeVisible()
  await expect(tom.getByTestId('back-header')).not.toContainText('Samir')
})

test('a chat is locked and unlocked, and the other user keeps their unsent text', async ({ openAs }) => {
  const page = await openAs('amelia', thread('hana'))
  const hana = await openAs('hana', thread('hana'))
  await hana.locator('.at-bottom').getByRole('textbox').fill('Potassium 6.8')
  await openFromOptions(page, 'Manage Chat')
  const lock = page.getByRole('switch')
  await lock.click()
  await answerPrompt(page, 'No')
  await expect(lock).toBeChecked()
  await expect(hana.getByText('What you wrote was not sent: “Potassium 6.8”')).toBeVisible()
  await page.getByRole('button', { name: 'Chat', exact: true }).click()
  await expect(page.getByText('You have locked this chat')).toBeVisible()
  await openFromOptions(page, 'Manage Chat')
  await lock.click()
  await expect(lock).not.toBeChecked()
})

test('a shared file is found, pinned and saved by others', async ({ openAs }) => {
  const tom = await openAs('tom', `${thread('ward-7b')}/files`)
  const amelia = await openAs('amelia', thread('ward-7b'))
  await openFromOptions(amelia, 'Files Manager')
  await expect(amelia.getByTestId('file|Gas 0755.pdf')).toBeVisible()

  await tom.getByTestId('action:upload-open(desktop)').click()
  const chooser = tom.waitForEvent('filechooser')
  await tom.getByTestId('action:add-file').click()
  const buffer = await readFile(film)
  await (await chooser).setFiles({ name: 'Bed 2 film.jpg', mimeType: 'image/jpeg', buffer })
  await tom.getByTestId('action:upload').click()
  await expect(tom.getByTestId('file|Bed 2 film.jpg')).toBeVisible()

  await amelia.getByText('1 new upload').click()
  const file = amelia.getByTestId('file|Bed 2 film.jpg')
  await file.getByTestId('action:toggle-pin').click()
  await amelia.getByTestId('choose:true').click()
  await expect(amelia.getByTestId('file|Gas 0755.pdf')).toHaveCount(0)
  const download = amelia.waitForEvent('download')
  await file.getByTestId('action:download').click()
  expect((await download).suggestedFilename()).toBe('Bed 2 film.jpg')
  expect(await readFile(await (await download).path())).toEqual(buffer)
})
