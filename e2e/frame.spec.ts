import AxeBuilder from '@axe-core/playwright'
import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { expect, rootOf, test } from './fixtures'
import { addressOf, screens, unfinished } from './screens'

const phone = { width: 390, height: 844 }

const menu = (page: Page) => page.getByRole('navigation', { name: 'Main menu' })
const isDark = (page: Page) => page.evaluate(() => document.documentElement.classList.contains('dark-mode'))

test('the dark scheme is chosen in the settings and kept', async ({ openAs }) => {
  const page = await openAs('amelia', '/account/settings')
  await page.getByTestId('choose:always').click()
  await expect.poll(() => isDark(page)).toBe(true)
  await page.reload()
  await expect.poll(() => isDark(page)).toBe(true)
})

test('the menu keeps the width that it is dragged to, and whether it is collapsed', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  const widthOf = async () => (await menu(page).boundingBox())!.width
  const edge = page.getByTestId('drag:menu-handle')
  await edge.hover()
  await page.mouse.down()
  await page.mouse.move(320, 400)
  await page.mouse.move(900, 400)
  await page.mouse.up()
  await expect.poll(widthOf).toBe(320)
  await edge.press('ArrowLeft')
  await expect.poll(widthOf).toBe(310)

  await page.getByTestId('action:toggle-expand').click()
  await expect.poll(widthOf).toBeLessThan(50)
  await page.reload()
  await expect.poll(widthOf).toBeLessThan(50)
  // The icon of the open section expands the menu. The icon of another section opens it.
  await page.getByTestId('goto:patients').locator('i').click()
  await expect(page).toHaveURL(/\/patients$/)
  await expect.poll(widthOf).toBeLessThan(50)
  await page.getByTestId('goto:patients').locator('i').click()
  await expect.poll(widthOf).toBe(310)
})

test('a phone shows either the list or its content, and goes back to the list', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  await page.setViewportSize(phone)
  const tabs = page.getByRole('navigation', { name: 'Sections' })
  const list = page.locator('.layout__list-panel')
  await expect(tabs.getByRole('button')).toHaveCount(5)
  await expect(list).toBeInViewport()

  await tabs.getByTestId('goto:cases').click()
  await expect(page.getByTestId('cases-list').getByRole('heading', { name: 'Cases' })).toBeVisible()
  await page.getByTestId('action:tab:INCOMING').click()
  await tabs.getByTestId('goto:messages').click()

  await list.getByRole('link', { name: 'Ward 7B Respiratory' }).press('Enter')
  await expect(list).not.toBeInViewport()
  await expect(tabs).not.toBeInViewport()
  await page.goBack()
  await expect(list).toBeInViewport()
  await expect(tabs).toBeInViewport()
  // The focus moves to the list, too.
  await expect(list.getByRole('heading', { name: 'Messages' })).toBeFocused()

  await page.getByTestId('action:more-menu').click()
  await page.getByTestId('action:logout').click()
  await page.getByTestId('action:yes').click()
  await expect(page.getByRole('textbox', { name: 'Email Address' })).toBeVisible()
  // The next user does not start with this user's tab.
  const stored = () => Object.entries(localStorage).find(([key]) => key.endsWith('cl:activeSlug'))?.[1]
  await expect.poll(() => page.evaluate(stored)).toContain('SENT')
})

test('unread messages are marked in the menu at once', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/messages')
  const row = menu(page).getByTestId('item-msg-group|Ward 7B Respiratory')
  await expect(row).toBeVisible()
  await expect(row.getByLabel('Unread')).toHaveCount(0)
  const root = await rootOf(page)
  const { user_uid, unreads } = await root.evaluate(({ userObj, unreads }) => ({
    user_uid: userObj.user_uid!,
    unreads,
  }))
  const all = [...unreads.groups.all, uidOf('group:ward-7b')]
  sandbox.world.push([user_uid], 'update-unreads', { groups: { ...unreads.groups, all } })
  await expect(row.getByLabel('Unread')).toBeVisible()
  await expect(menu(page).getByRole('link', { name: `${all.length} Messages` })).toBeVisible()
})

/** Expects that axe finds no problem on a page whose animations have ended. */
async function expectNoBarrier(page: Page, what: string) {
  await (await rootOf(page)).evaluate((root) => root.$router.isReady())
  const find = async () => {
    await expect(page.getByRole('status', { name: 'Loading' })).toHaveCount(0)
    await page.waitForFunction(() =>
      document.getAnimations().every(({ effect }) => effect!.getComputedTiming().endTime === Infinity),
    )
    const { violations } = await new AxeBuilder({ page }).analyze()
    const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical')
    return serious.map(({ id, nodes }) => ({ id, nodes: nodes.map(({ html }) => html) }))
  }
  let found = await find()
  // Checks again, because something may have started to fade in.
  if (found.length) found = await find()
  expect.soft(found, what).toEqual([])
}

/** Sets the colour scheme in the settings, because browsers do not follow the system's. */
const choose = async (page: Page, scheme: 'always' | 'never') =>
  (await rootOf(page)).evaluate((root, chosen) => void (root.darkModePreference = chosen), scheme)

const sizes = [
  { size: 'desktop', viewport: { width: 1440, height: 900 }, dark: 'never' },
  { size: 'phone', viewport: phone, dark: 'always' },
] as const

