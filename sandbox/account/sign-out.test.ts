import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { App } from 'vue'
import { createApp } from 'vue'
import { WebSocket } from 'ws'
import { createRootMixins } from '../../src/app/root-mixins'
import { createTestRouter } from '../../src/app/test-router'
import { buildInfo } from '../../src/core/build-info'
import type { MainRoot } from '../../src/core/root'
import { readStoredSession } from '../../src/core/stored-session'
import type {} from '../../src/shared/frame/global'
import { ToasterPlugin } from '../../src/shared/frame/notifications/toaster'
import type { Sandbox } from '../server'
import { startSandbox } from '../server'
import { uidOf } from '../uid'

let sandbox: Sandbox
let app: App

beforeEach(async () => {
  vi.stubGlobal('WebSocket', WebSocket)
  for (const kind of ['log', 'warn'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
  sandbox = await startSandbox({ port: 0, quiet: true })
})
afterEach(() => {
  app.unmount()
  return sandbox.close()
})

/** Mounts the main app's root store without screens. */
async function openPage() {
  const host = `http://localhost:${sandbox.port}`
  const addresses = { host, apiHost: host, actualHost: host, staticHost: host, isProdHost: false }
  const config = { ...addresses, buildInfo, initPath: '/', workerFile: '', purgeOnInit: false }
  const router = createTestRouter()
  app = createApp({ mixins: createRootMixins(config), render: () => null })
  const root = app.use(ToasterPlugin).use(router).mount(document.createElement('div')) as unknown as MainRoot
  await router.isReady()
  return root
}

/** State that depends on the connection or the route, not on the user. */
const ofPage = ['yarv', 'wsConnected', 'registeredWhens', 'ready', 'globalSearchStore', 'mobileNavStore']

const stateOf = (root: MainRoot) =>
  new Map(
    Object.entries(root.$.data).flatMap(([name, value]) =>
      ofPage.includes(name) ? [] : [[name, JSON.stringify(value)]],
    ),
  )

test('emptying the stores keeps the signed-in user, and signing out removes everything', async () => {
  const root = await openPage()
  const atFirst = stateOf(root)
  const filled = () =>
    [...stateOf(root)].flatMap(([name, state]) => (state === atFirst.get(name) ? [] : name))

  await root.loginUser({ email: 'amelia@zozi.example', password: 'harbourside' })
  await vi.waitFor(() => expect(root.myTeams.length * root.myOrgs.length).toBeGreaterThan(0), 10_000)
  const [{ team_uid }, { org_uid }] = [root.myTeams[0]!, root.myOrgs[0]!]
  const group_uid = uidOf('group:ward-7b')
  void root.getMyChatGroups({ filters: {} })
  void root.getMyPatients({ filters: {} })
  root.groupMessages(group_uid)
  root.teamMessages(team_uid)
  root.knownFiles(group_uid)
  root.knownOrgPatients(org_uid, {})
  root.preloadTeamObj = root.knownTeam(team_uid)
  root.messagesFilterObj.textFind = 'Finchley'
  const loaded = [
    'chatThreadMessageStore',
    'filesObjStore',
    'knownUserStore',
    'orgPatientStore',
    'patientObjStore',
    'teamThreadMessageStore',
    'unreads',
    'userSettingsStore',
  ]
  await vi.waitFor(() => expect(filled()).toEqual(expect.arrayContaining(loaded)), 10_000)

  root.cleanLocal(true)
  expect(filled()).toEqual(['userObjStore', 'userLocationsStore', 'userAttrStore', 'lastLogin'])
  expect(readStoredSession()?.userObj?.token).toBe(root.userObj.token)

  await root.userLogout()
  expect(filled()).toEqual([])
})
