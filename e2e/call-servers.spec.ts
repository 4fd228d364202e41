import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { onPath } from '../scripts/chromium'
import { freePort } from '../scripts/ports'
import { moves, tile } from './call-window'
import { expect, test, thread } from './fixtures'

/** The call servers that a hospital can run itself. Their tests need them to be installed. */

const relay = onPath('turnserver')
const mediaServer = onPath('janus')

/** Allows for small machines, which need a while for the server and two cameras (ms). */
const patiently = { timeout: 60_000 }

async function enlarge(page: Page) {
  await page.getByTestId('call-mini-view').hover()
  await page.getByTestId('action:call-size').click()
}

/** Removes the addresses of the page's own network, so that no direct connection is possible. */
async function shutIn(page: Page) {
  await page.addInitScript(() => {
    const Open = RTCPeerConnection
    window.RTCPeerConnection = class extends Open {
      constructor(settings?: RTCConfiguration) {
        super({ ...settings, iceTransportPolicy: 'relay' })
      }
    }
  })
  await page.reload()
}

test('two users in closed networks call each other over the relay', async ({ openAs, sandbox }) => {
  test.skip(!relay, 'needs coturn')
  test.slow()
  const port = await freePort()
  const login = { username: 'zozi', credential: 'for this call' }
  const options = `-n --no-cli --listening-ip 127.0.0.1 --relay-ip 127.0.0.1 --listening-port ${port}
    --allow-loopback-peers --lt-cred-mech --realm zozi.test --no-tls --no-dtls --log-file stdout --pidfile /dev/null`
  const startRelay = () =>
    spawn(relay!, [...options.split(/\s+/), '--user', `${login.username}:${login.credential}`])
  let server = startRelay()
  try {
    const amelia = await openAs('amelia', thread('tom'))
    const tom = await openAs('tom', thread('tom'))
    await shutIn(amelia)
    await shutIn(tom)

    await amelia.getByTestId('action:call').click()
    await tom.getByLabel('Answer call').click()
    await enlarge(amelia)
    await expect(amelia.getByText('Connecting…')).toBeVisible()
    // Without a relay there is no connection, and both users are told.
    await expect(amelia.getByText('No connection to Tom Aldridge.')).toBeVisible()
    await expect(amelia.getByText('No connection', { exact: true })).toBeVisible()
    await amelia.getByTestId('action:leave-call').click()
    await tom.getByTestId('call-mini-view').hover()
    await tom.getByTestId('action:leave-call').click()

    sandbox.world.iceServers = [{ urls: `turn:127.0.0.1:${port}?transport=udp`, ...login }]
    await amelia.getByTestId('action:call').click()
    await tom.getByLabel('Answer call').click()
    await enlarge(amelia)
    await enlarge(tom)
    await expect.poll(() => moves(amelia, 'Tom Aldridge'), patiently).toBe(true)

    // All servers are down for a while, so that both pages call each other again at the same moment.
    const away = 10_000
    sandbox.faults.outage({ ms: away })
    server.kill('SIGKILL')
    await amelia.waitForTimeout(away)
    server = startRelay()
    await expect.poll(() => moves(amelia, 'Tom Aldridge'), patiently).toBe(true)
    await expect.poll(() => moves(tom, 'Amelia Forde'), patiently).toBe(true)
  } finally {
    server.kill()
  }
})

/** Starts a media server with one room and none of its other services. */
function startMediaServer(port: number) {
  const folder = mkdtempSync(join(tmpdir(), 'janus-'))
  const configure = (name: string, text: string) => writeFileSync(join(folder, `janus.${name}jcfg`), text)
  const without = (kind: string, names: string) =>
    `${kind}: { disable = "${names.replace(/\w+/g, 'libjanus_$&.so').replaceAll(' ', ',')}" }`
  configure(
    '',
    `general: { reclaim_session_timeout = 30 }
    ${without('plugins', 'audiobridge duktape echotest lua nosip recordplay sip streaming textroom videocall voicemail')}
    ${without('transports', 'http mqtt nanomsg pfunix rabbitmq')}`,
  )
  configure('transport.websockets.', `general: { ws = true, ws_port = ${port}, ws_ip = "127.0.0.1" }`)
  configure('plugin.videoroom.', 'room-1234: { publishers = 12, bitrate = 128000, require_pvtid = true }')
  const server = spawn(mediaServer!, ['-C', join(folder, 'janus.jcfg'), '-F', folder, '-o'])
  server.on('exit', () => rmSync(folder, { recursive: true }))
  return server
}

test('a call over a media server sends each picture once and survives its restart', async ({
  openAs,
  sandbox,
}) => {
  test.skip(!mediaServer, 'needs Janus')
  test.slow()
  const port = await freePort()
  let server = startMediaServer(port)
  try {
    sandbox.world.mediaRoom = `janus+ws://127.0.0.1:${port}/?room=1234`
    const amelia = await openAs('amelia', thread('tom'))
    const tom = await openAs('tom', thread('tom'))
    let breakLine = async () => {}
    await tom.routeWebSocket(/room=1234/, (page) => {
      const line = page.connectToServer()
      breakLine = async () => {
        await line.close()
        await page.close({ code: 3000 })
      }
    })
    await amelia.getByTestId('action:call').click()
    await tom.getByLabel('Answer call').click()
    await enlarge(amelia)
    await enlarge(tom)
    await expect.poll(() => moves(amelia, 'Tom Aldridge'), patiently).toBe(true)
    await expect.poll(() => moves(tom, 'Amelia Forde'), patiently).toBe(true)

    const picture = tile(amelia, 'Tom Aldridge').locator('video')
    await picture.evaluate((video) => (video.dataset.since = 'before'))
    await breakLine()
    await tom.getByTestId('action:microphone').click()
    await expect(tile(amelia, 'Tom Aldridge').getByLabel('Muted')).toBeVisible()
    await expect(picture).toHaveAttribute('data-since', 'before')

    server.kill()
    await new Promise((resolve) => server.on('exit', resolve))
    server = startMediaServer(port)
    await expect(picture.and(amelia.locator('[data-since]'))).toHaveCount(0, patiently)
    await expect.poll(() => moves(amelia, 'Tom Aldridge'), patiently).toBe(true)

    await tom.getByTestId('action:leave-call').click()
    await expect(tile(amelia, 'Tom Aldridge')).toHaveCount(0)
  } finally {
    server.kill()
  }
})
