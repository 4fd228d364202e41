import { nextTick, reactive } from 'vue'
import { askServer } from '@/core/http'
import { perRoot } from '@/core/per-root'
import type { Envelope } from '@/core/protocol'
import type { PublicTeam } from '@/core/protocol/guests'
import type { LoadState } from '@/core/records/people'
import { useI18n, useI18nActions } from '@/core/region'
import { rootMixin } from '@/core/root-mixin'
import type { GuestRoot } from '../root'

/** A team as its public link shows it. Most fields are missing until the server has answered. */
export interface PublicTeamRecord extends Partial<Omit<PublicTeam, '_teamTypes'>> {
  team_uid: string
  _teamTypes: Partial<PublicTeam['_teamTypes']>
  _teamType: string
  _loginType: string
  _caseType: PublicTeam['_caseType']
  _loadState: LoadState
  /** The server did not answer, so the team may exist. */
  isUnreachable?: boolean
}

export interface PublicTeamsStore {
  /** The team of the address. */
  currentTeamPublic: PublicTeamRecord | null
  /** Resolves when the request for that team has ended, with or without an answer. */
  currentTeamAnswer: Promise<unknown>
  /** Gives the team's record at once, then loads it. What it asks for depends on the link of `group_uid`. */
  knownTeamPublic(team_uid: string, group_uid?: string, force?: boolean): PublicTeamRecord
  /** Loads the team of the address again. */
  refreshCurrentTeam(): void
  /** Whether the server has answered about that team. Asks once more if it has not. */
  isCurrentTeamKnown(): Promise<boolean>
  /** Changes to the team's region. The core signs out users of the other region. */
  followTeamRegion(): Promise<void>
}

/** Fields that depend on the link, not on the team. */
const ofLink = { _loginType: '', _caseType: '', caseContact: undefined } as const

const patience = 10_000
const pause = 5000

const stateOf = perRoot(() => ({
  teams: new Map<string, PublicTeamRecord>(),
  /** The latest request for each team; answers to older ones are ignored. */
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
    // Keeps a team that is known already.
    if (team._loadState === 'OK') return
    team.isUnreachable = true
    team._loadState = 'NOT_FOUND'
  }
}

export const publicTeamsMixin = rootMixin<PublicTeamsStore, GuestRoot>()({
  ofPage: () => ({ currentTeamPublic: null, currentTeamAnswer: Promise.resolve() }),

  created() {
    // Synchronous, because the start of the page waits for `currentTeamAnswer`.
    this.$watch('$route.path', () => this.refreshCurrentTeam(), { flush: 'sync' })
    // Loads the team again, because the server pushes no changes of it. Does not replace a running request,
    // because the page waits for its reply.
    const askAgain = () => {
      if (this.currentTeamPublic?._loadState !== 'LOAD') this.refreshCurrentTeam()
    }
    window.addEventListener('online', askAgain)
    this.when(this, 'connected', askAgain)
    document.addEventListener('visibilitychange', () => document.hidden || askAgain())
    // Repeats failed requests at intervals, because there is no "connected" event before the guest signs in.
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
        // Keeps the region during the start, because the stored session belongs to that of the last visit.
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
