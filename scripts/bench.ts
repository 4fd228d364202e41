/**
 * Measures the speed of the built client in Chromium against the stand-in server. `npm run bench` prints one
 * table; each figure is the median of several runs.
 */
import { existsSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { cpus } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { CDPSession, Page } from '@playwright/test'
import { chromium } from '@playwright/test'
import type { Plugin } from 'vite'
import { build, preview } from 'vite'
import { storedSession } from '../e2e/stored-session'
import { openGroup } from '../sandbox/messages/group-records'
import { addPost } from '../sandbox/orgs/org-posts'
import { personUid } from '../sandbox/account/people'
import { startSandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import type { MainRoot } from '../src/core/root'
import { measureGuestStarts } from './bench-guest'
import { measureReconnect } from './bench-reconnect'
import { firstLoad, measureSlowStarts, measureStarts } from './bench-start'
import { chromiumArgs, chromiumPath } from './chromium'
import { compressFiles } from './compress'

/**
 * An odd number, so that the median is a measured value: the third of five.
 */
const runs = 5
const outDir = 'node_modules/.cache/zozi-bench'
/**
 * Sorts a copy, so the caller's list keeps its order. With an even count it takes the upper of the
 * two middle values, and an empty list gives NaN.
 */
const median = (values: number[]) => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? NaN

console.log('Building…')
await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } })
// Has to finish before the server starts and before `firstLoad` is called, as both look for the
// `.br` files.
await compressFiles(outDir)
/** Serves the files as docs/nginx.conf recommends. */
const asInHospitals: Plugin = {
  name: 'zozi:as-in-hospitals',
  // `void` matters here: `use` returns the middleware stack, which is itself a function, and Vite
  // would call a returned function as a hook that runs after its own middlewares.
  configurePreviewServer: ({ middlewares }) =>
    void middlewares.use((request, response, next) => {
      const { url = '' } = request
      // Names with a part after a hyphen, such as `/assets/index-B3x.js`, may stay in the cache
      // for a year. HTML pages in the root don't match, so a reload asks for them again.
      if (/^\/(assets|guest|ms-teams)\/.+-[\w-]+\.\w+$/.test(url))
        response.setHeader('Cache-Control', 'public, max-age=31536000, immutable')
      // A path without a compressed twin, such as `/`, goes on unchanged.
      if (existsSync(join(outDir, `${url}.br`))) request.url += '.br'
      next()
    }),
}
/**
 * Port 0 lets the system choose a free port. It is read from the HTTP server below.
 */
const site = await preview({
  logLevel: 'silent',
  plugins: [asInHospitals],
  build: { outDir },
  // With CORS, answers would differ by origin, and scripts that were loaded as files could not be imported
  // from the cache.
  preview: { port: 0, cors: false },
})
const sandbox = await startSandbox({ port: 0, quiet: true })
const { world } = sandbox
const table: { what: string; measured: string; goal: string; ok: string }[] = []
/**
 * Prints the figure at once and keeps a row for the final table. The goal is compared with the
 * unrounded value: 16.74 is shown as 16.7, yet misses a goal of 16.7. NaN misses every goal.
 */
function report(what: string, value: number, goal: number, unit = 'ms') {
  console.log(`${what}: ${value.toFixed(1)} ${unit}`)
  table.push({
    what,
    measured: `${value.toFixed(1)} ${unit}`,
    goal: `≤ ${goal} ${unit}`,
    ok: value <= goal ? '✓' : '✗',
  })
}

// A conversation as the first page

const port = (site.httpServer.address() as AddressInfo).port
/**
 * The starts are measured before the code below enlarges the world, so these pages load the seeded
 * data. All sections share one sandbox, and moving one changes what the later ones measure.
 */
const { cold, reloadedFirst, reloaded } = await measureStarts({ site: port, sandbox }, runs)
const slow = await measureSlowStarts({ site: port, sandbox }, runs)
const medianOf = (starts: typeof cold, what: keyof (typeof cold)[0]) =>
  median(starts.map((start) => start[what]))
