import type { Page } from '@playwright/test'
import { expect, test, thread } from './fixtures'

const talk = thread('tom')
const card = (page: Page) => page.getByTestId('thread-line-call').last()
const tile = (page: Page, name: string) => page.getByTestId(`action:focus-tile|${name}`)

/** Shows another picture than a moment ago. */
const moves = (page: Page, name: string) =>
  tile(page, name)
    .locator('video')
    .evaluate(async (video: HTMLVideoElement) => {
      const look = () => {
        const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 36 })
        canvas.getContext('2d')!.drawImage(video, 0, 0, 64, 36)
        return canvas.toDataURL()
      }
      const before = look()
      await new Promise((resolve) => setTimeout(resolve, 500))
      return look() !== before
    })

test('two people call each other, and who is left alone is led out', async ({ openAs }) => {
  const amelia = await openAs('amelia', talk)
  const tom = await openAs('tom', '/messages')
  await expect(tom.getByText('Ward 7B Respiratory')).toBeVisible()
  await amelia.getByTestId('action:call').click()
  await tom.getByLabel('Answer call').click()

  for (const [page, other] of [
    [amelia, 'Tom Aldridge'],
    [tom, 'Amelia Forde'],
  ] as const) {
    await page.getByTestId('call-mini-view').hover()
    await page.getByTestId('action:call-size').click()
    await expect.poll(() => moves(page, other)).toBe(true)
    // The bubble glows with the voice.
    const glow = () => tile(page, other).locator('.call-bubble').getAttribute('style')
    await expect.poll(glow).not.toContain(' 0px')
  }

  await amelia.getByTestId('action:call-settings').click()
  await expect(amelia.getByTestId('call-settings')).toBeVisible()
  await amelia.keyboard.press('Escape')
  await expect(amelia.getByTestId('call-settings')).toHaveCount(0)
  await expect(amelia.getByTestId('call-full-view')).toBeVisible()
  await amelia.keyboard.press('Escape')
  await expect(amelia.getByTestId('call-mini-view')).toBeVisible()
  await amelia.keyboard.press('Enter')
  await expect(amelia.getByTestId('call-full-view')).toBeVisible()

  await tom.getByTestId('action:microphone').click()
  await expect(tile(amelia, 'Tom Aldridge').getByLabel('Muted')).toBeVisible()
  await tom.getByTestId('action:leave-call').click()
  await expect(tom.getByTestId('call-full-view')).toHaveCount(0)
  await expect(tile(amelia, 'Tom Aldridge')).toHaveCount(0)

  await expect(amelia.getByTestId('call-full-view')).toHaveCount(0, { timeout: 30_000 })
  await expect(card(amelia)).toContainText('Call Ended')
})

test('a call moves to another tab', async ({ openAs }) => {
  const first = await openAs('amelia', talk)
  await first.getByTestId('action:call').click()
  await expect(card(first).getByTestId('action:show')).toBeVisible()
  await expect(first.getByTestId('call-mini-view')).toContainText('1 participant')

  const second = await first.context().newPage()
  await second.goto(talk)
  await card(second).getByTestId('action:rejoin').click()
  await expect(second.getByTestId('call-mini-view')).toContainText('1 participant')
  await expect(first.getByTestId('call-mini-view')).toHaveCount(0)
})
