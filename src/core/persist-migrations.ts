import { PersistTool, persist } from './persist'

/** Entries of older versions of the client, whose names carried no prefix. */
const unprefixed = new PersistTool()

/** Moves an entry from its old name to its current one. The old one stays if the new one can't be written. */
export function persistPatch(
  oldKey: string,
  newKey: string,
  store: PersistTool,
  storage: Storage = localStorage,
  mode?: 'obfuscate',
): void {
  const oldName = store.fullKey(oldKey)?.slice(store.options.prefix.length)
  const text = oldName && storage.getItem(oldName)
  if (!oldName || typeof text !== 'string') return
  const target = mode === 'obfuscate' ? store.obfuscation : store
  if (target.setItem(newKey, text, { localStorage: storage })) storage.removeItem(oldName)
}

interface OldUser {
  user_uid?: string
  user_attr?: object
  token?: string
  approved?: boolean
  validated?: boolean
  registrationStatus?: string
}

/** Turns the sign-in of the oldest versions into the stored session. */
function moveOldestSession(): void {
  const names = ['_qox__userObj', '_qox__microsoftTeamsUserObj', '_qox__userDeviceId'] as const
  const user = unprefixed.getItem<OldUser>(names[0], {})
  const { aadObjId } = unprefixed.getItem<{ aadObjId?: string }>(names[1], {})
  const deviceId = unprefixed.getItem<string>(names[2], null, { raw: true })

  const { user_uid, user_attr } = user
  const kept = (['token', 'approved', 'validated', 'registrationStatus'] as const).filter((key) => user[key])
  const session = {
    ...(user_uid && {
      userObj: { user_uid, user_attr, ...Object.fromEntries(kept.map((key) => [key, user[key]])) },
    }),
    ...(aadObjId && { aadObjId }),
    ...(deviceId && { deviceId }),
  }
  const isMoved = !Object.keys(session).length || persist.obfuscation.setItem('lastLogin', session)
  if (isMoved) for (const name of names) unprefixed.removeItem(name)
}

let isGeneralDone = false
let isUserDone = false

/** Runs once a page, before the first stored value is read. */
export function patchGeneralData(): void {
  if (isGeneralDone) return
  moveOldestSession()
  unprefixed.removeItem('_lastScreen')
  persistPatch('_guestLoginCreds', 'guestLoginCreds', persist, localStorage, 'obfuscate')
  const renamed = {
    'last-known-hash': 'lastHash',
    dangerAllowPhoneWebApp: 'qe:dangerAllowPhoneWebApp',
    force_host: 'qe:forceHost',
    qeForceMount: 'qe:forceMount',
    'qe:fakeSafeArea': 'qe:fakeSafeArea',
    qeInspector: 'qe:inspector',
  }
  for (const [oldKey, newKey] of Object.entries(renamed)) persistPatch(oldKey, newKey, persist)
  new PersistTool({ prefix: '_linkPreviewCache' }).clearItems()
  isGeneralDone = true
}

/** Runs once a page, when the store of the signed-in user is bound. */
export function patchUserData(): void {
  if (isUserDone) return
  const renamed = {
    dns: 'dns',
    _darkMode: 'darkMode',
    _overviewStore: 'overviewStore',
    _panelCollapsed: 'panelCollapsed',
    _desktopMenu: 'menu',
  }
  const scrambled = {
    _apn_: 'apn',
    _orgDraft: 'orgDraft',
    _patientDraft: 'patientDraft',
    _teamDraft: 'teamDraft',
  }
  for (const [oldKey, newKey] of Object.entries(renamed)) persistPatch(oldKey, newKey, persist.user)
  for (const [oldKey, newKey] of Object.entries(scrambled))
    persistPatch(oldKey, newKey, persist.user, localStorage, 'obfuscate')
  isUserDone = true
}