// On a busy machine, files that the page requests seconds later are counted too.
const fewest = (what: 'scripts' | 'styles') => Math.min(...cold.map((start) => start[what]))
report('First load: scripts and styles', firstLoad(outDir, 'index.html'), 214, 'KB')
report('First conversation: scripts', fewest('scripts'), 8, 'files')
report('… style sheets', fewest('styles'), 4, 'files')
report('… list usable after a cold start', medianOf(cold, 'list'), 500)
report('… list usable after a reload', medianOf(reloaded, 'list'), 250)
report('… list usable after the first reload since a release', medianOf(reloadedFirst, 'list'), 250)
report('… conversation readable after a cold start', medianOf(cold, 'thread'), 600)
report('… conversation readable after a reload', medianOf(reloaded, 'thread'), 400)
report('10 Mbit/s and 80 ms away: list usable after a cold start', medianOf(slow.cold, 'list'), 750)
report('… conversation readable after a cold start', medianOf(slow.cold, 'thread'), 850)
report('… list usable after a reload', medianOf(slow.reloaded, 'list'), 600)
report('… conversation readable after a reload', medianOf(slow.reloaded, 'thread'), 650)

const guests = await measureGuestStarts({ site: port, sandbox }, runs)
report('Guests: scripts and styles of the first load', firstLoad(outDir, 'index-guest.html'), 120, 'KB')
report('… sign-in usable after a cold start, 10 Mbit/s and 80 ms away', median(guests.cold), 1000)
report('… and after a reload', median(guests.warm), 500)

const amelia = personUid('amelia')
const tom = personUid('tom')

/** Creates a conversation with this many messages. */
function fill(name: string, count: number, readers = 0): string {
  // Amelia and Tom come first, so `slice(2)` gives the readers, here and in the section on read
  // marks. The uid of a reader is made from the conversation's name too, so conversations don't
  // share readers.
  const members = [amelia, tom, ...[...Array(readers).keys()].map((i) => uidOf(`reader:${name}:${i}`))]
  // Readers are copies of Tom's record with their own uid and first name.
  for (const [i, user_uid] of members.slice(2).entries())
    world.people.set(user_uid, { ...world.people.get(tom)!, user_uid, first_name: `Reader ${i}` })
  // The messages are one minute apart and the last one is sent now. With 100 messages, the first
  // is 99 minutes old.
  const start = world.now() - count * 60_000
  // Amelia has read everything. The marks of the others are spread evenly over the thread: of 302
  // members and 3,000 messages, the member at index 151 has read up to the middle, 1,500 minutes
  // after the start.
  const group = openGroup(world, {
    group_uid: uidOf(`bench:${name}`),
    label: `Bench ${name}`,
    multi: true,
    members: members.map((user_uid, i) => ({
      user_uid,
      approved: true,
      last_read: user_uid === amelia ? world.now() : start + (i / members.length) * count * 60_000,
    })),
  })
  const { group_uid } = group
  const messages = world.messages.get(group_uid)!
  // Ids run from 1 without gaps, so the last one equals `count`. Every third message is Amelia's,
  // and the text varies with the id: message 13 says "sats 91 %" and "pain 3".
  for (let msg_id = 1; msg_id <= count; msg_id++) {
    messages.push({
      msg_id,
      group_uid,
      user_uid: msg_id % 3 ? tom : amelia,
      timestamp: start + msg_id * 60_000,
      body: { message: `Obs at ${msg_id}: sats ${88 + (msg_id % 10)} % on 2 L, pain ${msg_id % 5} of 10.` },
      history: [],
      edit_timestamp: null,
      pending: false,
    })
  }
  // The group record carries its latest message as well, so it must be brought in line with the
  // thread. With a count of 0 there is no last message and the record stays as it was opened.
  const last = messages.at(-1)
  if (last)
    Object.assign(group, { last_msg_id: count, last_chats: [last], last_message_timestamp: last.timestamp })
  return group_uid
}

const short = fill('short', 100)
const long = fill('long', 10_000)
const ward = fill('ward', 3000, 300)
const burst = fill('burst', 100)
/**
 * The number in the label is what the filter section types, and the memory section opens the first
 * hundred of these.
 */
