import { toRaw } from 'vue'
import { loadOnConnection } from '../persevere'
import type { Envelope, PushHandlers } from '../protocol'
import type { PushTargetDevice, UnreadPushes, Unreads } from '../protocol/unreads'
import type { KnownOrg } from '../records/orgs'
import { isColleague } from '../records/orgs'
import type { KnownTeam } from '../records/teams'
import { isInTeam, takesPart } from '../records/teams'
import { isSame } from '../plain'
import { rootMixin } from '../root-mixin'
import { wait } from '../wait'

/** Unread sets and counts, and the registration for notifications. */
export interface UnreadsStore extends PushHandlers<UnreadPushes> {
  /** Replaced as a whole when something in it changes. */
  unreads: Unreads
  /** Milliseconds until the next attempt to register for push messages. */
  pushRegistrationTimeout: number
  /** The number on the badge of the app. */
  unreadNotifyNumber: number

  /** Asks for the unread sets, which arrive as a push. */
  getMyUnreads(): Promise<Envelope>
  /** Registers this device for push messages; given up after five attempts without a connection. */
  pushRegister(device: PushTargetDevice): Promise<void>
  /** Removes delivered push messages, as soon as there is a connection. */
  pushNotificationsClear(): void
  /** Whether the organisation wants attention. */
  getBinaryUnreadOrg(org: KnownOrg): 0 | 1
  /** Whether the team wants attention; in focus mode, only through its cases. */
  getBinaryUnreadTeam(team: KnownTeam): 0 | 1
  /** The keys of the team's unread cases. */
  getTeamCasesUnread(teamUid: string): string[]
}

export const emptyUnreads = (): Unreads => ({
  groups: { all: [], single: [], multi: [] },
  cases: {
    all: [],
    claimed: [],
    unclaimed: [],
    guest: [],
    incoming: [],
    incomingMyCases: [],
    incomingSendToMe: [],
  },
  teamCases: { all: [], claimed: [], to_action: [] },
  teams: [],
  patients: {
    unread: [],
    total: [],
    sharedPatients: [],
    incoming: [],
    myPatients: [],
    handovers: [],
    referrals: [],
  },
})

const firstPushRegistrationTimeout = 100

const joinRequests = ({ members }: { members: { level: string }[] }) =>
  members.filter((member) => member.level === 'PENDING_REQUEST').length

/** The description of this device, which arrives a moment after the page has loaded. */
const thisDevice = () => (globalThis as { device?: object }).device

export const _notifications = rootMixin<UnreadsStore>()({
  ofUser: () => ({ unreads: emptyUnreads(), pushRegistrationTimeout: firstPushRegistrationTimeout }),

  computed: {
    unreadNotifyNumber() {
      const { groups, patients, cases, teams } = this.unreads
      let count = groups.all.length + patients.total.length
      count += cases.all.length + this.unreadIncomingCasesCount + cases.incomingSendToMe.length

      const unreadTeams = new Set(teams)
      for (const team of this.myTeams) {
        if (team.myLevel === 'ADMIN') count += joinRequests(team)
        if (takesPart(team.myLevel) && unreadTeams.has(team.team_uid)) count++
      }
      for (const org of this.myOrgs) {
        if (org.level === 'ADMIN') count += joinRequests(org)
        if (isColleague(org) && org.unreadPosts) count++
      }
      return count
    },
  },

  watch: {
    unreadNotifyNumber(count: number) {
      this.trigger('unread-notifications', count)
    },
  },

  created() {
    loadOnConnection(this, () => this.getMyUnreads())
    // For debugging in the browser's console.
    Object.assign(window, { zoziUnreads: () => console.log(JSON.parse(JSON.stringify(this.unreads))) })
  },

  methods: {
    async getMyUnreads() {
      const reply = await this.wsApi('user-unreads')
      this.wsCompleted('user-unreads')
      return reply
    },

    async pushRegister(subscription) {
      while (this.pushRegistrationTimeout <= 3000) {
        await wait(this.pushRegistrationTimeout)
        const device = thisDevice()
        const { token } = this.userObj
        if (this.wsConnected && device && token) {
          void this.wsApi('push-register', { ...subscription, token, device }, true)
          break
        }
        this.pushRegistrationTimeout *= 2
      }
      this.pushRegistrationTimeout = firstPushRegistrationTimeout
    },

    pushNotificationsClear() {
      const { token } = this.userObj
      if (!this.wsConnected || !token) return this.when(this, 'connected', 'pushNotificationsClear')
      this.whenOff(this, 'connected', 'pushNotificationsClear')
      void this.wsApi('push-notifications-clear', { token }, true)
    },

    getBinaryUnreadOrg(org) {
      const belongs = org.isFollower || isColleague(org)
      const wantsAttention =
        org.level === 'PENDING_INVITE' ||
        (belongs && !!org.unreadPosts) ||
        (org.level === 'ADMIN' && joinRequests(org) > 0)
      return wantsAttention ? 1 : 0
    },

    getBinaryUnreadTeam(team) {
      if (!this.focusMode) {
        if (team.myLevel === 'PENDING_INVITE') return 1
        if (!isInTeam(team.myLevel)) return 0
        if (this.unreads.teams.includes(team.team_uid)) return 1
        if (team.myLevel === 'ADMIN' && joinRequests(team)) return 1
      }
      return this.getTeamCasesUnread(team.team_uid).length ? 1 : 0
    },

    getTeamCasesUnread(teamUid) {
      return this.unreads.teamCases.all.filter((key) => key.startsWith(teamUid))
    },

    'on-update-unreads'({ teamCases, ...sections }) {
      // Compares the raw object, because comparing thousands of reactive keys is slow.
      const old = toRaw(this.unreads)
      const next = {
        ...old,
        ...sections,
        ...(teamCases && {
          teamCases: Array.isArray(teamCases) ? { ...old.teamCases, all: teamCases } : teamCases,
        }),
      }
      if (!isSame(next, old)) this.unreads = next
    },

    'on-direct-notify'(notification) {
      this.trigger('incoming-notification', notification)
    },

    'on-push-notify'(notification) {
      this.trigger('incoming-push-notification', notification)
    },

    'on-reregister-push-service'(data) {
      this.trigger('reregister-push-service', data)
    },
  },
})
