import { command } from '../command'
import { LookUp } from '../look-up'
import { perUser, stayAt } from '../per-root'
import { insist, loadOnConnection } from '../persevere'
import type { DataOf, Envelope, PushHandlers, ReplyOf } from '../protocol'
import type { TeamPushes, TeamRecord } from '../protocol/teams'
import type { KnownTeam, TeamLabelList, TeamNotifications } from '../records/teams'
import { isInTeam, KnownTeams, takesPart, TeamLabels } from '../records/teams'
import { askFor, sendChange, takePush } from '../pushed'
import { rootMixin } from '../root-mixin'
import type { TeamCasesStore } from './team-cases'
import { _teamCases } from './team-cases'
import type { TeamLevelsStore } from './team-levels'
import { interruptTeamThread, teamMessages } from './team-messages'
import { isColleague } from '../records/orgs'

interface TeamRecordsStore extends PushHandlers<TeamPushes> {
  /** The user's teams and every other one that was shown. */
  knownTeamsStore: KnownTeam[]
  /** The labels that each team gives to its cases. */
  teamLabels: TeamLabelList[]
  /** The team that a route guard waits for. */
  preloadTeamObj: KnownTeam | null

  /** The stored records of the teams that the user is in, is invited to or has asked to join. */
  readonly myTeams: KnownTeam[]
  /** The team of the route; on the pages of the user's own cases, their individual team. */
  readonly activeTeamObj: KnownTeam | null

  /** The stored record at once; its fields fill in when the server answers. `force` asks for it again. */
  knownTeam(team_uid: string | null | undefined, force?: boolean): KnownTeam
  /** Loads these, known or not, and settles when they are stored; `now` sends the request at once. */
  getKnownTeams(team_uids: string[], now?: boolean): Promise<boolean>
  /** Whether the user belongs to the team, active or not. */
  _teamIsMember(team: Pick<KnownTeam, 'myLevel'>): boolean
  /** The uids of the members of the team's organisation, if it is one of the user's own. */
  teamOrgMembers(team: Pick<KnownTeam, 'org_uid'>): Set<string>
  pushTeam(teams: TeamRecord | TeamRecord[]): void
  /** Adds the derived fields to a received team: the user's level, mute and read mark, and the load state. */
  teamMutate<T extends Partial<KnownTeam>>(team: T): T
  getMyTeams(): Promise<Envelope>
  getTeamLabels(): Promise<void>
  /** The settings come as a push. */
  getTeamUserSettings(): Promise<Envelope>
  updateTeamUserSettings(team_uid: string, settings: { notifications?: TeamNotifications }): Promise<Envelope>

  teamGet(team_uid: string): Promise<ReplyOf<'team-get'>>
  teamCreate(form: DataOf<'team-create'>): Promise<ReplyOf<'team-create'>>
  teamUpdate(form: DataOf<'team-update'>): Promise<Envelope>
  teamSaveImage(image: DataOf<'team-save-image'>): Promise<Envelope>
  teamSetMute(team_uid: string, mute: boolean): Promise<Envelope>
  reportTeam(report: DataOf<'report-team'>): Promise<Envelope>
  /** The uids of all users who share a team with the user. */
  myTeamsMembers(): Promise<ReplyOf<'my-teams-members'>>
}

/** Teams, their members, labels and settings, and what they do with their cases. */
export interface TeamsStore extends TeamRecordsStore, TeamLevelsStore, TeamCasesStore {}

const teamLookUp = perUser(
  (root) =>
    new LookUp(root, async (uids) => {
      const { reply, store, partly } = await askFor(root, 'team', () => root.wsApi('get-team-objs', uids))
      if (!reply.data) return uids
      const known = KnownTeams(root.knownTeamsStore)
      // For the user's own teams this answer has fewer fields than `my-teams`: only its count is taken.
      const isOther = ({ team_uid }: TeamRecord) => !root._teamIsMember(known.get(team_uid, true))
      await store((teams) => {
        root.pushTeam(teams.filter(isOther))
        for (const { team_uid, open_cases_count } of teams)
          if (open_cases_count !== undefined) known.upsert({ team_uid, open_cases_count }, 'COMPARE')
      })
      const again = new Set(partly(uids))
      void root.getKnownTeams([...again])
      for (const uid of uids) {
        const team = known.get(uid)
        if (team?._loadState === 'LOAD' && !again.has(uid)) team._loadState = 'NOT_FOUND'
      }
      return []
    }),
)

