import { computed, ref, shallowRef, useId } from 'vue'
import { useRoot } from '@/core/root'
import { useLatestRequest } from '@/shared/composables/latest-request'

/** What a field suggests while somebody types, and which row the keyboard is on. */
export function useSuggestions<Item>(find: (text: string) => Promise<Item[] | undefined>) {
  const root = useRoot()
  const listId = useId()
  const rows = shallowRef<Item[]>([])
  const current = ref(-1)
  const isNothingFound = ref(false)
  const { run, cancel } = useLatestRequest()

  const isShown = computed(() => rows.value.length > 0 || isNothingFound.value)

  function show(found: Item[], text = '') {
    rows.value = found
    current.value = -1
    isNothingFound.value = !found.length && !!text
  }

  function close() {
    cancel()
    show([])
  }

  /** Nothing found means that there is nothing to suggest for this text yet. */
  async function search(text: string, delay = 0) {
    try {
      const found = await run(() => find(text), delay, text)
      if (found) show(found, text)
    } catch (failure) {
      // Nobody may take this for a place or a profession that does not exist.
      show([])
      root.$toaster.response(failure)
    }
  }

  function move(step: 1 | -1) {
    current.value = Math.max(0, Math.min(current.value + step, rows.value.length - 1))
  }

  /** Tells screen readers about the list, and which row is meant. */
  const comboboxAttrs = computed(() => ({
    role: 'combobox',
    'aria-autocomplete': 'list',
    'aria-expanded': isShown.value,
    'aria-controls': listId,
    'aria-activedescendant': current.value < 0 ? undefined : `${listId}-${current.value}`,
  }))

  return { listId, rows, current, isNothingFound, isShown, comboboxAttrs, search, close, move }
}
