import { computed, shallowRef, watch } from 'vue'
import type { ContactProfile } from '@/core/protocol/people'
import { useRoot } from '@/core/root'
import { useLoad } from '@/core/use-load'
import { useWhen } from '@/core/use-when'
import { useLatestRequest } from '../forms/latest-request'

/** Gives the profile of a user: the known record at once, and the further details when they are loaded. */
export function useExtendedUserObj(userUid: () => string) {
  const root = useRoot()
  const { run } = useLatestRequest()

  const fetched = shallowRef<{ uid: string; profile: ContactProfile }>()
  const userObjRaw = computed(() => root.knownUser(userUid()))

  const extendedUserObj = computed(() => {
    // Ignores the details of the user who was shown before.
    const profile = fetched.value?.uid === userUid() ? fetched.value.profile : undefined
    return { ...profile, ...userObjRaw.value, location: profile?.location }
  })

  const { hasFailed, load } = useLoad(async () => {
    const uid = userUid()
    const reply = await run(() => root.getContact(uid))
    if (reply?.data) fetched.value = { uid, profile: reply.data }
    return !reply || !!reply.data
  })
  /** The details could not be loaded; there is only the known record. */
  const isFailed = computed(() => hasFailed.value && fetched.value?.uid !== userUid())

  const ownRecord = () => userUid() === root.userObj.user_uid && root.userObj
  watch([userUid, ownRecord], load)
  useWhen('contact-updated', (uid) => uid === userUid() && load())

  return { userObjRaw, extendedUserObj, getExtendedUserObj: load, isFailed }
}
