import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, rootOf, test, thread } from './fixtures'

const [film, gas] = ['Chest film.jpg', 'Gas 0755.pdf']
const sample = (name: string) => readFileSync(`sandbox/files/samples/${name}`)

const newest = (page: Page) => page.getByTestId('thread').locator('.msg-item').last()

async function option(page: Page, name: string) {
  await page.getByTestId('action:toggle-options').click()
  await page.getByTestId(`action:${name}`).click()
}

/** Pastes a file as if it was copied in another program, wherever the focus is. */
const paste = (page: Page, name: string, type: string) =>
  page.evaluate(
    ({ bytes, name, type }) => {
      const clipboardData = new DataTransfer()
      clipboardData.items.add(new File([new Uint8Array(bytes)], name, { type }))
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      document.activeElement!.dispatchEvent(event)
    },
    { bytes: [...sample(name)], name, type },
  )

/** Replaces the microphone by a constant tone. */
const hum = (page: Page) =>
  page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () => {
      const context = new AudioContext()
      const tone = context.createOscillator()
      const room = context.createMediaStreamDestination()
      tone.connect(room)
      tone.start()
      return room.stream
    }
  })

test('a picture, a document and a voice note reach other users unchanged', async ({ openAs, sandbox }) => {
  const amelia = await openAs('amelia', thread('ward-7b'))
  const tom = await openAs('tom', thread('ward-7b'))
  const shared = () => sandbox.world.messages.get(uidOf('group:ward-7b'))!.at(-1)!.body.attachedMedia!
  const content = (index: number) => sandbox.world.media.get(`media/${shared()[index]!.file_uid}`)!.bytes

  // Waits for the drop zone, which loads after the messages.
  await expect(amelia.getByTestId('input:drop-zone')).toBeAttached()
  await paste(amelia, film, 'image/jpeg')
  const dialog = amelia.getByTestId('file-upload')
  await expect(dialog.getByTestId('input:note')).toBeFocused()
  await amelia.keyboard.type('New shadow on the left')
  await expect(dialog.getByTestId('input:note')).toHaveValue('New shadow on the left')
  await expect(dialog.getByRole('img', { name: film })).toBeVisible()
  const chooser = amelia.waitForEvent('filechooser')
  await dialog.getByTestId('action:add-file').click()
  await (await chooser).setFiles(`sandbox/files/samples/${gas}`)
  await expect(dialog).toContainText('2 of 8 maximum files added')
  await dialog.getByTestId('input:note').fill('pCO2 <b> 71, film after drain')
  await dialog.getByTestId('action:upload').click()
  await expect(dialog).toHaveCount(0)
  for (const page of [amelia, tom]) await expect(newest(page)).toContainText('pCO2 <b> 71, film after drain')
  expect([content(0), content(1)].map((bytes) => Buffer.from(bytes))).toEqual([sample(film), sample(gas)])

  await hum(amelia)
  await option(amelia, 'Record Audio')
  const recorder = amelia.getByTestId('record-audio')
  await recorder.getByTestId('action:record').click()
  await expect(recorder).toContainText('00:01')
  // Uploading first ends the recording.
  await recorder.getByTestId('action:upload').click()
  await expect(recorder).toHaveCount(0)
  await expect(newest(tom)).toContainText('Uploaded 1 file')
  expect(shared()[0]).toMatchObject({ name: 'audio_recording.wav', mime: 'audio/wav' })
  const seconds = await tom.evaluate(
    async (sound) => (await new AudioContext().decodeAudioData(new Uint8Array(sound).buffer)).duration,
    [...content(0)],
  )
  expect(seconds).toBeGreaterThan(0.9)
})

test('an upload is cancelled when the user leaves, and this is reported', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', thread('ward-7b'))
  const counts = () =>
    ['ward-7b', 'leila'].map((name) => sandbox.world.messages.get(uidOf(`group:${name}`))!.length)
  const before = counts()
  const upload = async () => {
    await option(page, 'Share Media')
    await page.getByTestId('input:drop-zone').setInputFiles(`sandbox/files/samples/${gas}`)
    await page.getByTestId('action:upload').click()
    await expect(page.getByLabel('Uploading')).toBeVisible()
  }
  let release = () => {}
  const held = new Promise<void>((resolve) => (release = resolve))
  await page.route('**/api/upload', async (route) => {
    await held
    await route.continue()
  })
  await upload()
  await (await rootOf(page)).evaluate((root, path) => void root.$router.push(path), thread('leila'))
  await answerPrompt(page, 'No')
  await expect(page.getByText('Upload cancelled')).toBeVisible()
  await expect(page.getByTestId('file-upload')).toHaveCount(0)
  const later = await page.context().newPage()
  await upload()
  await page.close()
  await later.goto('/patients')
  await expect(later.getByText('The files for Leila Rahimi did not arrive.')).toBeVisible()
  release()
  await later.goto(thread('leila'))
  await expect(newest(later)).toBeVisible()
  expect(counts()).toEqual(before)
})

test('a sent file never runs as a page of the app, and never receives the session', async ({
  openAs,
  sandbox,
}) => {
  const [amelia, tom] = await Promise.all(['amelia', 'tom'].map((name) => openAs(name, thread('ward-7b'))))
  const script = '<script>opener.stolen = localStorage.length</script>'
  const files = [
    [
      'Plan.svg',
      'image/svg+xml',
      `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40">${script}</svg>`,
    ],
    ['Letter.html', 'text/html', `<p>Dear colleague</p>${script}`],
  ].map(([name, mimeType, text]) => ({ name: name!, mimeType: mimeType!, buffer: Buffer.from(text!) }))
  await amelia!.getByTestId('input:drop-zone').setInputFiles(files)
  await amelia!.getByTestId('file-upload').getByTestId('action:upload').click()
  await expect(newest(tom!)).toContainText('Letter.html')

  await newest(tom!).getByRole('button', { name: 'Open Plan.svg' }).click()
  const drawing = tom!.getByRole('dialog').getByRole('img', { name: 'Plan.svg' })
  await expect(drawing).toHaveAttribute('src', /^data:image\/svg/)
  await tom!.keyboard.press('Escape')

  await newest(tom!).getByRole('button', { name: 'Open Letter.html' }).click()
  const download = tom!.getByRole('dialog').getByTestId('action:download')
  await expect(download).toHaveAttribute('href', /^blob:/)
  const type = await download.evaluate(
    async (link: HTMLAnchorElement) => (await (await fetch(link.href)).blob()).type,
  )
  expect(type).toBe('application/octet-stream')
  await tom!.keyboard.press('Escape')

  const told: string[] = []
  tom!.on('request', (asked) => asked.headers()['x-auth-token'] && told.push(asked.url()))
  const astray = [{ file_uid: 'x', bucket: '../../api/sso/login?a=', name: 'Scan.png', mime: 'image/png' }]
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [['send-chat-media', { group_uid: uidOf('group:ward-7b'), media: { files: astray } }]],
  })
  await expect(newest(tom!).getByRole('img', { name: 'The picture could not be loaded' })).toBeVisible()
  expect(told).toEqual([])
})
