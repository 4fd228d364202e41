import { command } from '../command'
import type { DataOf, Envelope, ReplyOf } from '../protocol'
import type { CaseForm, ClosingNote, NewActionable } from '../protocol/cases'
import type { Actionable, CaseRecord } from '../records/cases'
import { Cases } from '../records/cases'
import { rootMixin } from '../root-mixin'
import { takesPart } from '../records/teams'

/** What the user may do with a case, seen from the team of the route. */
export interface CaseConditions {
  isMyClaimed: boolean
  isMyCreated: boolean
  /** The user has claimed it, but for another team. */
  isOtherClaimed: boolean
  isClosed: boolean
  canClaim: boolean
  /** A claim would take the case from a colleague, or from another team. */
  canForceClaim: boolean
  canAbandon: boolean
  canClose: boolean
  canReopen: boolean
}

/** What a team does with its cases. Changes come back as case pushes. */
export interface TeamCasesStore {
  teamCreateCase(form: CaseForm): Promise<ReplyOf<'team-create-case'>>
  teamClaimCase(team_uid: string, case_id: number): Promise<Envelope>
  teamAbandonCase(team_uid: string, case_id: number): Promise<Envelope>
  teamCloseCase(team_uid: string, case_id: number, meta?: ClosingNote): Promise<Envelope>
  teamReopenCase(team_uid: string, case_id: number): Promise<Envelope>
  teamShareCase(
    team_uid: string,
    case_id: number,
    new_team_uids: string[],
    new_user_uids: string[],
  ): Promise<Envelope>
  teamRemoveCase(team_uid: string, group_uid: string): Promise<Envelope>
  teamCaseMetrics(
    team_uid: string,
    filters: DataOf<'team-case-metrics'>['filters'],
  ): Promise<ReplyOf<'team-case-metrics'>>
  teamCaseCreateActionable(team_uid: string, case_id: number, actionable: NewActionable): Promise<Envelope>
  teamCaseEditActionable(
    team_uid: string,
    case_id: number,
    actionable: Actionable,
    logMessage?: string,
  ): Promise<Envelope>
  /** Gives user uids. */
  teamCaseUsersWithAccess(
    team_uid: string,
    case_id: number,
    org_uid?: string,
  ): Promise<ReplyOf<'team-case-users-with-access'>>
  /** Empty until the case has loaded, so that nothing can be done with it. */
  getCaseConditions(caseObj: CaseRecord | null | undefined, team_uid?: string | null): Partial<CaseConditions>
}

export const _teamCases = rootMixin<TeamCasesStore>()({
  methods: {
    teamCreateCase: command('team-create-case'),
    teamClaimCase: command('team-claim-case', 'team_uid', 'case_id'),

    async teamAbandonCase(team_uid, case_id) {
      const reply = await this.wsApi('team-abandon-case', { team_uid, case_id })
      const abandoned = Cases(this.casesStore).get(`${team_uid}:${case_id}`)
      if (!reply.error && abandoned?.group_uid && abandoned.user_uid !== this.userObj.user_uid)
        this._chatRemoveGroup(abandoned.group_uid)
      return reply
    },

    teamCloseCase(team_uid, case_id, meta) {
      return this.wsApi('team-change-case-state', { team_uid, case_id, state: 'CLOSED', meta })
    },

    teamReopenCase(team_uid, case_id) {
      return this.wsApi('team-change-case-state', { team_uid, case_id, state: 'OPEN' })
    },

    teamShareCase: command('team-share-case', 'team_uid', 'case_id', 'new_team_uids', 'new_user_uids'),
    teamRemoveCase: command('team-remove-case', 'team_uid', 'group_uid'),
    teamCaseMetrics: command('team-case-metrics', 'team_uid', 'filters'),
    teamCaseCreateActionable: command('team-case-create-actionable', 'team_uid', 'case_id', 'actionable'),
    teamCaseEditActionable: command(
      'team-case-edit-actionable',
      'team_uid',
      'case_id',
      'actionable',
      'logMessage',
    ),
    teamCaseUsersWithAccess: command('team-case-users-with-access', 'team_uid', 'case_id', 'org_uid'),

    getCaseConditions(caseObj, team_uid) {
      if (!caseObj?.state) return {}
      const { user_uid: me, is_patient, is_guest } = this.userObj
      const { state, claimed_by, claimed_from_team } = caseObj
      const isClosed = state === 'CLOSED'
      const isOpen = !state.includes('CLOSED')

      const isMyCreated = !!me && caseObj.user_uid === me
      const claimedByMe = !!me && claimed_by === me
      const isOtherClaimed = claimedByMe && !!team_uid && claimed_from_team !== team_uid
      const isMyClaimed = claimedByMe && !isOtherClaimed

      const claimedHere = claimedByMe && !!team_uid && claimed_from_team === team_uid
      const canForceClaim = isOpen && !!claimed_by && !claimedHere

      return {
        isMyCreated,
        isMyClaimed,
        isOtherClaimed,
        isClosed,
        canForceClaim,
        canClaim: isOpen && (!claimed_by || canForceClaim),
        canAbandon: !isClosed && isMyClaimed,
        canClose: !isClosed && ((isMyCreated && !is_patient) || (isMyClaimed && state === 'OPEN')),
        canReopen:
          isClosed && !is_patient && !is_guest && takesPart(this.knownTeam(caseObj.team_uid).myLevel),
      }
    },
  },
})
