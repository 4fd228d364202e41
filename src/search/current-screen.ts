import { computed, ref, watch } from 'vue'
import type { Root } from '@/core/root'

type Screens = Record<string, (params: Record<string, string>, root: Root) => string[] | undefined>

function caseMessages({ team_uid, case_id }: Record<string, string>, root: Root) {
  const { group_uid } = root.knownCase(`${team_uid}:${case_id}`)
  return group_uid ? [`case_message::${group_uid}`] : undefined
}

/** What is on the screens that can be searched by themselves, by the names of their routes. */
const screens: Screens = {
  'Messages-View': ({ group_uid }) => [`chat_message::${group_uid}`],
  'Patient-View': ({ patient_uid }) =>
    ['patient_card', 'patient_card_log', 'patient_card_activity'].map((index) => `${index}::${patient_uid}`),
  'Case-View': ({ group_uid }) => [`case_message::${group_uid}`],
  'Case-Team-Case-View': caseMessages,
  'Team-Case': caseMessages,
  'Team-Chat': ({ team_uid }) => [`team_message::${team_uid}`],
  // The feeds of all organisations.
  'Org-Feed': () => ['org_post::'],
}

/** The search of what is on the screen alone; every other screen begins without it. */
export function useCurrentScreen(root: Root) {
  const isChosen = ref(false)
  const prefixes = computed(() => {
    const { name, params } = root.$route
    return screens[String(name)]?.(params as Record<string, string>, root)
  })
  watch(
    () => root.$route.fullPath,
    () => (isChosen.value = false),
  )
  return { isChosen, prefixes }
}