const many = [...Array(1000).keys()].map((i) => fill(`list ${i}`, 30))

/** Adds 5,000 contacts, a large team and its cases. */
function enlargeHospital() {
  const outreach = world.teams.get(uidOf('team:icu-outreach'))!
  // The new cases are copies of this one, so the team needs at least one case before this runs.
  const [example] = [...world.cases.values()].filter((one) => one.team_uid === outreach.team_uid)
  for (let i = 0; i < 5000; i++) {
    const user_uid = uidOf(`colleague:${i}`)
    world.people.set(user_uid, { ...world.people.get(tom)!, user_uid, last_name: `Colleague ${i}` })
    world.contacts.get(amelia)!.add(user_uid)
    // The first 300 colleagues also join the team, which makes it large.
    if (i < 300) outreach.members.push({ user_uid, level: 'MEMBER', last_read: 0 })
  }
  // Adds 2,000 open cases, ids 10,000 to 11,999, all claimed by Amelia. The section on the old PC
  // looks up the first of them by its id.
  for (let case_id = 10_000; case_id < 12_000; case_id++) {
    const case_key = `${outreach.team_uid}:${case_id}`
    world.cases.set(case_key, { ...example!, case_key, case_id, claimed_by: amelia, state: 'OPEN' })
  }
}
// Runs before the next pages sign in, so their starts include all these people and cases.
enlargeHospital()

const reconnect = await measureReconnect({ site: port, sandbox })
report('1,000 conversations, 5,000 people: a reconnection asks for', reconnect.requests, 20, 'things')
report('… and gets', reconnect.kilobytes, 500, 'KB')

/**
 * The sections below share this browser. The measurements above launched and closed their own.
 */
const browser = await chromium.launch({
  executablePath: chromiumPath(),
  args: chromiumArgs(port, sandbox.port),
})

declare global {
  /** The durations of the long tasks since the page started (ms). */
  var longTasks: number[]
  // Set by `signedInPage` inside the page. Functions passed to `evaluate` can use it there, but
  // this script itself cannot.
  var bench: {
    root: MainRoot
    /** Gives the longest task since the last call (ms). */
    longestTask(): number
    /**
     * Gives the longest gap between two animation frames since the last call (ms).
     */
    longestFrame(): number
    /**
     * Resolves right after the next frame, with the time on the page's clock.
     */
    painted(): Promise<number>
  }
}

/**
 * Opens the messages in a context of its own and returns once the conversations are ready and
 * `bench` is set. The caller closes the context.
 */
async function signedInPage(): Promise<Page> {
  const context = await browser.newContext({
    viewport: { width: 1440, height: 900 },
    storageState: storedSession(world, amelia),
  })
  // The compiler of this script inserts calls of a helper that pages lack.
  await context.addInitScript('globalThis.__name = (value) => value')
  // Init scripts run before the page's own, so the tasks of the start are recorded from the
  // beginning.
  await context.addInitScript(() => {
    globalThis.longTasks = []
    // Browsers report a task here from a length of 50 ms. Shorter ones leave the list empty.
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) globalThis.longTasks.push(duration)
    }).observe({ type: 'longtask' })
  })
  const page = await context.newPage()
  await page.goto('http://localhost:6001/messages')
  await page.evaluate(async () => {
    type Mounted = Element & { _vnode?: { component: { proxy: MainRoot } } }
    const mounted = () => document.querySelector<Mounted>('#app')?._vnode?.component.proxy
    // Asks again at every frame, because the root doesn't exist until Vue has mounted the app.
    while (!mounted()?.wsReady('my-chat-groups')) await new Promise(requestAnimationFrame)
    const root = mounted()!
    let [longestTask, longestFrame] = [0, 0]
    let [lastTask, lastFrame] = [performance.now(), performance.now()]
    const { port1, port2 } = new MessageChannel()
    // The page keeps sending itself a message, and each one arrives as a task of its own. The gap
    // between two arrivals shows how long other work held the thread, so a task of 30 ms is seen
    // too, which the observer for long tasks would miss. Goals below 50 ms depend on this.
    port1.onmessage = () => {
      const now = performance.now()
      longestTask = Math.max(longestTask, now - lastTask)
      lastTask = now
      port2.postMessage(null)
    }
    port2.postMessage(null)
    const frame = (now: number) => {
      longestFrame = Math.max(longestFrame, now - lastFrame)
      lastFrame = now
      requestAnimationFrame(frame)
    }
    requestAnimationFrame(frame)
    // Feeds the same maximum with the durations that the browser reports itself.
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) longestTask = Math.max(longestTask, duration)
    }).observe({ type: 'longtask' })
    globalThis.bench = {
      root,
      // Reading resets the maximum, so a caller reads once before the action to discard what came
      // earlier.
      longestTask() {
        const longest = longestTask
        longestTask = 0
        return longest
      },
      longestFrame() {
        const longest = longestFrame
        longestFrame = 0
        // Without this, the time since the last frame before the call would count towards the next
        // reading.
        lastFrame = performance.now()
        return longest
      },
      painted: () =>
        new Promise((resolve) =>
          requestAnimationFrame(() => {
            // A frame callback runs before the browser paints. The message sent from it arrives as
            // a later task, when the frame has been drawn.
            const { port1: done, port2: ask } = new MessageChannel()
            done.onmessage = () => resolve(performance.now())
            ask.postMessage(null)
          }),
        ),
    }
  })
  return page
}

