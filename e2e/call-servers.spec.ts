import { spawn } from 'node:child_process'
import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import type { Page } from '@playwright/test'
import { onPath } from '../scripts/chromium'
import { moves } from './call-window'
import { expect, test, thread } from './fixtures'

/** The servers that a hospital runs for its calls, where they are installed. */

const relay = onPath('turnserver')

async function freePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  await new Promise((resolve) => server.close(resolve))
  return port
}

async function enlarge(page: Page) {
  await page.getByTestId('call-mini-view').hover()
  await page.getByTestId('action:call-size').click()
}

/** No address of the page's own network is of any use. */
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

test('a call between two closed networks goes over the relay', async ({ openAs, sandbox }) => {
  test.skip(!relay, 'needs coturn')
  const port = await freePort()
  const login = { username: 'zozi', credential: 'for this call' }
  const options = `-n --no-cli --listening-ip 127.0.0.1 --relay-ip 127.0.0.1 --listening-port ${port}
    --allow-loopback-peers --lt-cred-mech --realm zozi.test --no-tls --no-dtls --log-file stdout --pidfile /dev/null`
  const server = spawn(relay!, [...options.split(/\s+/), '--user', `${login.username}:${login.credential}`])
  try {
    const amelia = await openAs('amelia', thread('tom'))
    const tom = await openAs('tom', thread('tom'))
    await shutIn(amelia)
    await shutIn(tom)

    await amelia.getByTestId('action:call').click()
    await tom.getByLabel('Answer call').click()
    await enlarge(amelia)
    await expect(amelia.getByText('Connecting…')).toBeVisible()
    // Without a relay there is no way, and both hear of it.
    await expect(amelia.getByText('No connection to Tom Aldridge.')).toBeVisible({ timeout: 25_000 })
    await expect(amelia.getByText('No connection', { exact: true })).toBeVisible()
    await amelia.getByTestId('action:leave-call').click()
    await tom.getByTestId('call-mini-view').hover()
    await tom.getByTestId('action:leave-call').click()

    sandbox.world.iceServers = [{ urls: `turn:127.0.0.1:${port}?transport=udp`, ...login }]
    await amelia.getByTestId('action:call').click()
    await tom.getByLabel('Answer call').click()
    await enlarge(amelia)
    await expect.poll(() => moves(amelia, 'Tom Aldridge')).toBe(true)
  } finally {
    server.kill()
  }
})
