import type { Envelope } from '../protocol'
import type { TeamLevelChange } from '../protocol/teams'
import type { TeamLevel } from '../records/teams'
import { KnownTeams } from '../records/teams'
import { rootMixin } from '../root-mixin'

/** Who is in a team, and as what. The calls fail before anything is sent when a parameter is missing. */
export interface TeamLevelsStore {
  teamChangeLevel(
    payload: Omit<TeamLevelChange, 'user_uids'> & { user_uids?: string | string[]; user_uid?: string },
  ): Promise<Envelope>
  teamRemoveMember(team_uid: string, user_uids: string | string[]): Promise<Envelope>
  teamRequestJoin(team_uid: string): Promise<Envelope>
  teamRequestJoinAccept(team_uid: string, user_uid: string): Promise<Envelope>
  teamSendInvite(team_uid: string, user_uids: string[]): Promise<Envelope>
  teamAcceptInvite(team_uid: string): Promise<Envelope>
  /** The user stays in the team, but takes no part while inactive. */
  teamSetActive(team_uid: string, active: boolean): Promise<Envelope>
}

/** Nobody named would mean the sender, so an empty parameter must never reach the server. */
function needs(...parameters: unknown[]) {
  if (parameters.some((parameter) => !parameter || (Array.isArray(parameter) && !parameter.length)))
    throw new Error('Missing parameter')
}

export const _teamLevels = rootMixin<TeamLevelsStore>()({
  methods: {
    teamChangeLevel({ user_uid, user_uids, ...change }) {
      const people = [user_uids, user_uid].flat().filter((uid) => uid !== undefined)
      const named = user_uids !== undefined || user_uid !== undefined
      return this.wsApi('team-change-level', { ...change, ...(named && { user_uids: people }) })
    },

    async teamRemoveMember(team_uid, user_uids) {
      needs(team_uid, user_uids)
      return this.teamChangeLevel({ team_uid, user_uids, level: 'REMOVED' })
    },

    async teamRequestJoin(team_uid) {
      needs(team_uid)
      return this.teamChangeLevel({ team_uid, level: 'PENDING_REQUEST' })
    },

    async teamRequestJoinAccept(team_uid, user_uid) {
      needs(team_uid, user_uid)
      return this.teamChangeLevel({ team_uid, user_uid, level: 'MEMBER' })
    },

    async teamSendInvite(team_uid, user_uids) {
      needs(team_uid, user_uids)
      return this.teamChangeLevel({ team_uid, user_uids, level: 'PENDING_INVITE' })
    },

    async teamAcceptInvite(team_uid) {
      needs(team_uid)
      return this.teamChangeLevel({ team_uid, level: 'MEMBER' })
    },

    async teamSetActive(team_uid, active) {
      needs(team_uid, active !== undefined)
      const team = KnownTeams(this.knownTeamsStore).get(team_uid)
      if (team?._loadState !== 'OK') throw new Error('Team not found')
      if (!team.myLevel) throw new Error('Not part of the team')
      const [, level] = /^(ADMIN|MEMBER)/.exec(team.myLevel) ?? []
      if (!level) throw new Error('Current level invalid to set activity level')
      return this.teamChangeLevel({
        team_uid,
        user_uid: this.userObj.user_uid!,
        level: (active ? level : `${level}_INACTIVE`) as TeamLevel,
      })
    },
  },
})