/** Measures the time from opening a conversation until its messages are painted (ms). */
const open = (page: Page, group_uid: string) =>
  page.evaluate(async (uid) => {
    const begin = performance.now()
    void bench.root.$router.push(`/messages/${uid}`)
    // The path is checked too, because messages of the previous conversation may still be on the
    // page when the route begins to change.
    while (
      !document.querySelector(`.thread-display.initLoaded .msg-item`) ||
      !location.pathname.endsWith(uid)
    )
      await new Promise((resolve) => setTimeout(resolve, 1))
    return (await bench.painted()) - begin
  }, group_uid)

/**
 * Callers leave before they time an opening: if the conversation were still shown, the check in
 * `open` would pass at once.
 */
const leave = async (page: Page) => {
  await page.evaluate(() => bench.root.$router.push('/messages'))
  await wait(300)
}

/** Measures the longest task that an action causes (ms). */
async function longestTaskAfter(page: Page, act: () => Promise<unknown> | unknown): Promise<number> {
  // The action runs once per run, so it has to cause the same work each time. That is why some
  // callers move on to another reader or case.
  const longest: number[] = []
  for (let run = 0; run < runs; run++) {
    await wait(400)
    // Discards the longest task so far, including those of the pause above.
    await page.evaluate(() => bench.longestTask())
    await act()
    // Work that starts after the action has resolved still counts if it ends within this time.
    await wait(400)
    longest.push(await page.evaluate(() => bench.longestTask()))
  }
  return median(longest)
}

/**
 * Tom sends all messages in one call. Each gets a key of its own, and the text of the last one,
 * such as "Bench 500 of 500", is what the flood section waits for.
 */
const say = (group_uid: string, count = 1) =>
  sandbox.faults.act({
    as: tom,
    requests: [...Array(count).keys()].map((i) => [
      'send-chat-message',
      { group_uid, message: `Bench ${i + 1} of ${count}`, key: world.now() + i, type: undefined as never },
    ]),
  })

/** Measures the time from a key press until the character is painted (ms). */
async function typing(page: Page, selector: string): Promise<number> {
  await page.focus(selector)
  // Listens in the capture phase, ahead of handlers further down the page. `timeStamp` uses the
  // same clock as `performance.now()`, and the timer set within the frame callback fires after
  // that frame's work.
  await page.evaluate(() => {
    const times: number[] = []
    Object.assign(globalThis, { keyTimes: times })
    addEventListener(
      'keydown',
      (event) =>
        requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - event.timeStamp))),
      true,
    )
  })
  await page.keyboard.type('Potassium 5.9, repeat sent to the lab', { delay: 60 })
  return median(await page.evaluate(() => (globalThis as unknown as { keyTimes: number[] }).keyTimes))
}

// Starting

