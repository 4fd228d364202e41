import { computed, ref, shallowRef, watch } from 'vue'
import type { ContactProfile } from '@/core/protocol/people'
import { useRoot } from '@/core/root'
import { useWhen } from '@/core/use-when'
import { useLatestRequest } from '../forms/latest-request'

/** Changes that come together are asked about once. */
const fetchDelay = 200

/** Everything there is to know about a person: the known record at once, what only a profile has when it arrives. */
export function useExtendedUserObj(userUid: () => string) {
  const root = useRoot()
  const { run } = useLatestRequest()

  /** There is nothing but the known record. */
  const isFailed = ref(false)
  const fetched = shallowRef<{ uid: string; profile: ContactProfile }>()
  const userObjRaw = computed(() => root.knownUser(userUid()))

  const extendedUserObj = computed(() => {
    // What is known of somebody else never stands beside this name.
    const profile = fetched.value?.uid === userUid() ? fetched.value.profile : undefined
    return { ...profile, ...userObjRaw.value, location: profile?.location }
  })

  async function getExtendedUserObj() {
    const uid = userUid()
    const reply = await run(() => root.getContact(uid), fetchDelay)
    if (reply?.data) fetched.value = { uid, profile: reply.data }
    if (reply) isFailed.value = fetched.value?.uid !== uid
  }

  const ownRecord = () => userUid() === root.userObj.user_uid && root.userObj
  watch([userUid, ownRecord], getExtendedUserObj, { immediate: true })
  useWhen('connected', getExtendedUserObj)
  useWhen('contact-updated', (uid) => uid === userUid() && getExtendedUserObj())

  return { userObjRaw, extendedUserObj, getExtendedUserObj, isFailed }
}
