import { toRaw } from 'vue'
import { addRootClass, removeRootClass } from '../document-root'
import type { MsTeamsContext } from '../ms-teams'
import { getMsTeamsContext, msTeamsHost } from '../ms-teams'
import { perRoot, stayAt } from '../per-root'
import { persist } from '../persist'
import { loadOnConnection } from '../persevere'
import type { Envelope, PushHandlers } from '../protocol'
import type { SessionPushes } from '../protocol/session'
import type {
  OwnUser,
  StoredSession,
  UserAttr,
  UserIdentity,
  UserLocation,
  UserSettings,
} from '../records/own-user'
import { askFor, sendChange, takePush } from '../pushed'
import { joinNames } from '../records/people'
import { isSame } from '../plain'
import type { Root } from '../root'
import { forgetUser, rootMixin } from '../root-mixin'
import { keepRegion, useI18nActions } from '../region'
import { readStoredSession, writeStoredSession } from '../stored-session'
import type { AccountStore } from './account'
import { _account } from './account'

export interface FeatureScope {
  org_uid?: string | null
  team_uid?: string | null
}

/** The signed-in user: record, attributes, settings and session. */
export interface UserStore extends OwnUserStore, AccountStore {}

interface OwnUserStore extends PushHandlers<SessionPushes> {
  userObjStore: OwnUser
  userLocationsStore: UserLocation[]
  userAttrStore: UserAttr
  userSettingsStore: UserSettings
  /** The stored session has been restored. */
  isInitialized: boolean
  isMicrosoftTeams: boolean
  msTeamsContext: MsTeamsContext | null
  /** The traces of this user are uploaded. */
  userTrace: boolean
  lastLogin: StoredSession | null

  /** A copy of the user's record, empty while no user is signed in. */
  readonly userObj: OwnUser
  readonly userAttr: UserAttr
  readonly userSettings: UserSettings
  readonly userIsValidated: boolean
  readonly regoComplete: boolean
  readonly userHasEmailPasswordAuth: UserIdentity | false
  readonly hideChatLogs: boolean

  /** Merges the fields into the own user, keeps the session and connects. `source` only names the caller. */
  setUserObj(user: OwnUser, source?: string): void
  /** Signs in with the session that is stored in this browser. */
  takeStoredSession(): void
  updateUserAttrStore(attributes?: Partial<UserAttr>): void
  /** With the key "feature", adds the word to the list of features. */
  userAttrAdd(key: string, value: unknown): Promise<Envelope>
  userAttrRemove(key: string, value?: unknown): Promise<Envelope>
  syncUserObj(): Promise<Envelope>
  userSettingsSync(): Promise<Envelope>
  updateUserSettings(settings: Partial<UserSettings>): Promise<Envelope>
  userAzureBotSync(): Promise<void>
  /** Whether the user has one of the features, personally or through the organisation or team. */
  hasFeatureAccess(identifiers: string | string[], scope?: FeatureScope): boolean
  /** Empties every store of the root. With `keepUser`, the user stays signed in. */
  cleanLocal(keepUser?: boolean): void
  listenMicrosoftThemeChanges(): void
}

const clone = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T

function restoreSession(root: Root) {
  root.takeStoredSession()
  if (!root.userObj.token) root.trigger('no-credentials')
  root.isInitialized = true
  root.trigger('initialized')
}

/** Signs out when another tab signs out or signs another user in, because a browser has one user. */
function followOtherTabs(root: Root) {
  persist.on('lastLogin', () => {
    const { token, user_uid } = readStoredSession()?.userObj ?? {}
    if (!root.userObj.token || (token && user_uid === root.userObj.user_uid)) return
    void root.postUserLogout(token ? 'somebody else signed in' : 'signed out in another tab')
  })
}

async function detectMsTeams(root: Root) {
  const isFramed = window.self !== window.top
  root.msTeamsContext = isFramed ? await getMsTeamsContext() : null
  if (!root.msTeamsContext) return addRootClass('zozi-primary')
  root.isMicrosoftTeams = root.msTeamsContext.isTeams
  if (root.isMicrosoftTeams) addRootClass('is-ms')
  root.listenMicrosoftThemeChanges()
  await root.userAzureBotSync()
}

const withFeatures = (attributes?: Partial<UserAttr>): UserAttr => ({
  ...attributes,
  features: attributes?.features ?? [],
})

