/*
 * Starts Firefox or WebKit and gives both the same small interface, so that one test can run in
 * either. Each opener starts its programs on a free port, tries again through `until` while they
 * come up, and then sends commands: over one websocket for Firefox, as separate HTTP requests for
 * WebKit. Key and pointer actions are passed on unchanged, because both protocols take the same
 * format. The caller has to close the page, which also ends the programs started for it.
 */
import type { ChildProcess } from 'node:child_process'
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import WebSocket from 'ws'
import { freePort } from './ports'

/** A page in a browser that is operated by pointer and keys. */
export interface EnginePage {
  /**
   * May return before the app has drawn itself, so callers wait with `until` for what they need.
   */
  open(url: string): Promise<void>
  /** Gives the value of an expression in the page. */
  read<T>(expression: string): Promise<T>
  perform(actions: object[]): Promise<void>
  close(): Promise<void>
}

/** Repeats `attempt` until it gives a value; after the time limit, throws its last error. */
export async function until<T>(
  what: string,
  attempt: () => Promise<T>,
  ms = 20_000,
): Promise<NonNullable<T>> {
  const end = Date.now() + ms
  let failure: unknown
  // The time is checked between attempts, so a slow attempt can run past the limit.
  while (Date.now() < end) {
    try {
      const found = await attempt()
      // False, 0, an empty string and null count as "not yet", so `attempt` can simply return a
      // condition.
      if (found) return found
    } catch (error) {
      failure = error
    }
    await wait(100)
  }
  throw new Error(`${what}: not within ${ms / 1000} s`, { cause: failure })
}

const end = (program: ChildProcess) =>
  new Promise<void>((resolve) => {
    // A program that has already exited sends no second exit event, so waiting for one would never
    // end.
    if (program.exitCode !== null) return resolve()
    program.once('exit', () => resolve())
    program.kill()
  })

/** Starts Firefox, which is controlled with WebDriver BiDi over a websocket. */
export async function openFirefox(): Promise<EnginePage> {
  const port = await freePort()
  const profile = mkdtempSync(join(tmpdir(), 'zozi-firefox-'))
  writeFileSync(join(profile, 'user.js'), 'user_pref("app.normandy.enabled", false);\n')
  const options = ['--headless', '--no-remote', '--profile', profile, '--remote-debugging-port', String(port)]
  const browser = spawn('firefox-esr', [...options, 'about:blank'], { stdio: 'ignore' })
  // Without a listener, Node would throw the error of a program that cannot start. Here it is
  // printed, and `until` below gives up after its time limit.
  browser.once('error', (failure) => console.error(failure.message))

  // A refused websocket cannot be used again, so each attempt opens a new one.
  const socket = await until('Firefox answers', async () => {
    const line = new WebSocket(`ws://127.0.0.1:${port}/session`)
    await new Promise((resolve, reject) => line.once('open', resolve).once('error', reject))
    return line
  })
  const waiting = new Map<number, (answer: { result?: never; message?: string; error?: string }) => void>()
  socket.on('message', (data) => {
    const answer = JSON.parse(String(data))
    // Answers are matched to commands by id. Events of the browser carry no id, so they find no
    // entry and are dropped.
    waiting.get(answer.id)?.(answer)
    waiting.delete(answer.id)
  })
  let number = 0
  async function command<T>(method: string, params: object): Promise<T> {
    const id = ++number
    // The entry is in the map before the command is sent, so the answer cannot come too early.
    const answered = new Promise<{ result?: T; message?: string; error?: string }>((resolve) =>
      waiting.set(id, resolve),
    )
    socket.send(JSON.stringify({ id, method, params }))
    const { result, error, message } = await answered
    if (error) throw new Error(`${method}: ${message}`)
    return result!
  }

  await command('session.new', { capabilities: {} })
  const { contexts } = await command<{ contexts: { context: string }[] }>('browsingContext.getTree', {})
  const { context } = contexts[0]!
  await command('browsingContext.setViewport', { context, viewport: { width: 1280, height: 720 } })

  return {
    open: (url) => command('browsingContext.navigate', { context, url, wait: 'interactive' }),
    // BiDi describes values in a typed form of its own. As JSON, the result is one string instead:
    // `1 + 1` comes back as {"value":2} and gives 2. A value of undefined is left out by JSON and
    // is undefined here, too.
    async read(expression) {
      const { result, exceptionDetails } = await command<{
        result?: { value: string }
        exceptionDetails?: { text: string }
      }>('script.evaluate', {
        expression: `JSON.stringify({ value: ${expression} })`,
        target: { context },
        awaitPromise: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.text)
      return JSON.parse(result!.value).value
    },
    perform: (actions) => command('input.performActions', { context, actions }),
    async close() {
      socket.terminate()
      // The profile can be removed only after Firefox has ended, because a running browser still
      // writes to it.
      await end(browser)
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

/** Gives the path of WebKit's test browser, which Debian installs beside the library. */
function miniBrowser(): string {
  for (const folder of readdirSync('/usr/lib').filter((name) => name.includes('linux-gnu')))
    for (const version of ['4.1', '4.0', '6.0']) {
      const path = `/usr/lib/${folder}/webkit2gtk-${version}/MiniBrowser`
      if (existsSync(path)) return path
    }
  throw new Error('WebKit is missing: install webkit2gtk-driver')
}

/** Starts WebKit, whose driver uses WebDriver over HTTP. The browser needs a screen, which Xvfb emulates. */
export async function openWebKit(): Promise<EnginePage> {
  const binary = miniBrowser()
  const port = await freePort()
  // Derives a display number from 100 to 999 from the free port: 45123 leaves 123 and gives
  // `:223`. This keeps clear of the low numbers that real screens use.
  const display = `:${100 + (port % 900)}`
  const screen = spawn('Xvfb', [display, '-screen', '0', '1280x800x24'], { stdio: 'ignore' })
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
    stdio: 'ignore',
    env: { ...process.env, DISPLAY: display, GDK_BACKEND: 'x11', LIBGL_ALWAYS_SOFTWARE: '1' },
  })
  for (const program of [screen, driver]) program.once('error', (failure) => console.error(failure.message))

  async function command<T>(method: 'POST' | 'DELETE', path: string, body?: object): Promise<T> {
    const answer = await fetch(`http://127.0.0.1:${port}/session${path}`, {
      method,
      body: body && JSON.stringify(body),
    })
    // WebDriver puts both results and error details in `value`, so the message of a failure is
    // read from there.
    const { value } = (await answer.json()) as { value: T & { message?: string } }
    if (!answer.ok) throw new Error(`${path}: ${value?.message}`)
    return value
  }

  const browserOptions = { binary, args: ['--automation'] }
  const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': browserOptions } }
  // Requests fail until the driver listens. The first one that succeeds also starts the browser.
  const { sessionId } = await until('WebKit answers', () =>
    command<{ sessionId: string }>('POST', '', { capabilities }),
  )
  const session = `/${sessionId}`
  await command('POST', `${session}/window/rect`, { x: 0, y: 0, width: 1280, height: 800 })

  return {
    open: (url) => command('POST', `${session}/url`, { url }),
    read: (expression) =>
      command('POST', `${session}/execute/sync`, { script: `return ${expression}`, args: [] }),
    perform: (actions) => command('POST', `${session}/actions`, { actions }),
    async close() {
      // A failure is ignored here so that the two programs below are ended in any case.
      await command('DELETE', session).catch(() => {})
      await end(driver)
      // The screen goes last, because the browser draws on it.
      await end(screen)
    },
  }
}
