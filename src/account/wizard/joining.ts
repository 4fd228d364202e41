import { computed } from 'vue'
import type { MainRoot } from '@/core/root'
import { isLostReply } from '@/core/socket/messages'
import { useSubmit } from '@/shared/forms/submit'
import type { Wizard } from './wizard'

/** Sends requests to join the chosen organisations, which ends the set-up. */
export function useJoining(root: MainRoot, { store, finish }: Wizard) {
  const { sending, submit } = useSubmit()

  const isOwn = (uid: string) =>
    root.myOrgs.some(({ org_uid, level }) => org_uid === uid && level !== 'FOLLOWER' && level !== 'REMOVED')
  /** The organisation whose link or sign-in has brought the user here. */
  const directOrgUid = computed(() => {
    const { directOrgUid: uid, directValid } = root.userAttr.regoInitData ?? {}
    return directValid ? uid : undefined
  })

  /** The chosen organisations that the user has not joined or asked to join in an earlier attempt. */
  const wanted = computed(() => store.selectedOrgs.filter((uid) => !isOwn(uid)))

  /** Gives false if the request has failed. */
  async function join(): Promise<boolean> {
    const uids = wanted.value
    const isDirect = !!directOrgUid.value && uids.includes(directOrgUid.value)
    if (uids.length) {
      const reply = await submit(async () => {
        const answer = await root.orgRequestJoin(uids, isDirect ? 'direct-registration' : 'registration')
        // Lets a user who was refused continue without an organisation.
        if (!isLostReply(answer)) store.forceRequiredWizard = false
        return answer
      })
      if (!reply) return false
    }
    finish()
    return true
  }

  return { sending, directOrgUid, wanted, join }
}