/** Shows a changed attribute at once, and takes it back when the server refuses. */
async function changeAttribute(root: Root, key: string, value: unknown, request: () => Promise<Envelope>) {
  const isHere = stayAt(root)
  const show = (shown: unknown) => root.updateUserAttrStore({ ...toRaw(root.userAttrStore), [key]: shown })
  const before = toRaw(root.userAttrStore)[key]
  show(value)
  const reply = await request()
  if (reply.error && isHere() && toRaw(root.userAttrStore)[key] === value) show(before)
  return reply
}

/** The running profile requests, by session token: several callers ask for it at each start. */
const profileLoads = perRoot(() => new Map<string | undefined, Promise<Envelope>>())

async function loadProfile(root: Root): Promise<Envelope> {
  const before = toRaw(root.userObjStore)
  const { data, error } = await root.wsApi('my-profile')
  if (!data) return { error }
  if (data.deactivated) {
    const reply = await root.wsApi('reactivate-user', false)
    data.deactivated = !!reply.error
  }
  const now = toRaw(root.userObjStore)
  // The user has signed out or changed meanwhile.
  if (now.token !== before.token) return {}
  // Skips fields that have changed since the request, because they are newer than the answer.
  const isCurrent = (field: string) => now[field as keyof OwnUser] === before[field as keyof OwnUser]
  const current = Object.entries(data).filter(([field]) => isCurrent(field))
  root.setUserObj(Object.fromEntries(current), 'syncUserObj')
  root.trigger('user-obj-ready')
  return {}
}

const isFeatureWord = (key: string, word: unknown): word is string =>
  (key === 'feature' || key === 'features') && !!word

