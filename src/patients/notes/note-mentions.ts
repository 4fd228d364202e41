import { computed, shallowRef, watch } from 'vue'
import { unique } from '@/core/list'
import type { PatientObj } from '@/core/records/patients'
import { useRoot } from '@/core/root'
import { useLoad } from '@/core/use-load'
import { processHtmlTags } from '@/core/text'
import { mentionedUids } from '@/threads/composer/mentions'

const worksWith = [
  'chat_message',
  'chat_create',
  'patient_referral',
  'patient_handover',
  'patient_share',
  'team_invite',
  'org_invite',
]

/**
 * Gives the users who can be mentioned in the notes, and a confirmation before new users get access to the
 * card.
 */
export function useNoteMentions(patient: () => PatientObj) {
  const root = useRoot()
  const suggested = shallowRef<string[]>([])
  const teamMembers = shallowRef<string[]>([])
  const withAccess = computed(() =>
    patient().subs.flatMap(({ level, user_uid }) => (level === 'REMOVED' ? [] : user_uid)),
  )

  const { load: suggest } = useLoad(async () => {
    const { level } = patient()
    const maySuggest = level === 'PRIMARY' || level === 'VIEW_EXTRA'
    const { data, error } = maySuggest ? await root.suggestedEntities('user', worksWith) : {}
    if (!error) suggested.value = (data ?? []).flatMap((one) => ('user_uid' in one && one.user_uid) || [])
    return !error
  })
  watch(() => patient().level, suggest)
  useLoad(async () => {
    const { data, error } = await root.myTeamsMembers()
    if (data) teamMembers.value = data
    return !error
  })

  const mentionsPool = computed(() =>
    unique([...withAccess.value, ...suggested.value, ...teamMembers.value])
      .filter((uid) => uid !== root.userObj.user_uid)
      .map((uid) => root.knownUser(uid))
      .filter((user) => !user.deactivated)
      .sort((a, b) => (a.last_name ?? '').localeCompare(b.last_name ?? '')),
  )

  /** Asks for confirmation if the text mentions users without access, because a mention gives them access. */
  function beforeSubmit(text: string): Promise<boolean> | boolean {
    const gaining = mentionedUids(text).filter((uid) => !withAccess.value.includes(uid))
    if (!gaining.length) return true
    const names = processHtmlTags(gaining.map((uid) => root.knownUser(uid).fullName).join(', '))
    return root.$prompt.yesNo('Share Patient Card?', `<b>${names}</b> will have access to this card`).answer
  }

  return { mentionsPool, beforeSubmit }
}