const starts: number[] = []
let page = await signedInPage()
// Each run signs in with an empty cache. The page of the last run stays open for the sections
// below.
for (let run = 0; run < runs; run++) {
  await wait(4000)
  // The 0 covers a start without any long task, for which `Math.max` would otherwise give
  // -Infinity.
  starts.push(await page.evaluate(() => Math.max(0, ...longTasks)))
  if (run < runs - 1) {
    await page.context().close()
    page = await signedInPage()
  }
}
report('1,000 conversations, 5,000 people, 2,000 cases: longest task of a start', median(starts), 100)

// An old PC

const hundreds = 200
// These people are added before the slowed pages sign in. Their shared last name lets one search
// find all 200.
for (let i = 0; i < hundreds; i++) {
  const name = { first_name: `Ada ${i}`, last_name: 'Zimmer', fullName: `Ada ${i} Zimmer` }
  const user_uid = uidOf(`zimmer:${i}`)
  world.people.set(user_uid, { ...world.people.get(tom)!, ...name, user_uid })
}
const caseTasks: number[] = []
const pickerTasks: number[] = []
for (let run = 0; run < runs; run++) {
  const old = await signedInPage()
  await wait(4000)
  const { team_uid, case_id } = [...world.cases.values()].find((one) => one.case_id === 10_000)!
  const processor = await old.context().newCDPSession(old)
  // Slowed after the start has settled, so the start itself runs at full speed and stays out of
  // the figures.
  await processor.send('Emulation.setCPUThrottlingRate', { rate: 6 })
  // The browser responds to a press between two tasks, even if they follow each other directly.
  const longestTaskUntil = async (act: () => Promise<unknown>) => {
    // The observer looks up `longTasks` at every report, so it goes on with the new list.
    await old.evaluate(() => (longTasks = []))
    await act()
    await wait(2000)
    return old.evaluate(() => Math.max(0, ...longTasks))
  }
  caseTasks.push(
    await longestTaskUntil(async () => {
      await old.evaluate((path) => void bench.root.$router.push(path), `/teams/${team_uid}/case/${case_id}`)
      await old.waitForSelector('.thread-display .msg-item')
    }),
  )
  // The dialog opens outside the measurement. Searching and closing are what counts.
  await old.evaluate(() => void (bench.root.globalModals.newMessage = true))
  await old.waitForSelector('.user-picker input')
  await wait(2000)
  // Playwright runs this inside the page, where variables of this script don't exist. The number
  // therefore comes in as an argument.
  const isFull = (count: number) => document.querySelectorAll('.user-picker .picker-row').length >= count
  pickerTasks.push(
    await longestTaskUntil(async () => {
      await old.fill('.user-picker [placeholder="Find by Name"]', 'Zimmer')
      await old.waitForFunction(isFull, hundreds)
      await old.evaluate(() => void (bench.root.globalModals.newMessage = false))
    }),
  )
  await old.context().close()
}
report('At a sixth of the speed: longest task of a first case', median(caseTasks), 200)
report('… of a picker that finds 200 people, and closes', median(pickerTasks), 200)

// Opening

await open(page, long)
for (const [name, group_uid] of [
  ['100', short],
  ['10,000', long],
] as const) {
  const times: number[] = []
  for (let run = 0; run < runs; run++) {
    await leave(page)
    times.push(await open(page, group_uid))
  }
  report(`Open a conversation with ${name} messages`, median(times), 110)
}

// A long thread with many readers

await leave(page)
await open(page, ward)
// Loads older messages until the store holds all 3,000. In frames where the button is absent,
// nothing is clicked and the loop tries again.
await page.evaluate(async (uid) => {
  while (bench.root.chatThreadMessageStore[uid]!.length < 3000) {
    document.querySelector<HTMLElement>('[data-qe-new="action:load-more(before)"]')?.click()
    await new Promise(requestAnimationFrame)
  }
}, ward)
await wait(4000)
report(
  '3,000 messages, 300 readers: longest task for a new message',
  await longestTaskAfter(page, () => say(ward)),
  50,
)
const readers = world.groups.get(ward)!.members.slice(2)
let next = 0
report(
  '… for a read mark',
  await longestTaskAfter(page, () => {
    // A different reader in each run, so that every push moves a mark to the end of the thread.
    const { user_uid } = readers[next++]!
    sandbox.faults.push({
      to: [amelia],
      pushes: [['chat-last-read', { group_uid: ward, user_uid, last_read: world.now() }]],
    })
  }),
  50,
)
await page.focus('.chat-input [contenteditable]')
report('… for a key press', await longestTaskAfter(page, () => page.keyboard.press('x')), 50)

