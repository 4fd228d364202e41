import type { Ref } from 'vue'
import { computed, ref, shallowRef, watch } from 'vue'
import type { KnownUser } from '@/core/records/people'
import { searchable } from '@/core/text'
import { insertMention } from './field-text'
import type { Mention } from './mentions'
import { displayMentionsPool, mentionToken } from './mentions'

/** Gives the range from the "@" to the caret. */
function queryAtCaret(field: HTMLElement): Range | undefined {
  const selection = getSelection()
  const node = selection?.anchorNode
  if (!selection?.isCollapsed || !(node instanceof Text) || !field.contains(node)) return undefined
  const before = node.data.slice(0, selection.anchorOffset)
  const start = before.lastIndexOf('@')
  // The "@" in an address such as "amelia@…" begins no mention.
  if (start < 0 || /[\p{L}\p{N}]$/u.test(before.slice(0, start)) || /^@\s/.test(before.slice(start)))
    return undefined
  const range = document.createRange()
  range.setStart(node, start)
  range.setEnd(node, before.length)
  return range
}

/** Lists the users and groups that match the text between the "@" and the caret. */
export function useMentionList(field: Ref<HTMLElement | null>, pool: () => KnownUser[] | null) {
  const query = shallowRef<Range>()
  const name = ref('')
  const current = ref(0)

  const everybody = computed(() => displayMentionsPool(pool()))
  /** Names with a word that starts with the query come first. */
  const isNamed = ({ fullName }: Mention) => ` ${searchable(fullName)}`.includes(` ${name.value}`)
  const mentions = computed(() =>
    query.value
      ? everybody.value
          .filter(({ fullName }) => fullName && searchable(fullName).includes(name.value))
          .sort((one, other) => +isNamed(other) - +isNamed(one))
      : [],
  )

  // Members may leave the conversation while the list is open.
  watch(
    () => mentions.value.length,
    (length) => current.value < length || (current.value = 0),
  )

  /** Must be called after each input. */
  function follow() {
    query.value = field.value && pool() ? queryAtCaret(field.value) : undefined
    const wanted = searchable(query.value?.toString().slice(1) ?? '')
    if (wanted !== name.value) current.value = 0
    name.value = wanted
  }

  function close() {
    query.value = undefined
  }

  function choose(mention: Mention) {
    const { startContainer, startOffset, endOffset } = query.value!
    getSelection()!.setBaseAndExtent(startContainer, startOffset, startContainer, endOffset)
    close()
    insertMention(mentionToken(mention))
  }

  /** Handles a key for the open list. Gives false if the key has another purpose. */
  function press(event: KeyboardEvent): boolean {
    const { length } = mentions.value
    if (!length) return false
    if (event.key === 'ArrowDown') current.value = (current.value + 1) % length
    else if (event.key === 'ArrowUp') current.value = (current.value + length - 1) % length
    else if (event.key === 'Enter' || event.key === 'Tab') choose(mentions.value[current.value]!)
    else if (event.key === 'Escape') {
      event.stopPropagation()
      close()
    } else {
      if (/^(Arrow|Home|End|Page)/.test(event.key)) close()
      return false
    }
    event.preventDefault()
    return true
  }

  return { mentions, query, current, follow, close, choose, press }
}
