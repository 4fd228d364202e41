import { nextTick, reactive } from 'vue'
import { askServer } from '@/core/http'
import { perRoot } from '@/core/per-root'
import type { Envelope } from '@/core/protocol'
import type { PublicTeam } from '@/core/protocol/guests'
import type { LoadState } from '@/core/records/people'
import { useI18n, useI18nActions } from '@/core/region'
import { rootMixin } from '@/core/root-mixin'
import type { GuestRoot } from '../root'

/** A team as its public link shows it; the fields fill in when the server answers. */
export interface PublicTeamRecord extends Partial<Omit<PublicTeam, '_teamTypes'>> {
  team_uid: string
  _teamTypes: Partial<PublicTeam['_teamTypes']>
  _teamType: string
  _loginType: string
  _caseType: PublicTeam['_caseType']
  _loadState: LoadState
  /** The server could not be asked: that says nothing about the team. */
  isUnreachable?: boolean
}

export interface PublicTeamsStore {
  /** The team of the address. */
  currentTeamPublic: PublicTeamRecord | null
  /** Settles when the server has answered about it, or has failed to. */
  currentTeamAnswer: Promise<unknown>
  /** The record at once. The group says through which link, and so what the team asks for there. */
  knownTeamPublic(team_uid: string, group_uid?: string, force?: boolean): PublicTeamRecord
  /** Asks again about the team of the address. */
  refreshCurrentTeam(): void
  /** Whether the server has said what it knows of that team; where it could not, it is asked once more. */
  isCurrentTeamKnown(): Promise<boolean>
  /** The page turns to the region that holds the team; the core signs out who belongs to the other one. */
  followTeamRegion(): Promise<void>
}

/** What the link decides, and not the team. */
const ofLink = { _loginType: '', _caseType: '', caseContact: undefined } as const

const patience = 10_000
const pause = 5000

const stateOf = perRoot(() => ({
  teams: new Map<string, PublicTeamRecord>(),
  /** What was asked last about a team; older answers are dropped. */
  asked: new Map<string, Promise<void>>(),
}))

async function ask(root: GuestRoot, team: PublicTeamRecord, isNewest: () => boolean, group_uid?: string) {
  const parts = [team.team_uid, group_uid].filter((part) => !!part).map((part) => encodeURIComponent(part!))
  const answer = askServer<Envelope<PublicTeam>>(
    `${root.config.apiHost}/api/guest-team-public/${parts.join('/')}`,
  )
  try {
    const tooLate = new Promise<never>((_, reject) => setTimeout(reject, patience, new Error('No answer')))
    const { ok, status, body } = await Promise.race([answer, tooLate])
    if (status >= 500) throw new Error(`Status ${status}`)
    if (!isNewest()) return
    const isFound = ok && !!body.data
    Object.assign(team, ofLink, isFound && body.data, { isUnreachable: false })
    team._loadState = isFound ? 'OK' : 'NOT_FOUND'
  } catch (failure) {
    console.warn('The team could not be asked for:', (failure as Error).message)
    if (!isNewest()) return
    // Of a team that is known, a bad line changes nothing.
    if (team._loadState === 'OK') return
    team.isUnreachable = true
    team._loadState = 'NOT_FOUND'
  }
}

export const publicTeamsMixin = rootMixin<PublicTeamsStore, GuestRoot>()({
  ofPage: () => ({ currentTeamPublic: null, currentTeamAnswer: Promise.resolve() }),

  created() {
    // At once: the start of the page waits for the answer.
    this.$watch('$route.path', () => this.refreshCurrentTeam(), { flush: 'sync' })
    // Nobody tells guests when the team changes its hours, or takes no new chats any more. What is asked already is
    // not asked anew: the page waits for it.
    const askAgain = () => {
      if (this.currentTeamPublic?._loadState !== 'LOAD') this.refreshCurrentTeam()
    }
    window.addEventListener('online', askAgain)
    this.when(this, 'connected', askAgain)
    document.addEventListener('visibilitychange', () => document.hidden || askAgain())
    // Before somebody has signed in, no connection tells that the line is back.
    this.$watch(
      () => this.currentTeamPublic?.isUnreachable,
      (isUnreachable, _, onCleanup) => {
        if (!isUnreachable) return
        const asking = setInterval(askAgain, pause)
        onCleanup(() => clearInterval(asking))
      },
    )
  },

  methods: {
    knownTeamPublic(team_uid, group_uid, force) {
      const { teams } = stateOf(this)
      const known = teams.get(team_uid)
      if (known && !force) return known
      const team: PublicTeamRecord =
        known ?? reactive({ team_uid, _teamTypes: {}, _teamType: '', ...ofLink, _loadState: 'LOAD' })
      teams.set(team_uid, team)
      const { asked } = stateOf(this)
      const answer: Promise<void> = ask(this, team, () => asked.get(team_uid) === answer, group_uid)
      asked.set(team_uid, answer)
      return team
    },

    refreshCurrentTeam() {
      const { team_uid, group_uid } = this.$route.params as Record<string, string>
      this.currentTeamPublic = team_uid ? this.knownTeamPublic(team_uid, group_uid, true) : null
      this.currentTeamAnswer = Promise.resolve(stateOf(this).asked.get(team_uid ?? ''))
      void this.currentTeamAnswer.then(() => {
        // A session that is still to be restored belongs to the region of the last visit.
        if (this.isInitialized) void this.followTeamRegion()
      })
    },

    async isCurrentTeamKnown() {
      await this.currentTeamAnswer
      if (this.currentTeamPublic?.isUnreachable) this.refreshCurrentTeam()
      await this.currentTeamAnswer
      return !this.currentTeamPublic?.isUnreachable
    },

    async followTeamRegion() {
      const region = this.currentTeamPublic?.region
      if (!region || region === useI18n().appRegion.value) return
      const hasLeft = this.userObj.token
        ? new Promise<void>((resolve) => this.$watch('userObj.token', () => resolve(), { once: true }))
        : nextTick()
      await useI18nActions(this.config).setRegion(region)
      await hasLeft
    },
  },
})
