/*
 * Loads the messages of one user, lets the page settle, then cuts its connection and watches for
 * five seconds what it asks for. The requests are counted by a hook on the sandbox, the bytes by
 * the line in between. Both counts begin right before the cut, so the first load stays out of
 * them.
 */
import { chromium } from '@playwright/test'
import { storedSession } from '../e2e/stored-session'
import { personUid } from '../sandbox/account/people'
import type { Sandbox } from '../sandbox/server'
import type { MainRoot } from '../src/core/root'
import { chromiumArgs, chromiumPath } from './chromium'
import { slowLine } from './slow-line'

const amelia = personUid('amelia')

/**
 * Measures what a page requests from a restarted server in the first seconds, and how much it receives (KB).
 */
export async function measureReconnect({ site, sandbox }: { site: number; sandbox: Sandbox }) {
  // This line is too fast to slow anything down. It is there because it counts bytes.
  const server = await slowLine(sandbox.port, { roundTrip: 1, megabits: 1000 })
  const browser = await chromium.launch({
    executablePath: chromiumPath(),
    args: chromiumArgs(site, server.port),
  })
  const context = await browser.newContext({
    viewport: { width: 1440, height: 900 },
    storageState: storedSession(sandbox.world, amelia),
  })
  const page = await context.newPage()
  await page.goto('http://localhost:6001/messages')
  await page.waitForFunction(
    (colleagues) => {
      type Mounted = Element & { _vnode?: { component: { proxy: MainRoot } } }
      const root = document.querySelector<Mounted>('#app')?._vnode?.component.proxy
      return root && root.myContacts.length >= colleagues
    },
    sandbox.world.contacts.get(amelia)!.size * 0.9,
  )
  await page.waitForTimeout(3000)

  let requests = 0
  sandbox.onRequest = () => requests++
  const before = server.brought()
  // In WebSocket, 1006 stands for a connection that ended without a closing handshake.
  sandbox.faults.drop({ code: 1006 })
  await page.waitForTimeout(5000)
  sandbox.onRequest = undefined
  const kilobytes = (server.brought() - before) / 1024
  await browser.close()
  server.close()
  return { requests, kilobytes }
}
