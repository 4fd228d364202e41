import type { Page } from '@playwright/test'
import type { Faults } from '../sandbox/faults'
import { personUid } from '../sandbox/account/people'
import { expect, rootOf, test } from './fixtures'

const isConnected = async (page: Page) => (await rootOf(page)).evaluate((root) => root.wsConnected)

/** Expects that the page is connected and the server answers. */
const works = (page: Page) =>
  expect
    .poll(
      async () =>
        (await rootOf(page)).evaluate((root) =>
          root.wsApi('my-profile').then(({ error }) => error ?? 'fine'),
        ),
      {
        timeout: 40_000,
      },
    )
    .toBe('fine')

test('twenty tabs share one socket, hear every push and get their own replies', async ({
  openAs,
  sandbox,
}) => {
  const first = await openAs('amelia')
  const tabs = [first]
  while (tabs.length < 20) {
    const tab = await first.context().newPage()
    await tab.goto('/')
    tabs.push(tab)
  }
  for (const tab of tabs) await expect.poll(() => isConnected(tab)).toBe(true)
  expect(sandbox.connections).toBe(1)

  sandbox.world.push([personUid('amelia')], 'user-settings-update', { marker: 'heard' })
  const people = [...sandbox.world.people.keys()]
  await Promise.all(
    tabs.map(async (tab, index) => {
      const root = await rootOf(tab)
      await expect.poll(() => root.evaluate(({ userSettings }) => userSettings.marker)).toBe('heard')
      const asked = people[index]!
      const reply = await root.evaluate((root, uid) => root.wsApi('get-contact-objs', [uid]), asked)
      expect(reply.data?.[0]?.user_uid).toBe(asked)
    }),
  )
})

const faults: Record<string, (faults: Faults) => void> = {
  'the server restarts': (faults) => faults.reset(),
  'the network is down for longer than the socket retries': (faults) => faults.outage({ ms: 25_000 }),
  'the socket closes without a code': (faults) => faults.drop(),
  'the connection dies silently': (faults) => faults.silence(),
  'the server considers the page idle': (faults) => faults.drop({ code: 1000, reason: 'IDLE_TIMEOUT' }),
}

for (const [title, happen] of Object.entries(faults)) {
  test(`reconnects when ${title}, and sends nothing twice`, async ({ openAs, sandbox }) => {
    test.setTimeout(90_000)
    const page = await openAs('amelia')
    await works(page)
    const heard: unknown[] = []
    sandbox.onRequest = (name, data) =>
      name === 'qe-log' && heard.push((data as { activity: string }).activity)

    const root = await rootOf(page)
    const answered = root.evaluate(async (root) => {
      const answers = []
      for (let n = 0; n < 40; n++) {
        answers.push(root.wsApi('qe-log', { activity: `${n}`, event_type: 'tap' }))
        await new Promise((resolve) => setTimeout(resolve, 25))
      }
      return (await Promise.all(answers)).map(({ error }) => !error)
    })
    await expect.poll(() => heard.length).toBeGreaterThan(5)
    happen(sandbox.faults)

    const successes = (await answered).flatMap((isSuccess, n) => (isSuccess ? [`${n}`] : []))
    await works(page)
    expect(heard).toEqual([...new Set(heard)])
    expect(heard).toEqual(expect.arrayContaining(successes))
  })
}

test('replaces a worker that no longer responds', async ({ openAs, browser }) => {
  const page = await openAs('amelia')
  await works(page)

  const session = await browser.newBrowserCDPSession()
  const { targetInfos } = await session.send('Target.getTargets')
  const { targetId } = targetInfos.find(({ type }) => type === 'shared_worker')!
  const { sessionId } = await session.send('Target.attachToTarget', { targetId, flatten: false })
  for (const method of ['Debugger.enable', 'Debugger.pause'])
    await session.send('Target.sendMessageToTarget', {
      sessionId,
      message: JSON.stringify({ id: 1, method }),
    })

  await works(page)
})

test('an unsent request of one user is never sent for the next user', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia')
  await works(page)
  const heard: unknown[] = []
  sandbox.onRequest = (name, data, me) => name === 'qe-log' && heard.push([me.uid, data])

  sandbox.faults.outage({ ms: 60_000 })
  const reply = await (
    await rootOf(page)
  ).evaluate(async (root) => {
    const waiting = root.wsApi('qe-log', { activity: 'from Amelia', event_type: 'tap' })
    void root.userLogout('test')
    return waiting
  })
  expect(reply.error).toBeTruthy()

  sandbox.faults.clear()
  await expect(page.getByRole('textbox', { name: 'Email Address' })).toBeVisible()
  const root = await rootOf(page)
  await root.evaluate((root) => root.loginUser({ email: 'tom@zozi.example', password: 'harbourside' }))
  await works(page)
  expect(await root.evaluate(({ userObj }) => userObj.first_name)).toBe('Tom')
  expect(heard).toEqual([])
})

test('five thousand pushes at once arrive in order while the page stays quick', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia')
  await works(page)
  const root = await rootOf(page)
  await root.evaluate((root) => {
    const seen: number[] = []
    const tasks: number[] = []
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) tasks.push(duration)
    }).observe({ type: 'longtask' })
    Object.assign(root, { 'on-probe': (n: number) => seen.push(n) })
    Object.assign(window, { seen, tasks })
  })
  const numbers = Array.from({ length: 5000 }, (_, n) => n)
  sandbox.faults.push({ pushes: numbers.map((n) => ['probe', n] as never) })

  const measured = () =>
    page.evaluate(() => {
      const { seen, tasks } = window as unknown as { seen: number[]; tasks: number[] }
      return { seen, tasks }
    })
  await expect.poll(async () => (await measured()).seen.length).toBe(5000)
  const { seen, tasks } = await measured()
  expect(seen).toEqual(numbers)
  expect(Math.max(0, ...tasks)).toBeLessThan(200)
})

test('a page that opens while the server is busy completes itself later', async ({ openAs, sandbox }) => {
  sandbox.faults.rule({ error: 'Busy', times: 40 })
  const page = await openAs('amelia', '/messages')
  const menu = page.getByTestId('main-menu')
  await expect(menu.getByTestId('item-team|ICU Outreach')).toBeVisible()
  await expect(page.getByTestId('messages-list').getByText('Tom', { exact: false }).first()).toBeVisible()
  await expect(page.getByText('…', { exact: true })).toHaveCount(0)
})
