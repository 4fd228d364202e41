import { computed, onScopeDispose, ref } from 'vue'

interface Choice {
  /** What is chosen when the picker opens. */
  opened: string[]
  /** Several can be chosen. */
  isMulti: boolean
  /** A single choice is applied without a further press. */
  autosubmit?: boolean
  /** To choose nothing is an answer, too: it is applied at once with `autosubmit`. */
  submitsNone?: boolean
  /** Closing asks first what is to become of a changed choice. */
  warnOnClose?: boolean
  /** No more can be chosen. */
  isFull?(): boolean
  apply(uids: string[]): void
  close(how?: { submitted: true }): void
}

/** Long enough to see what was chosen. */
const autosubmitDelay = 300

/** What is chosen in a picker, whether that is new, and how the picker ends. */
export function usePickerChoice(choice: Choice) {
  const { isMulti, autosubmit, submitsNone, warnOnClose, isFull, apply, close } = choice
  const opened = [...choice.opened]
  const selected = ref([...opened])
  const showCloseWarning = ref(false)
  const isDirty = computed(
    () => selected.value.length !== opened.length || selected.value.some((uid) => !opened.includes(uid)),
  )

  /** Runs until a single choice is applied. */
  let timer: ReturnType<typeof setTimeout> | undefined
  function stop() {
    clearTimeout(timer)
    timer = undefined
  }
  onScopeDispose(stop)

  function toggleSelected(uid: string) {
    const others = selected.value.filter((picked) => picked !== uid)
    const isRemoval = others.length < selected.value.length
    // Whoever presses twice takes nothing back.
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
