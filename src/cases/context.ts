import { computed, ref } from 'vue'
import { useRoute } from 'vue-router'
import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import type { CaseThread } from '@/core/store/chat-lists'
import { useLoad } from '@/core/use-load'

/** The places in which a case can be open. */
export const CTX_SENT = 1
export const CTX_INBOX = 2
export const CTX_TEAM = 3

/**
 * Gives the case that stands for a conversation, which can have a case for each team: that of the team that
 * works on it. A claim is also stored in the other cases.
 */
export const caseOfThread = ({ cases, _caseObjMissingTeams }: CaseThread): CaseRecord | undefined =>
  cases.find(({ claimed_by, claimed_from_team, team_uid }) => claimed_by && claimed_from_team === team_uid) ??
  cases.find(({ claimed_by }) => claimed_by) ??
  cases[0] ??
  _caseObjMissingTeams

const keyOf = (team_uid: unknown, case_id: unknown) => (team_uid && case_id ? `${team_uid}:${case_id}` : null)

/**
 * The case in the address, which has the uid of the conversation for the case's creator, and the number of
 * the case for the members of a team.
 */
export function useCaseContext() {
  const root = useRoot<MainRoot>()
  const { path, params } = useRoute()
  const isSent = !!params.group_uid
  const inTeam = isSent ? null : keyOf(params.team_uid, params.case_id)

  const caseCtxType = isSent
    ? CTX_SENT
    : inTeam && path.startsWith('/teams')
      ? CTX_TEAM
      : inTeam && path.startsWith('/cases/team')
        ? CTX_INBOX
        : undefined

  const caseThread = computed(() => {
    const threads = isSent ? root.caseThreads : root.teamCaseThreads
    return threads.find(({ group_uid }) => group_uid === groupUid.value)
  })
  const caseObj = computed(() => {
    if (!isSent) return root.knownCase(inTeam)
    return caseThread.value && caseOfThread(caseThread.value)
  })
  const groupUid = computed((): string | null =>
    isSent ? String(params.group_uid) : root.knownCase(inTeam).group_uid,
  )
  const teamUid = computed(() => (isSent ? caseObj.value?.team_uid : String(params.team_uid)) ?? null)
  const caseId = computed(() => (isSent ? caseObj.value?.case_id : Number(params.case_id)) ?? null)
  const teamCaseKey = computed(() => keyOf(teamUid.value, caseId.value))
  const teamObj = computed(() => root.knownTeam(teamUid.value))

  /** Whether the server has no such conversation for the user. */
  const isThreadMissing = ref(false)
  /** Whether no team has the case any more. Its creator can still read it. */
  const isLost = computed(() => isSent && !!caseThread.value?._caseObjMissingTeams)
  const loadState = computed(() => {
    const state = caseObj.value?._loadState ?? (isThreadMissing.value ? 'NOT_FOUND' : 'LOAD')
    return isLost.value && state === 'NOT_FOUND' ? 'OK' : state
  })

  const { hasFailed, load: fetchCase } = useLoad(async () => {
    if (isSent && !caseThread.value) {
      const { error } = await root.getMyCaseGroups({ group_uid: String(params.group_uid) })
      isThreadMissing.value = !error && !caseThread.value
    }
    if (caseObj.value && loadState.value === 'LOAD') await root.getKnownCase(caseObj.value.case_key)
    return loadState.value !== 'LOAD'
  })

  return {
    caseCtxType,
    groupUid,
    caseId,
    teamUid,
    teamCaseKey,
    caseObj,
    caseThread,
    teamObj,
    isLost,
    loadState,
    hasFailed,
    fetchCase,
  }
}
