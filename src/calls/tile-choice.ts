import type { Ref } from 'vue'
import { computed, ref, watch } from 'vue'
import type { CallParticipant } from './call-session'

/** Denotes the shared screen where other tiles have the `user_name` of their participant. */
export const screenTile = 'screen'

const bumpPause = 4000

/** Keeps which tile is large, and the order of the others. */
export function useTileChoice(
  participants: Readonly<Ref<CallParticipant[]>>,
  sharer: Readonly<Ref<CallParticipant | undefined>>,
) {
  const chosen = ref<string>()
  const order = ref<string[]>([])
  let lastBump = 0

  /** The large tile: the participant that the user has chosen, otherwise the shared screen. */
  const focus = computed(() => {
    const isThere = participants.value.some((entry) => entry.user_name === chosen.value)
    const isOnlyTile = participants.value.length === 1 && !sharer.value
    return isThere && !isOnlyTile ? chosen.value : sharer.value && screenTile
  })

  watch(participants, (entries) => {
    const names = entries.map((entry) => entry.user_name)
    const isNew = (name: string) => !order.value.includes(name)
    order.value = [...order.value.filter((name) => names.includes(name)), ...names.filter(isNew)]
  })
  watch(
    () => sharer.value?.user_id,
    (userId) => userId && (chosen.value = undefined),
  )

  const others = (name: string) => order.value.filter((other) => other !== name)

  return {
    focus,
    order,
    setFocus(name: string) {
      chosen.value = name === screenTile ? undefined : name
      if (chosen.value) order.value = [...others(name), name]
    },
    clearFocus: () => (chosen.value = undefined),
    /** Moves a participant who speaks to the front, at most once in `bumpPause`. */
    bump(name: string) {
      if (Date.now() - lastBump < bumpPause) return
      lastBump = Date.now()
      order.value = [name, ...others(name)]
    },
  }
}
