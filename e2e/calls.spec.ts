import type { Page } from '@playwright/test'
import { moves, tile } from './call-window'
import { expect, rootOf, test, thread } from './fixtures'

const talk = thread('tom')
const card = (page: Page) => page.getByTestId('thread-line-call').last()

test('two people call each other, and the call ends for the last one who is left', async ({ openAs }) => {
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
    // The bubble glows while the person speaks.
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

  await expect(amelia.getByTestId('call-full-view')).toHaveCount(0)
  await expect(card(amelia)).toContainText('Call Ended')
})

test('both users can call again after the video service has refused a call', async ({ openAs, sandbox }) => {
  const amelia = await openAs('amelia', talk)
  const tom = await openAs('tom', talk)
  sandbox.faults.rule({ name: 'rtc-daily-room-token', times: 1, error: 'No room is free' })
  await amelia.getByTestId('action:call').click()
  await expect(amelia.getByText('No room is free')).toBeVisible()
  await expect(card(amelia)).toContainText('Call Ended')

  await tom.getByTestId('action:call').click()
  await amelia.getByLabel('Answer call').click()
  await expect(tom.getByTestId('call-mini-view')).toContainText('2 participants')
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

test('a call rings in one tab, and ignoring it applies to all tabs', async ({ openAs }) => {
  const first = await openAs('tom', '/messages')
  const second = await first.context().newPage()
  await second.goto('/messages')
  // Browsers play no sound in a page before its first key or press.
  for (const page of [first, second]) await page.keyboard.press('Tab')
  const amelia = await openAs('amelia', talk)
  await amelia.getByTestId('action:call').click()

  const ignore = (page: Page) => page.getByLabel('Ignore call')
  await expect(ignore(first)).toBeVisible()
  await expect(ignore(second)).toBeVisible()
  const ringing = () =>
    first.evaluate(async () => {
      const { held = [], pending = [] } = await navigator.locks.query()
      return [held, pending].map((locks) => locks.filter(({ name }) => name?.startsWith('ringing')).length)
    })
  await expect.poll(ringing).toEqual([1, 1])
  // An open question keeps the focus inside, but the keyboard still reaches the buttons of the call.
  const root = await rootOf(second)
  await root.evaluate(({ $prompt }) => void $prompt.ok('Please try again.'))
  await expect(second.getByRole('button', { name: 'OK' })).toBeFocused()
  await second.keyboard.press('Tab')
  await second.keyboard.press('Enter')
  await expect(ignore(first)).toHaveCount(0)
  await expect.poll(ringing).toEqual([0, 0])
})

test('a running call goes on while the server is down', async ({ openAs, sandbox }) => {
  const amelia = await openAs('amelia', talk)
  const tom = await openAs('tom', talk)
  await amelia.getByTestId('action:call').click()
  await tom.getByLabel('Answer call').click()
  await tom.getByTestId('call-mini-view').hover()
  await tom.getByTestId('action:call-size').click()
  await expect.poll(() => moves(tom, 'Amelia Forde')).toBe(true)
  const picture = tile(tom, 'Amelia Forde').locator('video')
  await picture.evaluate((video) => (video.dataset.since = 'before'))

  sandbox.faults.outage({ ms: 4000 })
  expect(await moves(tom, 'Amelia Forde')).toBe(true)
  await tom.getByTestId('action:microphone').click()
  // Amelia sees it once the connection to the room is back.
  await amelia.getByTestId('call-mini-view').hover()
  await amelia.getByTestId('action:call-size').click()
  await expect(tile(amelia, 'Tom Aldridge').getByLabel('Muted')).toBeVisible()
  await expect(picture).toHaveAttribute('data-since', 'before')
  await amelia.getByTestId('action:camera').click()
  await expect(picture).toHaveCount(0)
  await amelia.getByTestId('action:camera').click()
  await expect.poll(() => moves(tom, 'Amelia Forde')).toBe(true)
})

test('a user who was muted while waiting alone is unmuted when a colleague joins', async ({ openAs }) => {
  const amelia = await openAs('amelia')
  await amelia.clock.install()
  await amelia.goto(talk)
  await amelia.getByTestId('action:call').click()
  await expect(amelia.getByTestId('call-mini-view')).toContainText('1 participant')
  await amelia.clock.runFor(31_000)
  await expect(amelia.getByTestId('action:microphone')).toHaveAccessibleName('Unmute')

  const tom = await openAs('tom', talk)
  await card(tom).getByTestId('action:join').click()
  await expect(amelia.getByTestId('call-mini-view')).toContainText('2 participants')
  await expect(amelia.getByTestId('action:microphone')).toHaveAccessibleName('Mute')
})

test('a call that is answered on two devices continues on one, also when a third signs out', async ({
  openAs,
  sandbox,
}) => {
  const amelia = await openAs('amelia', talk)
  const devices = [await openAs('tom', '/messages'), await openAs('tom', '/messages')]
  const ward = await openAs('tom', '/messages')
  await expect(ward.getByText('Ward 7B Respiratory')).toBeVisible()
  await amelia.getByTestId('action:call').click()
  for (const device of devices) await expect(device.getByLabel('Answer call')).toBeVisible()
  sandbox.faults.rule({ name: 'rtc-join-call', times: 2, delay: 500 })
  await Promise.all(devices.map((device) => device.getByLabel('Answer call').click()))
  const held = async () =>
    Promise.all(
      devices.map((device) => device.getByTestId('call-mini-view').getByText('2 participants').count()),
    )
  await expect.poll(async () => (await held()).sort()).toEqual([0, 1])

  await (await rootOf(ward)).evaluate((root) => root.userLogout())
  await expect(amelia.getByTestId('call-mini-view')).toContainText('2 participants')
  await expect.poll(async () => (await held()).sort()).toEqual([0, 1])
})

test('a user who reloads the page while offline leaves the call and can join again', async ({
  openAs,
  sandbox,
}) => {
  const amelia = await openAs('amelia', talk)
  const tom = await openAs('tom', talk)
  await amelia.getByTestId('action:call').click()
  await tom.getByLabel('Answer call').click()
  await expect(tom.getByTestId('call-mini-view')).toContainText('2 participants')
  sandbox.faults.outage({ ms: 3000 })
  await tom.waitForTimeout(500)
  await tom.reload()
  await expect(card(tom).getByTestId('action:join')).toBeVisible()
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true })

  test('a call that opens late does not interrupt a user who is writing', async ({ openAs, sandbox }) => {
    const amelia = await openAs('amelia', talk)
    sandbox.faults.rule({ name: 'rtc-start-call', times: 1, delay: 3000 })
    await amelia.getByTestId('action:call').tap()
    const composer = amelia.locator('.at-bottom').getByRole('textbox')
    await composer.tap()
    await amelia.keyboard.type('Stop heparin', { delay: 300 })
    await amelia.keyboard.press('Enter')
    await expect(amelia.getByTestId('thread')).toContainText('Stop heparin')
    await expect(amelia.getByTestId('call-mini-view')).toBeVisible()
  })
})
