import type { Envelope } from '../protocol'
import type { TeamLevelChange } from '../protocol/teams'
import { refuseWithout } from '../refusal'
import type { TeamLevel } from '../records/teams'
import { KnownTeams } from '../records/teams'
import { rootMixin } from '../root-mixin'

/** The members of teams and their levels. Nothing is sent if a parameter is missing. */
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

export const _teamLevels = rootMixin<TeamLevelsStore>()({
  methods: {
    teamChangeLevel({ user_uid, user_uids, ...change }) {
      const people = [user_uids, user_uid].flat().filter((uid) => uid !== undefined)
      const named = user_uids !== undefined || user_uid !== undefined
      return this.wsApi('team-change-level', { ...change, ...(named && { user_uids: people }) })
    },

    async teamRemoveMember(team_uid, user_uids) {
      return (
        refuseWithout(team_uid, user_uids) ?? this.teamChangeLevel({ team_uid, user_uids, level: 'REMOVED' })
      )
    },

    async teamRequestJoin(team_uid) {
      return refuseWithout(team_uid) ?? this.teamChangeLevel({ team_uid, level: 'PENDING_REQUEST' })
    },

    async teamRequestJoinAccept(team_uid, user_uid) {
      return (
        refuseWithout(team_uid, user_uid) ?? this.teamChangeLevel({ team_uid, user_uid, level: 'MEMBER' })
      )
    },

    async teamSendInvite(team_uid, user_uids) {
      return (
        refuseWithout(team_uid, user_uids) ??
        this.teamChangeLevel({ team_uid, user_uids, level: 'PENDING_INVITE' })
      )
    },

    async teamAcceptInvite(team_uid) {
      return refuseWithout(team_uid) ?? this.teamChangeLevel({ team_uid, level: 'MEMBER' })
    },

    async teamSetActive(team_uid, active) {
      const team = KnownTeams(this.knownTeamsStore).get(team_uid)
      if (team?._loadState !== 'OK') return { error: 'Team not found' }
      if (!team.myLevel) return { error: 'Not part of the team' }
      const [, level] = /^(ADMIN|MEMBER)/.exec(team.myLevel) ?? []
      if (!level) return { error: 'Current level invalid to set activity level' }
      return this.teamChangeLevel({
        team_uid,
        user_uid: this.userObj.user_uid!,
        level: (active ? level : `${level}_INACTIVE`) as TeamLevel,
      })
    },
  },
})
