import { computed, onScopeDispose, ref } from 'vue'

interface Choice {
  /** The initial selection. */
  opened: string[]
  /** Several items can be selected. */
  isMulti: boolean
  /** Applies a single selection without a further press. */
  autosubmit?: boolean
  /** Allows an empty selection, which `autosubmit` applies at once. */
  submitsNone?: boolean
  /** Asks before a changed selection is discarded. */
  warnOnClose?: boolean
  /** Whether the maximum number of items is selected. */
  isFull?(): boolean
  apply(uids: string[]): void
  close(how?: { submitted: true }): void
}

/** Lets the user see the selection before the picker closes (ms). */
const autosubmitDelay = 300

/** Manages the selection of a picker, and how it is applied or discarded. */
export function usePickerChoice(choice: Choice) {
  const { isMulti, autosubmit, submitsNone, warnOnClose, isFull, apply, close } = choice
  const opened = [...choice.opened]
  const selected = ref([...opened])
  const showCloseWarning = ref(false)
  /** Whether there is something to apply by hand. A single selection is applied without a further press. */
  const isDirty = computed(() => {
    if (autosubmit && !isMulti && selected.value.length) return false
    return selected.value.length !== opened.length || selected.value.some((uid) => !opened.includes(uid))
  })

  /** Timer that applies a single selection. */
  let timer: ReturnType<typeof setTimeout> | undefined
  function stop() {
    clearTimeout(timer)
    timer = undefined
  }
  onScopeDispose(stop)

  function toggleSelected(uid: string) {
    const others = selected.value.filter((picked) => picked !== uid)
    const isRemoval = others.length < selected.value.length
    // Ignores a second press, which would undo the first.
    if (isRemoval && timer) return
    if (!isRemoval && isMulti && isFull?.()) return
    stop()
    if (isRemoval) selected.value = others
    else selected.value = isMulti ? [...others, uid] : [uid]
    if (!autosubmit) return
    if (!isRemoval && !isMulti) timer = setTimeout(submit, autosubmitDelay)
    else if (submitsNone && !selected.value.length) submit()
  }

  function submit() {
    stop()
    apply([...selected.value])
    close({ submitted: true })
  }

  function discard() {
    stop()
    close()
  }

  function requestClose() {
    if (warnOnClose && isDirty.value) showCloseWarning.value = true
    else discard()
  }

  return { selected, isDirty, showCloseWarning, toggleSelected, submit, discard, requestClose }
}
