import { computed, shallowRef, watch } from 'vue'
import type { ContactProfile } from '@/core/protocol/people'
import { useRoot } from '@/core/root'
import { useLoad } from '@/core/use-load'
import { useWhen } from '@/core/use-when'
import { useLatestRequest } from '../forms/latest-request'

/** Everything there is to know about a person: the known record at once, what only a profile has when it arrives. */
export function useExtendedUserObj(userUid: () => string) {
  const root = useRoot()
  const { run } = useLatestRequest()

  const fetched = shallowRef<{ uid: string; profile: ContactProfile }>()
  const userObjRaw = computed(() => root.knownUser(userUid()))

  const extendedUserObj = computed(() => {
    // What is known of somebody else never stands beside this name.
    const profile = fetched.value?.uid === userUid() ? fetched.value.profile : undefined
    return { ...profile, ...userObjRaw.value, location: profile?.location }
  })

  const { hasFailed, load } = useLoad(async () => {
    const uid = userUid()
    const reply = await run(() => root.getContact(uid))
    if (reply?.data) fetched.value = { uid, profile: reply.data }
    return !reply || !!reply.data
  })
  /** There is nothing but the known record. */
  const isFailed = computed(() => hasFailed.value && fetched.value?.uid !== userUid())

  const ownRecord = () => userUid() === root.userObj.user_uid && root.userObj
  watch([userUid, ownRecord], load)
  useWhen('contact-updated', (uid) => uid === userUid() && load())

  return { userObjRaw, extendedUserObj, getExtendedUserObj: load, isFailed }
}