// A flood

await leave(page)
await open(page, burst)
const floods: { last: number; frame: number }[] = []
for (let run = 0; run < runs; run++) {
  await wait(1000)
  const marker = `Bench 500 of 500`
  // Not awaited yet: the page has to be watching before the messages are sent. The short wait
  // below gives it time to begin.
  const seen = page.evaluate(async (text) => {
    // Counts the pieces around the text, which is one more than its occurrences. Earlier runs sent
    // the same text, so the loop waits for a change in the count and not for the text to exist.
    const count = () => document.querySelector('.thread-display')!.textContent!.split(text).length
    const before = count()
    bench.longestFrame()
    const first = bench.root.chatThreadMessageStore[location.pathname.split('/')[2]!]!.length
    const list = () => bench.root.chatThreadMessageStore[location.pathname.split('/')[2]!]!.length
    while (list() === first) await new Promise((resolve) => setTimeout(resolve, 0))
    // The clock starts when the first new message reaches the store, so the time for sending it is
    // left out.
    const begin = performance.now()
    while (count() === before) await new Promise((resolve) => requestAnimationFrame(resolve))
    return { last: (await bench.painted()) - begin, frame: bench.longestFrame() }
  }, marker)
  await wait(100)
  await say(burst, 500)
  floods.push(await seen)
}
report('500 messages at once: the last is painted after', median(floods.map(({ last }) => last)), 500)
report('… longest pause without a frame', median(floods.map(({ frame }) => frame)), 100)

// Typing

const inThread = await typing(page, '.chat-input [contenteditable]')
const empty = await page.context().newPage()
await empty.setContent('<div contenteditable style="height: 100px"></div>')
// The empty page shows what browser and measurement cost by themselves. If the thread takes 24 ms
// and the empty page 14 ms, the client is charged with 10 ms.
report(
  'Typing: key press to paint, beyond an empty page',
  inThread - (await typing(empty, '[contenteditable]')),
  16.7,
)
await empty.close()

// The list

await leave(page)
await page.evaluate(async () => {
  while (document.querySelectorAll('[data-qe-new^="item-message"], .list-panel a').length < 1) await 0
})
// Fetches page after page, each from where the last one ended, so that the filter has the whole
// list to search.
await page.evaluate(async () => {
  const next = (olderThan?: object) =>
    bench.root.getMyMessageGroups({ filters: { archived: false, olderThan } })
  let loaded = await next()
  while (loaded.hasMore) loaded = await next(loaded.lastLoaded)
})
await wait(1000)
const filter = '.list-panel input'
await page.focus(filter)
const keys: number[] = []
// Typed in full, this is part of the labels with the numbers 77 and 770 to 779. The figure is the
// median over the seven keys.
for (const key of 'list 77') {
  await page.evaluate(() => bench.longestTask())
  await page.keyboard.press(key === ' ' ? 'Space' : key)
  await wait(700)
  keys.push(await page.evaluate(() => bench.longestTask()))
}
report('Filter 1,000 conversations: longest task for a key', median(keys), 16.7)
await page.fill(filter, '')

// The work list

