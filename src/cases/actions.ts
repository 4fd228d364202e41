import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { Outcome } from '@/shared/forms/submit'
import { useSubmit } from '@/shared/forms/submit'

/** The commands of a team for the case on the screen. They run one at a time, and errors are shown. */
export function useCaseActions(shown: () => CaseRecord) {
  const root = useRoot<MainRoot>()
  const { sending, submit } = useSubmit(undefined, { about: () => shown().subject })

  const _claimCase = ({ team_uid, case_id }: CaseRecord) => root.teamClaimCase(team_uid!, case_id!)

  /** Options of a question that is withdrawn when `isSo` becomes false. */
  const asLongAs = (isSo: () => boolean) => ({ while: isSo, outdated: 'This case has changed meanwhile' })

  const hasClaimed = (uid: string) =>
    `<strong>${processHtmlTags(root.knownUser(uid).fullName || 'Somebody')}</strong> has claimed this case.`

  function askToTakeOver(caseObj: CaseRecord, claimed_by: string) {
    const text =
      claimed_by === root.userObj.user_uid
        ? '<strong>You have claimed this case in another team</strong>.<br>Change to this team instead?'
        : `${hasClaimed(claimed_by)}<br>Are you sure you want to take ownership?`
    const isClaimed = () => caseObj.claimed_by === claimed_by && caseObj.state !== 'CLOSED'
    root.$prompt.yesNo('Claim case?', text, asLongAs(isClaimed)).yes(() => submit(() => _claimCase(caseObj)))
  }

  /** Claims the case. Asks first if a colleague has claimed it, or the user for another team. */
  async function claimCase() {
    const caseObj = shown()
    let claimer = caseObj.claimed_by
    let isAnswered = false
    const isThere =
      claimer ||
      (await submit(
        async (step): Promise<Outcome> => {
          // A colleague may have claimed it while there was no connection.
          const reply = await step(root.getCaseObjs({ case_keys: [caseObj.case_key] }))
          if (reply.error) return reply
          const { claimed_by: now, claimed_from_team } = reply.data?.[0] ?? {}
          const isMine = now === root.userObj.user_uid
          // Claimed already, on another device or by an earlier press.
          if (isMine && claimed_from_team === caseObj.team_uid) return true
          if (!now || isMine) return _claimCase(caseObj)
          claimer = now
          return true
        },
        () => (isAnswered = true),
      ))
    if (!claimer) return
    if (isThere) askToTakeOver(caseObj, claimer)
    // Tells a user who has left the page, because they assume that they have claimed the case.
    else if (isAnswered)
      root.$toaster.warn(`${processHtmlTags(caseObj.subject ?? '')}: ${hasClaimed(claimer)}`, {
        duration: null,
        keepAlive: true,
      })
  }

  function requestAbandonCase() {
    const { team_uid, case_id } = shown()
    return submit(() => root.teamAbandonCase(team_uid!, case_id!))
  }

  function requestReopenCase(begin: () => void) {
    const caseObj = shown()
    const { team_uid, case_id } = caseObj
    const isClosed = () => caseObj.state === 'CLOSED'
    root.$prompt
      .yesNo('Reopen case?', 'Are you sure you want to reopen the case?', asLongAs(isClosed))
      .yes(() => {
        begin()
        void submit(() => root.teamReopenCase(team_uid!, case_id!))
      })
  }

  /** Removes one team's access to the case. */
  function removeTeamCase({ team_uid, name: teamName }: { team_uid: string; name: string | null }) {
    const caseObj = shown()
    const isHere = root.$route.params.team_uid === team_uid
    const name = isHere ? 'this team' : processHtmlTags(teamName || 'team')
    const isIdle = () => {
      const { teams_with_access, claimed_from_team } = caseObj
      const hasOthers = teams_with_access.some((uid) => uid !== team_uid)
      return hasOthers && teams_with_access.includes(team_uid) && claimed_from_team !== team_uid
    }
    root.$prompt
      .yesNo(
        isHere ? 'Remove case from this team?' : 'Remove access?',
        `Are you sure you want to remove access for ${name}?`,
        { destructive: true, ...asLongAs(isIdle) },
      )
      .yes(() => submit(() => root.teamRemoveCase(team_uid, caseObj.group_uid!)))
  }

  return { sending, claimCase, requestAbandonCase, requestReopenCase, removeTeamCase }
}
