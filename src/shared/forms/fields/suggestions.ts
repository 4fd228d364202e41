import { computed, ref, shallowRef, useId } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useRoot } from '@/core/root'
import { useLatestRequest } from '../latest-request'

/** Searches for a text. Without `data` in the reply, no results are shown. */
export type Find<Item> = (text: string) => Promise<Envelope<Item[]>>

/** Manages the suggestions of a search field and the row that is selected with the keyboard. */
export function useSuggestions<Item>(find: Find<Item>) {
  const root = useRoot()
  const listId = useId()
  const rows = shallowRef<Item[]>([])
  const current = ref(-1)
  const isNothingFound = ref(false)
  const { isRunning, run, cancel } = useLatestRequest()

  const isShown = computed(() => rows.value.length > 0 || isNothingFound.value)

  function show(found?: Item[], text = '') {
    rows.value = found ?? []
    current.value = -1
    isNothingFound.value = found?.length === 0 && !!text
  }

  function close() {
    cancel()
    show()
  }

  async function search(text: string, delay = 0) {
    current.value = -1
    const reply = await run(() => find(text), delay, text)
    // A failure is not shown as "nothing found".
    if (reply) show(root.succeeded(reply) ? reply.data : undefined, text)
  }

  /**
   * Selects the next or previous row, but not while loading, because the rows still belong to the previous
   * text.
   */
  function move(step: 1 | -1) {
    if (!isRunning.value) current.value = Math.max(0, Math.min(current.value + step, rows.value.length - 1))
  }

  /** Attributes that describe the list and the selected row to screen readers. */
  const comboboxAttrs = computed(() => ({
    role: 'combobox',
    'aria-autocomplete': 'list',
    'aria-expanded': isShown.value,
    'aria-controls': listId,
    'aria-activedescendant': current.value < 0 ? undefined : `${listId}-${current.value}`,
  }))

  return { listId, rows, current, isNothingFound, isShown, comboboxAttrs, search, close, move }
}