const outreach = uidOf('team:icu-outreach')
const [example] = [...world.cases.values()].filter(({ team_uid }) => team_uid === outreach)
// Adds 3,000 unclaimed cases to the 2,000 above. Their weights repeat 0, 1, 2, so sorting by
// priority has to move rows.
for (let case_id = 20_000; case_id < 23_000; case_id++) {
  const case_key = `${outreach}:${case_id}`
  const fields = { case_key, case_id, claimed_by: null, state: 'OPEN', priority_weight: case_id % 3 } as const
  world.cases.set(case_key, { ...example!, ...fields })
}
await page.evaluate(async (team_uid) => {
  const paging = { offset: 0, limit: 5000 }
  // Awaited before the route changes, so the work list opens with its cases already loaded.
  await bench.root.getMyTeamCases({ team_uid, filters: { state: ['OPEN'] }, paging })
  void bench.root.$router.push(`/teams/${team_uid}/chat`)
}, outreach)
await page.waitForSelector('[data-qe-new^="work-list-row"]')
report(
  'Work list of 5,000 cases: longest task when it is sorted',
  await longestTaskAfter(page, () => page.click('[data-qe-new="action:sort|Priority"]')),
  100,
)
let case_id = 20_000
const claimNext = () =>
  sandbox.faults.act({
    as: tom,
    requests: [['team-claim-case', { team_uid: outreach, case_id: case_id++ }]],
  })
report('… when a colleague claims a case', await longestTaskAfter(page, claimNext), 50)

// Memory

const session: CDPSession = await page.context().newCDPSession(page)
async function heapAfter(groups: string[]): Promise<number> {
  for (const uid of groups) await open(page, uid)
  await leave(page)
  // The client keeps the conversation that was left for a moment.
  await wait(1500)
  // Without a collection, the figure would include objects that nothing refers to any more.
  await session.send('HeapProfiler.collectGarbage')
  return (await session.send('Runtime.getHeapUsage')).usedSize / 2 ** 20
}
const first = await heapAfter(many.slice(0, 100))
/**
 * The first pass may fill caches for good. Opening the same hundred again should add little, so
 * the difference shows what each opening leaves behind.
 */
const second = await heapAfter(many.slice(0, 100))
report('Memory: growth when 100 conversations are opened a second time', second - first, 5, 'MB')

// An organisation

const org = world.orgs.get(uidOf('org:harbourside'))!
for (let i = 0; i < 5000; i++)
  org.members.push({ user_uid: uidOf(`colleague:${i}`), level: 'MEMBER', date_joined: 0, flags: [] })
for (let i = 0; i < 500; i++)
  addPost(org, tom, world.now() - (500 - i) * 60_000, {
    subject: `Update ${i}`,
    content: 'The round on Ward 7B begins at 8:00. '.repeat(8),
  })
await page.context().close()
// A fresh page, so that its data includes the members and posts added above.
page = await signedInPage()
const openOrg = (part: string) =>
  page.evaluate((path) => bench.root.$router.push(path), `/orgs/${org.org_uid}/${part}`)
const scroll = async () => {
  await page.mouse.move(900, 500)
  // Twenty turns down and twenty up, so each run ends about where it began and the next scrolls
  // over the same part.
  for (const step of [100, -100]) for (let turn = 0; turn < 20; turn++) await page.mouse.wheel(0, step)
}

await openOrg('feed')
await page.evaluate(async () => {
  const more = '.more[data-qe-new="action:show-more"]:enabled'
  while (document.querySelectorAll('[data-qe-new^="feed-item"]').length < 500) {
    document.querySelector<HTMLElement>(more)?.click()
    document.querySelector('.sentinel')?.scrollIntoView()
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  // Back to the first post, as loading the others has moved the page down.
  document.querySelector('[data-qe-new^="feed-item"]')!.scrollIntoView()
})
report('Feed of 500 posts: longest task when it is scrolled', await longestTaskAfter(page, scroll), 50)

await openOrg('people')
await page.focus('input[placeholder="Filter Members"]')
report(
  'People of an organisation with 5,000 members: longest task when they are scrolled',
  await longestTaskAfter(page, scroll),
  50,
)
let key = 0
/**
 * The letters build up a part of "Colleague", the last name of the 5,000, so they keep matching.
 * The word has six letters, enough for five runs.
 */
const pressNext = () => page.keyboard.press('league'[key++]!)
report('… for a key in their filter', await longestTaskAfter(page, pressNext), 50)

console.log(`\n${cpus().length} cores, medians of ${runs} runs`)
console.table(table)
await browser.close()
await site.close()
await sandbox.close()
// The exit code is 0 even when a goal is missed. The table is what tells.
process.exit(0)
