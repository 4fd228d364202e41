/**
 * `npm run test:engines`: tests writing messages and the scroll position in Firefox and in WebKit, the engine
 * of iPhones and iPads. Needs Debian's packages firefox-esr, webkit2gtk-driver and xvfb.
 */
import assert from 'node:assert/strict'
import { setTimeout as wait } from 'node:timers/promises'
import { build, preview } from 'vite'
import { storedSession } from '../e2e/stored-session'
import { personUid } from '../sandbox/account/people'
import type { Sandbox } from '../sandbox/server'
import { startSandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import type { EnginePage } from './engine-drivers'
import { openFirefox, openWebKit, until } from './engine-drivers'
import { requirePorts } from './ports'

const site = 'http://localhost:6001'
/**
 * A folder apart from dist/, so that these tests do not replace the built site.
 */
const outDir = 'node_modules/.cache/zozi-engines'
/**
 * WebDriver has a code in Unicode's private use area for each key that types no character.
 */
const keys = { Enter: '\uE007', Shift: '\uE008', Tab: '\uE004', Backspace: '\uE003' }
const ward = uidOf('group:ward-7b')

const keyboard = (actions: object[]) => [{ type: 'key', id: 'keyboard', actions }]
/**
 * A key must be released before it can be pressed again, so each character gives two actions: "ab"
 * becomes a down, a up, b down, b up.
 */
const press = (value: string) => [
  { type: 'keyDown', value },
  { type: 'keyUp', value },
]

function hands(page: EnginePage) {
  const type = (text: string) => page.perform(keyboard([...text].flatMap(press)))
  return {
    type,
    key: (name: keyof typeof keys) => type(keys[name]),
    // Shift stays down while Enter is pressed and released. Enter alone would send the message.
    newLine: () =>
      page.perform(
        keyboard([
          { type: 'keyDown', value: keys.Shift },
          ...press(keys.Enter),
          { type: 'keyUp', value: keys.Shift },
        ]),
      ),
    // Clicks the middle of the element, as it is placed at that moment: with left 100 and width
    // 50, x is 125. The selector is put between single quotes, so it must not contain any.
    async click(selector: string) {
      const [x, y] = await page.read<[number, number]>(
        `(({ left, top, width, height }) => [Math.round(left + width / 2), Math.round(top + height / 2)])(document.querySelector('${selector}').getBoundingClientRect())`,
      )
      const actions = [
        { type: 'pointerMove', x, y, duration: 0 },
        { type: 'pointerDown', button: 0 },
        { type: 'pointerUp', button: 0 },
      ]
      await page.perform([{ type: 'pointer', id: 'mouse', parameters: { pointerType: 'mouse' }, actions }])
    },
  }
}

async function signIn(page: EnginePage, { world }: Sandbox, firstName: string) {
  // Local storage belongs to an origin, so a page of the site must be open before it can be
  // filled. A text file does this without starting the app, which then finds the session when it
  // is first opened.
  await page.open(`${site}/robots.txt`)
  for (const { name, value } of storedSession(world, personUid(firstName)).origins[0]!.localStorage)
    await page.read(`localStorage.setItem(${JSON.stringify(name)}, ${JSON.stringify(value)})`)
}

async function journey(page: EnginePage, sandbox: Sandbox) {
  const { type, key, newLine, click } = hands(page)
  const field = '.at-bottom .chat-input__field'
  // Reads the sandbox's own data, which is in this process, so the tests compare what the server
  // stored and not what the page shows.
  const messages = () => sandbox.world.messages.get(ward)!
  const fieldText = () => page.read<string>(`document.querySelector('${field}').innerText`)

  /** Sends the text in the field and gives the message that the server received. */
  async function send() {
    // Counted before Enter is pressed; otherwise a quick delivery would already be included and
    // the wait would not end.
    const before = messages().length
    await key('Enter')
    await until('The message is sent', async () => messages().length > before)
    await until('The field is empty', async () => !(await fieldText()).trim())
    // The client ignores a second press within half a second.
    await wait(600)
    // Zero-width spaces are removed, so the comparisons below concern the visible text only.
    return messages().at(-1)!.body.message!.replaceAll('\u200b', '')
  }

  const ready = () => page.read<boolean>(`!!document.querySelector('${field}[contenteditable="true"]')`)

  await signIn(page, sandbox, 'amelia')
  await page.open(`${site}/messages/${ward}`)
  // The field and the thread can appear at different times, so each has its own wait. The click
  // then puts the caret in the field.
  await until('The composer can be used', ready)
  await until('The thread is there', () => page.read(`document.querySelectorAll('.msg-item').length > 3`))
  await click(field)

  await type('Give 5 mg')
  await newLine()
  await type('10 mg at night')
  assert.equal(await send(), 'Give 5 mg\n10 mg at night')

  await type('A draft')
  await newLine()
  await type('waits')
  // Leaves the app time to keep the draft before the page is loaded again.
  await wait(700)
  await page.open(`${site}/messages/${ward}`)
  await until('The draft is back', async () => (await ready()) && (await fieldText()).includes('waits'))
  // Typed without a click, so this also tests that the caret is at the end of the restored draft.
  await type(' here')
  assert.equal(await send(), 'A draft\nwaits here')

  await type('a')
  await newLine()
  await newLine()
  await type('b')
  // Backspace must remove just the "b". The empty line before it has to stay, which the two line
  // breaks in the expected text show.
  await key('Backspace')
  await type('c')
  assert.equal(await send(), 'a\n\nc')

  const token = `{@user_uid:${personUid('tom')}:Tom Aldridge}`
  await type('Ask @tom')
  await key('Tab')
  await type('now')
  // "now" is typed directly after Tab, so the space before it comes from the app. Runs of spaces
  // count as one, because their number does not matter here.
  assert.equal((await send()).replace(/ +/g, ' '), `Ask ${token} now`)

  // Backspace removes a mention as a whole.
  await type('Ask @tom')
  await key('Tab')
  await key('Backspace')
  await type('Mei')
  assert.equal(await send(), 'Ask Mei')

  await type('First line')
  await newLine()
  await type('@tom')
  await key('Tab')
  // The mention stands at the start of a line. Removing it must not take the line break before it
  // as well.
  await key('Backspace')
  await type('second')
  assert.equal(await send(), 'First line\nsecond')

  // Runs last, because it fills the thread with many messages.
  await keepsPlace(page, sandbox)
}

/** Tests that new messages do not move the text that the user is reading. */
async function keepsPlace(page: EnginePage, sandbox: Sandbox) {
  // Sends as another person, so that the messages arrive from outside. Adding the index gives each
  // message of a batch its own key, although they are made within the same millisecond.
  const say = (texts: string[], group_uid = ward) =>
    sandbox.faults.act({
      as: personUid('tom'),
      requests: texts.map((message, i) => ['send-chat-message', { group_uid, message, key: Date.now() + i }]),
    })
  await say(Array.from({ length: 40 }, (_, i) => `Round ${i}.`))
  await until('All is there', () =>
    page.read(
      `[...document.querySelectorAll('.msg-text')].some((text) => text.textContent.includes('Round 39.'))`,
    ),
  )
  // An expression that the page evaluates twice, before and after the new messages. The full stop
  // belongs to the search: without it, a text such as "Round 2" would also match "Round 20.".
  const place = `Math.round([...document.querySelectorAll('.msg-text')].find((text) => text.textContent.includes('Round 20.')).getBoundingClientRect().top)`
  await page.read(
    `[...document.querySelectorAll('.msg-text')].find((text) => text.textContent.includes('Round 20.')).scrollIntoView({ block: 'center' })`,
  )
  // Lets scrolling and layout settle, so that the position measured next is final.
  await wait(500)
  const before = await page.read<number>(place)
  await say(Array.from({ length: 15 }, (_, i) => `Later ${i}.`))
  await until('More has come', () =>
    page.read(
      `[...document.querySelectorAll('.msg-text')].some((text) => text.textContent.includes('Later 14.'))`,
    ),
  )
  await wait(500)
  const after = await page.read<number>(place)
  // Positions are rounded, so a shift from 300.4 to 300.6 already reads as 300 and 301. One pixel
  // is therefore allowed.
  assert.ok(Math.abs(after - before) <= 1, `What was read has moved from ${before} to ${after}`)
}

// Checked before the build, so that a taken port is reported at once.
await requirePorts(6001, 6021)
console.log('Building…')
await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } })
const server = await preview({ logLevel: 'silent', build: { outDir } })

let failed = 0
for (const [name, openPage] of Object.entries({ Firefox: openFirefox, WebKit: openWebKit })) {
  const started = Date.now()
  // Each browser gets a new sandbox, so messages from the first run cannot affect the second. The
  // browsers take turns because they use the same ports.
  const sandbox = await startSandbox({ quiet: true })
  // A browser that does not open is printed and gives undefined, which counts as a failure below.
  // The next browser is still tested.
  const page = await openPage().catch((failure) => void console.error(`✗ ${name}`, failure))
  try {
    if (page) await journey(page, sandbox)
    else failed++
    if (page) console.log(`✓ ${name}, ${Math.round((Date.now() - started) / 1000)} s`)
  } catch (failure) {
    failed++
    console.error(`✗ ${name}`, failure)
  } finally {
    await page?.close()
    await sandbox.close()
  }
}
await server.close()
// Ends the program even if something still keeps it running, with a code that tells npm whether a
// browser failed.
process.exit(failed ? 1 : 0)