for (const { size, viewport, dark } of sizes)
  test.describe(`no serious accessibility problem (${size})`, () => {
    test.use({ viewport, contextOptions: { reducedMotion: 'reduce' } })

    test('in the account menu', async ({ openAs }) => {
      const page = await openAs('amelia', '/messages')
      await choose(page, dark)
      await page.getByTestId(size === 'phone' ? 'action:more-menu' : 'action:toggle-menu(text)').click()
      await expect(page.getByTestId('status-setting')).toBeVisible()
      await expectNoBarrier(page, 'account menu')
    })

    for (const [area, list] of Object.entries(screens))
      test(`on the screens of ${area}`, async ({ openAs, page, sandbox }) => {
        // Slow, because axe reads every element of every screen.
        test.slow()
        let current: string | undefined
        for (const [who, path] of list) {
          const address = addressOf(sandbox.world, path)
          if (who && who !== current) page = await openAs(who, address)
          else if (!who || address.startsWith('http')) await page.goto(address)
          else
            await (
              await rootOf(page)
            ).evaluate(async (root, to) => void (await root.$router.push(to)), address)
          current = who
          if (area === unfinished) await expect(page.getByTestId('account-wizard')).toBeVisible()
          await choose(page, dark)
          await expectNoBarrier(page, `${path}, seen by ${who ?? 'nobody'}`)
        }
      })
  })

test('a notice that appears under the pointer ignores presses at first', async ({ openAs }) => {
  const page = await openAs('amelia', '/messages')
  const cross = page.locator('.toast').getByRole('button', { name: 'Close' })
  const isHit = await (
    await rootOf(page)
  ).evaluate(({ $toaster }) => {
    $toaster.show('Leila Rahimi: Potassium back at 5.9', { duration: null })
    const { x, y } = document.querySelector('.toast button')!.getBoundingClientRect()
    return !!document.elementFromPoint(x + 5, y + 5)?.closest('.toast')
  })
  expect(isHit).toBe(false)
  await cross.click()
  await expect(cross).toHaveCount(0)

  // A bar above the page moves all of it.
  const hit = await (
    await rootOf(page)
  ).evaluate(async (root) => {
    root.addSystemMessage({ key: 'bar', level: 'HIGH', text: 'Maintenance at 8 PM' })
    while (!document.querySelector('[data-qe-new="bar"]')) await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    return document.elementFromPoint(200, 400)?.tagName
  })
  expect(hit).toBe('HTML')
})

test('notices appear below the header, and not over the focused field', async ({ openAs }) => {
  const page = await openAs('amelia', '/cases')
  await page.setViewportSize(phone)
  await expect(page.getByRole('navigation', { name: 'Sections' })).toBeVisible()
  await (
    await rootOf(page)
  ).evaluate(({ $toaster }) => void $toaster.show('Leila Rahimi: Potassium back at 5.9', { duration: null }))
  const top = async () => (await page.locator('.toast').boundingBox())!.y
  const filter = page.getByPlaceholder('Filter Cases')
  await filter.click()
  const { y, height } = (await filter.boundingBox())!
  await expect.poll(top).toBeGreaterThanOrEqual(y + height)
  await filter.blur()
  await expect.poll(top).toBeLessThan(y)
  expect(await top()).toBeGreaterThan(54)
})

test('messages and calls are heard once, whichever tabs can play sounds', async ({ openAs, sandbox }) => {
  const tabs = [await openAs('tom', '/patients')]
  const context = tabs[0]!.context()
  const heard: string[] = []
  await context.exposeFunction('hear', (sound: string) => heard.push(sound))
  const ways = {
    refused: () => (HTMLMediaElement.prototype.play = async () => Promise.reject(new Error('Untouched'))),
    // The tab has never been visible.
    unanswered: () => {
      Object.defineProperty(document, 'hidden', { value: true })
      HTMLMediaElement.prototype.play = () => new Promise(() => {})
    },
    heard: () =>
      (HTMLMediaElement.prototype.play = async function () {
        if (this.muted) return
        void (window as unknown as { hear(sound: string): void }).hear(this.loop ? 'call' : 'message')
        setTimeout(() => this.dispatchEvent(new Event('ended')), 500)
      }),
  }
  while (tabs.length < 3) tabs.push(await context.newPage())
  for (const [index, way] of Object.values(ways).entries()) {
    await tabs[index]!.addInitScript(way)
    await tabs[index]!.goto('/patients')
  }
  for (const tab of tabs)
    await expect
      .poll(async () => (await rootOf(tab)).evaluate((root) => root.notificationSounds.length), {
        timeout: 20_000,
      })
      .toBeGreaterThan(0)

  const as = personUid('amelia')
  const group_uid = uidOf('group:ward-7b')
  for (const count of [1, 2, 3]) {
    const message = { group_uid, message: 'Bed 4', key: Date.now() }
    await sandbox.faults.act({ as, requests: [['send-chat-message', message]] })
    await expect.poll(() => heard.length).toBe(count)
    // Another tab that played the sound late would be heard now.
    await tabs[0]!.waitForTimeout(2500)
  }
  await sandbox.faults.act({
    as,
    requests: [['rtc-start-call', { callType: 'msg_group', uid: group_uid }]],
  })
  await expect.poll(() => heard).toEqual(['message', 'message', 'message', 'call'])
})
