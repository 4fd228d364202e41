import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { Outcome } from '@/shared/forms/submit'
import { useSubmit } from '@/shared/forms/submit'

/** What a team does with a case, one command at a time. What the server refuses is shown. */
export function useCaseActions() {
  const root = useRoot<MainRoot>()
  const { sending, submit } = useSubmit()

  const _claimCase = ({ team_uid, case_id }: CaseRecord) => root.teamClaimCase(team_uid!, case_id!)

  function askToTakeOver(caseObj: CaseRecord, claimed_by: string) {
    const text =
      claimed_by === root.userObj.user_uid
        ? '<strong>You have claimed this case in another team</strong>.<br>Change to this team instead?'
        : `<strong>${processHtmlTags(root.knownUser(claimed_by).fullName)}</strong> has claimed this case.<br>Are you sure you want to take ownership?`
    root.$prompt.yesNo('Claim case?', text).yes(() => submit(() => _claimCase(caseObj)))
  }

  /** Whoever takes a case away, from somebody else or from another team, is asked first. */
  function claimCase(caseObj: CaseRecord) {
    if (caseObj.claimed_by) return askToTakeOver(caseObj, caseObj.claimed_by)
    return submit(async (): Promise<Outcome> => {
      // Somebody may have claimed it while the connection was away.
      const reply = await root.getCaseObjs({ case_keys: [caseObj.case_key] })
      if (reply.error) return reply
      const claimer = reply.data?.[0]?.claimed_by
      if (!claimer || claimer === root.userObj.user_uid) return _claimCase(caseObj)
      askToTakeOver(caseObj, claimer)
      return true
    })
  }

  const requestAbandonCase = ({ team_uid, case_id }: CaseRecord) =>
    submit(() => root.teamAbandonCase(team_uid!, case_id!))

  function requestReopenCase({ team_uid, case_id }: CaseRecord) {
    root.$prompt
      .yesNo('Reopen case?', 'Are you sure you want to reopen the case?')
      .yes(() => submit(() => root.teamReopenCase(team_uid!, case_id!)))
  }

  /** Takes the case away from one of the teams that have it. */
  function removeTeamCase({ group_uid }: CaseRecord, team: { team_uid: string; name: string | null }) {
    const isHere = root.$route.params.team_uid === team.team_uid
    const name = isHere ? 'this team' : processHtmlTags(team.name || 'team')
    root.$prompt
      .yesNo(
        isHere ? 'Remove case from this team?' : 'Remove access?',
        `Are you sure you want to remove access for ${name}?`,
      )
      .yes(() => submit(() => root.teamRemoveCase(team.team_uid, group_uid!)))
  }

  return { sending, claimCase, requestAbandonCase, requestReopenCase, removeTeamCase }
}