export const _user = rootMixin<OwnUserStore>()({
  mixins: [_account],

  ofPage: () => ({ isInitialized: false, isMicrosoftTeams: false, msTeamsContext: null }),
  ofUser: () => ({
    userObjStore: {},
    userLocationsStore: [],
    userAttrStore: { features: [] },
    userTrace: false,
    lastLogin: null,
    userSettingsStore: {},
  }),

  computed: {
    userObj() {
      const { token, is_guest, title_name, first_name, last_name } = this.userObjStore
      if (!token && !is_guest) return {}
      return {
        ...clone(this.userObjStore),
        locations: clone(this.userLocationsStore),
        fullName: joinNames(title_name, first_name, last_name),
      }
    },
    userAttr() {
      return this.userAttrStore
    },
    userSettings() {
      return clone(this.userSettingsStore)
    },
    userIsValidated() {
      return !!this.userObj.validated
    },
    regoComplete() {
      return this.userObj.registrationStatus?.completed ?? false
    },
    userHasEmailPasswordAuth() {
      return this.userObj.user_identifiers?.find(({ auth_type }) => auth_type === 'email_password') ?? false
    },
    hideChatLogs() {
      return ['Team-Chat', 'Team-Index'].includes(String(this.$route.name)) && !!this.userAttr.hide_team_logs
    },
  },

  created() {
    this.lastLogin = readStoredSession()
    this.$watch(
      () => this.lastLogin,
      (session, before) => {
        // Signing out removes the stored session by itself.
        if (!session) return
        // A new session is valid only in its region, and another tab may have stored a different one.
        if (session.userObj?.token !== before?.userObj?.token) keepRegion()
        writeStoredSession(session, before)
      },
      { flush: 'sync' },
    )
    this.when(this, 'router-ready', () => restoreSession(this))
    loadOnConnection(this, () => this.syncUserObj())
    loadOnConnection(this, () => this.userSettingsSync())
    followOtherTabs(this)
    void detectMsTeams(this)
  },

  methods: {
    setUserObj(user) {
      const before = toRaw(this.userObjStore)
      const merged: OwnUser = { ...before, ...user }
      merged.user_attr = withFeatures(merged.user_attr)
      // Replaced only when something has changed, because nearly every view reads it.
      if (!isSame(merged, before)) {
        this.userObjStore = merged
        this.userLocationsStore = merged.locations ?? []
        this.updateUserAttrStore(merged.user_attr)
      }

      const { user_uid, token, approved, validated, registrationStatus, user_attr } = this.userObj
      const { userObj: _, ...session } = toRaw(this.lastLogin) ?? {}
      this.lastLogin =
        user_uid && token
          ? { ...session, userObj: { user_uid, token, approved, validated, registrationStatus, user_attr } }
          : session

      // Also when the server has renewed the token: an open socket still serves the old one.
      if (token && !this.yarv?.isAccepted) this.wsConnect('setUserObj', 0)
    },

    takeStoredSession() {
      const stored = readStoredSession()
      if (!stored?.userObj?.token) return
      void useI18nActions(this.config).checkRegion(true)
      this.lastLogin = stored
      this.setUserObj(stored.userObj, 'stored')
      this.trigger('login-success')
    },

    updateUserAttrStore(attributes) {
      const all = withFeatures(attributes)
      this.userAttrStore = all
      this.userObjStore = { ...toRaw(this.userObjStore), user_attr: all }
    },

    async userAttrAdd(key, value) {
      if (isFeatureWord(key, value)) {
        const { features } = toRaw(this.userAttrStore)
        if (features.includes(value)) return {}
        key = 'features'
        value = [...features, value]
      }
      return changeAttribute(this, key, value, () => this.wsApi('user-put-user-attr', { key, value }))
    },

    async userAttrRemove(key, value) {
      if (!isFeatureWord(key, value))
        return changeAttribute(this, key, undefined, () => this.wsApi('user-remove-user-attr', { key }))
      const features = toRaw(this.userAttrStore).features.filter((word) => word !== value)
      return changeAttribute(this, 'features', features, () =>
        this.wsApi('user-put-user-attr', { key: 'features', value: features }),
      )
    },

    async syncUserObj() {
      const { token } = this.userObjStore
      const loading = profileLoads(this)
      if (!loading.has(token))
        loading.set(
          token,
          loadProfile(this).finally(() => loading.delete(token)),
        )
      return loading.get(token)!
    },

    async userSettingsSync() {
      const { reply, isOvertaken } = await askFor(this, 'settings', () => this.wsApi('user-settings'))
      // A push holds only the settings that have changed, so all are loaded again.
      if (isOvertaken('own')) return this.userSettingsSync()
      if (reply.data && !isSame(reply.data, this.userSettingsStore)) this.userSettingsStore = reply.data
      return reply
    },

    async updateUserSettings(settings) {
      if (!settings || typeof settings !== 'object') return { error: 'No settings supplied' }
      return sendChange(
        this,
        () => this.userSettingsStore,
        () => this.wsApi('update-user-settings', settings),
        () => takePush(this, 'user-settings-update', settings),
      )
    },

    async userAzureBotSync() {
      const host = msTeamsHost()
      if (!this.isMicrosoftTeams || !host) return
      try {
        const token = await host.authentication.getAuthToken()
        await this.wsApi('user-azure-bot-sync', { user: this.msTeamsContext?.user, token })
      } catch (failure) {
        console.warn('Microsoft Teams gives no token:', failure)
      }
    },

    hasFeatureAccess(identifiers, { org_uid, team_uid } = {}) {
      const { features = [], user_uid } = this.userObj
      const wanted = [identifiers].flat()
      return features.some(
        (feature) =>
          wanted.includes(feature.identifier) &&
          ((!!org_uid && feature.org_uid === org_uid) ||
            (!!team_uid && feature.team_uid === team_uid) ||
            (!!user_uid && feature.user_uid === user_uid)),
      )
    },

    cleanLocal(keepUser) {
      const { userObjStore, userLocationsStore, userAttrStore, userTrace, lastLogin } = this
      const user = { userObjStore, userLocationsStore, userAttrStore, userTrace, lastLogin }
      forgetUser(this, keepUser ? user : {})
    },

    listenMicrosoftThemeChanges() {
      const follow = (theme?: string) =>
        theme === 'default' ? removeRootClass('dark-mode') : addRootClass('dark-mode')
      follow(this.msTeamsContext?.theme)
      msTeamsHost()?.app.registerOnThemeChangeHandler(follow)
    },

    'on-sessions-expired'(tokens) {
      const { token } = this.userObj
      if (token && tokens.includes(token)) void this.postUserLogout('session expired')
    },

    'on-update-user'(user) {
      this.setUserObj(user, 'on-update-user')
      const isTraced = !!user.features?.some(({ identifier }) => identifier === 'TRACE_EVENTS')
      if (isTraced === this.userTrace) return
      this.userTrace = isTraced
      this.enableEventTraces(isTraced, 'on-update-user', user)
    },

    'on-user-settings-update'(changes) {
      this.userSettingsStore = { ...toRaw(this.userSettingsStore), ...changes }
    },
  },
})
