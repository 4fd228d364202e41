import { computed, ref, watch } from 'vue'
import type { Root } from '@/core/root'

type Screens = Record<string, (params: Record<string, string>, root: Root) => string[] | undefined>

function caseMessages({ team_uid, case_id }: Record<string, string>, root: Root) {
  const { group_uid } = root.knownCase(`${team_uid}:${case_id}`)
  return group_uid ? [`case_message::${group_uid}`] : undefined
}

/** What to search on each screen that can be searched separately, by the name of its route. */
const screens: Screens = {
  'Messages-View': ({ group_uid }) => [`chat_message::${group_uid}`],
  'Patient-View': ({ patient_uid }) =>
    ['patient_card', 'patient_card_log', 'patient_card_activity'].map((index) => `${index}::${patient_uid}`),
  'Case-View': ({ group_uid }) => [`case_message::${group_uid}`],
  'Case-Team-Case-View': caseMessages,
  'Team-Case': caseMessages,
  'Team-Chat': ({ team_uid }) => [`team_message::${team_uid}`],
  // Posts of all organisations.
  'Org-Feed': () => ['org_post::'],
}

/** Gives the option to search only the current screen, which is reset when the route changes. */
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