export const _teams = rootMixin<TeamRecordsStore>()({
  mixins: [teamMessages, _teamCases],

  ofUser: () => ({ preloadTeamObj: null, knownTeamsStore: [], teamLabels: [] }),

  computed: {
    myTeams() {
      return this.knownTeamsStore.filter(
        (team) => team.myLevel && team.myLevel !== 'REMOVED' && !team.deleted,
      )
    },

    activeTeamObj() {
      const { path, params } = this.$route
      const uid = path.startsWith('/cases') ? this.userObj.individual_team_uid : params.team_uid
      return uid ? this.knownTeam(String(uid)) : null
    },
  },

  created() {
    this.when(this, 'connected', () => {
      const known = KnownTeams(this.knownTeamsStore)
      teamLookUp(this).retry((uid) => known.get(uid)?.name === null)
    })
    if (this.config.isGuestApp) return
    loadOnConnection(this, () => this.getMyTeams())
    loadOnConnection(this, () => this.getTeamUserSettings())
  },

  methods: {
    knownTeam(team_uid, force) {
      // Without a uid, gives an empty record that is not stored.
      if (!team_uid) return KnownTeams([]).get('', true)
      const team = KnownTeams(this.knownTeamsStore).get(team_uid, true)
      if (this._teamIsMember(team)) return team
      if (force) void this.getKnownTeams([team_uid])
      else teamLookUp(this).want(team_uid, !!team.name)
      return team
    },

    getKnownTeams(team_uids, now) {
      return teamLookUp(this).load(team_uids.filter(Boolean), now)
    },

    _teamIsMember({ myLevel }) {
      return isInTeam(myLevel)
    },

    teamOrgMembers({ org_uid }) {
      const members = this.myOrgs.find((org) => org.org_uid === org_uid)?.members ?? []
      const belongs = members.filter(isColleague)
      return new Set(belongs.map((member) => member.user_uid))
    },

    pushTeam(teams) {
      const known = KnownTeams(this.knownTeamsStore)
      const list = [teams].flat().map((team) => this.teamMutate(team))
      const outdated: string[] = []
      const isActive = ({ myLevel, deleted }: Partial<KnownTeam>) => takesPart(myLevel) && !deleted
      for (const team of list) {
        const { team_uid } = team
        const before = known.get(team_uid) ?? {}
        const tookPart = isActive(before)
        if (tookPart === isActive({ ...before, ...team })) continue
        if (tookPart) interruptTeamThread(this, team_uid)
        // The user may have lost access to its cases, or regained it.
        const outdatedState = tookPart ? 'OK' : 'NOT_FOUND'
        for (const { case_key, _loadState } of this.casesStore)
          if (_loadState === outdatedState && case_key.startsWith(`${team_uid}:`)) outdated.push(case_key)
      }
      known.upsert(list, 'COMPARE')
      void this.getKnownCase(outdated)
      const awaited = this.preloadTeamObj?.team_uid
      if (list.some((team) => team.team_uid === awaited)) this.preloadTeamObj = this.knownTeam(awaited)
    },

    teamMutate(team) {
      if (team.members) {
        const { user_uid } = this.userObj
        const me = team.members.find((member) => member.user_uid === user_uid)
        team.myLevel = me?.level ?? null
        team.myMute = me?.mute ?? null
        team._myLastRead = me?.last_read ?? null
      }
      if (team.myLevel !== undefined) team.myActive = team.myLevel && !team.myLevel.endsWith('_INACTIVE')
      if (team.name) {
        team.name = team.name.replace('Individual Team -', '')
        team._loadState = 'OK'
      }
      if (team.deleted) team._loadState = 'NOT_FOUND'
      return team
    },

    async getMyTeams() {
      const before = this.myTeams
      const answer = await askFor(this, 'team', () => this.wsApi('my-teams'))
      const { data, error } = answer.reply
      if (!data) return { error }
      // A team that the answer lacks has removed the user while the connection was away.
      const mine = new Set(data.map((team) => team.team_uid))
      const left = before.filter(({ team_uid }) => !mine.has(team_uid) && !answer.isOvertaken(team_uid))
      await answer.store((teams) => this.pushTeam(teams))
      this.pushTeam(left.map(({ team_uid }) => ({ team_uid, members: [] })))
      this.wsCompleted('my-teams')
      return answer.partly().length ? this.getMyTeams() : {}
    },

    async getTeamLabels() {
      await insist(async () => {
        const { reply, store } = await askFor(this, 'teamLabels', () => this.wsApi('team-labels'))
        await store((labels) => this['on-team-labels-update'](labels))
        return !reply.error
      }, stayAt(this))
      this.wsCompleted('team-case-labels')
    },

    getTeamUserSettings: command('team-user-settings'),

    async updateTeamUserSettings(team_uid, settings) {
      const { notifications } = settings
      return sendChange(
        this,
        () => this.knownTeam(team_uid).notifications,
        () => this.wsApi('update-team-user-settings', { team_uid, settings }),
        () => notifications && takePush(this, 'team-user-settings', [{ team_uid, notifications }]),
      )
    },

    teamGet: command('team-get', 'team_uid'),
    teamCreate: command('team-create'),
    teamUpdate: command('team-update'),
    teamSaveImage: command('team-save-image'),
    teamSetMute: command('team-set-mute', 'team_uid', 'mute'),
    reportTeam: command('report-team'),
    myTeamsMembers: command('my-teams-members'),

    'on-team-push'(teams) {
      this.pushTeam(teams)
    },

    'on-team-user-context-push'(team) {
      this.pushTeam(team)
    },

    'on-team-labels-update'(labels) {
      TeamLabels(this.teamLabels).upsert([labels ?? []].flat(), 'COMPARE')
    },

    'on-team-user-settings'(settings) {
      const notifications = settings.map(({ team_uid, notifications }) => ({ team_uid, notifications }))
      KnownTeams(this.knownTeamsStore).upsert(notifications, 'COMPARE')
    },
  },
})
