import { unique } from '@/core/list'
import type { ChatGroupCursor } from '@/core/protocol/messages'
import type { CaseRecord } from '@/core/records/cases'
import { ChatThreadGroups } from '@/core/records/messages'
import { rootMixin } from '@/core/root-mixin'
import type { CaseThread } from '@/core/store/chat-lists'
import type { GuestRoot } from '../root'
import type { PublicTeamRecord } from './public-teams'

/** A chat of the guest with a team. */
export interface GuestThread extends CaseThread {
  _caseObj: CaseRecord
  _routePath: string
  _teamPublic: PublicTeamRecord
}

/** The guest's chats, and what the menu shows of them. */
export interface GuestChatsStore {
  showMenu: boolean
  /** Which chats the menu lists. */
  casesStateSlug: ChatState
  /** The form that starts a chat is open. */
  createCaseModalOpen: boolean
  /** The lists that could not be loaded. */
  refusedChats: ChatState[]
  /** Where the loaded closed chats end; null if there are no more. */
  closedChatsEnd: Partial<ChatGroupCursor> | null

  /** Whether the page requires the guest to sign in first. */
  readonly authRequired: boolean
  readonly hideClosedGuestCases: boolean
  /** Newest last message first. */
  readonly guestThreadsRaw: GuestThread[]
  readonly guestThreadsOpen: GuestThread[]
  readonly guestThreadsClosed: GuestThread[]
  readonly guestThreadsDisplay: GuestThread[]
  readonly openCaseBadgeCount: number
  readonly closedCaseBadgeCount: number
  /** The number of unread chats for the menu and the window, without hidden chats. */
  readonly unreadNotifyNumber: number
  readonly unreadGroupUids: string[]

  /** Loads all open chats, because they are counted, or the next page of the closed ones. */
  loadGuestChats(state: ChatState): Promise<void>
}

type ChatState = 'OPEN' | 'CLOSED'

export const guestChatsMixin = rootMixin<GuestChatsStore, GuestRoot>()({
  ofUser: () => ({
    showMenu: false,
    casesStateSlug: 'OPEN',
    createCaseModalOpen: false,
    refusedChats: [],
    closedChatsEnd: {},
  }),

  computed: {
    authRequired() {
      return !!this.$route.meta.authedRoute && !this.userObj.token
    },

    hideClosedGuestCases() {
      const { _loadState, hide_closed_guest_cases } = this.currentTeamPublic ?? {}
      return _loadState === 'OK' && !!hide_closed_guest_cases
    },

    guestThreadsRaw() {
      return this.allCaseThreads.flatMap((thread) => {
        const { original_guest_case_key: key, group_uid, cases } = thread
        const team_uid = key?.split(':')[0]
        const _caseObj = cases.find((one) => one.team_uid === team_uid)
        if (!team_uid || !_caseObj) return []
        const _teamPublic = this.knownTeamPublic(team_uid, group_uid)
        return { ...thread, _caseObj, _routePath: `/chat/${team_uid}/${group_uid}`, _teamPublic }
      })
    },

    guestThreadsOpen() {
      return this.guestThreadsRaw.filter(({ case_state }) => case_state !== 'CLOSED')
    },

    guestThreadsClosed() {
      if (this.hideClosedGuestCases) return []
      return this.guestThreadsRaw.filter(({ case_state }) => case_state === 'CLOSED')
    },

    guestThreadsDisplay() {
      return this.casesStateSlug === 'CLOSED' ? this.guestThreadsClosed : this.guestThreadsOpen
    },

    openCaseBadgeCount() {
      const { guest } = this.unreads.cases
      return this.guestThreadsOpen.filter(({ group_uid }) => guest.includes(group_uid)).length
    },

    closedCaseBadgeCount() {
      const { guest } = this.unreads.cases
      return this.guestThreadsClosed.filter(({ group_uid }) => guest.includes(group_uid)).length
    },

    unreadNotifyNumber() {
      return this.openCaseBadgeCount + this.closedCaseBadgeCount
    },

    unreadGroupUids() {
      const { cases, teamCases } = this.unreads
      const groups = teamCases.all.flatMap((key) => this.knownCase(key).group_uid ?? [])
      return unique([...cases.all, ...groups])
    },
  },

  watch: {
    guestThreadsClosed(this: GuestRoot, threads: GuestThread[], before: GuestThread[]) {
      if (!threads.length && (before.length || this.hideClosedGuestCases)) this.casesStateSlug = 'OPEN'
    },
  },

  created() {
    this.when(this, 'connected', () => {
      this.closedChatsEnd = {}
      void this.loadGuestChats('OPEN')
      if (this.casesStateSlug === 'CLOSED') void this.loadGuestChats('CLOSED')
    })
    // Loads all unread chats for their count. Closed ones are otherwise loaded only for the menu.
    this.$watch(
      () => this.wsReady('my-chat-groups') && this.unreads.cases.guest,
      (unread) => {
        const groups = ChatThreadGroups(this.chatThreadGroupsStore)
        if (unread) void this.getKnownChatGroups(unread.filter((group_uid) => !groups.has(group_uid)))
      },
    )
  },

  methods: {
    async loadGuestChats(state) {
      const { user_uid } = this.userObj
      const isOpen = state === 'OPEN'
      let from = isOpen ? {} : this.closedChatsEnd
      this.refusedChats = this.refusedChats.filter((one) => one !== state)
      while (from) {
        const olderThan = Object.keys(from).length ? from : undefined
        const page = await this.getMyCaseGroups({ filters: { state: [state], olderThan } })
        if (this.userObj.user_uid !== user_uid) return
        if (page.error) return void this.refusedChats.push(state)
        from = page.hasMore ? page.lastLoaded : null
        if (isOpen) continue
        this.closedChatsEnd = from
        return
      }
    },
  },
})
