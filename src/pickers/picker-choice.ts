import { computed, onScopeDispose, ref, watch } from 'vue'
import { useRoot } from '@/core/root'

interface Picker {
  /** What is chosen when the picker opens. */
  opened: string[]
  /** Several can be chosen. */
  isMulti: boolean
  /** A single choice is applied without a further press. */
  autosubmit?: boolean
  /** Closing asks first what is to become of a changed choice. */
  warnOnClose?: boolean
  apply(uids: string[]): void
  close(how?: { submitted: true }): void
}

/** Long enough to see what was chosen. */
const autosubmitDelay = 300

/** What is chosen in a picker, whether that is new, and how the picker ends. */
export function usePickerChoice({ opened, isMulti, autosubmit, warnOnClose, apply, close }: Picker) {
  const root = useRoot()
  const selected = ref([...opened])
  const showCloseWarning = ref(false)
  const isDirty = computed(
    () => selected.value.length !== opened.length || selected.value.some((uid) => !opened.includes(uid)),
  )

  function toggleSelected(uid: string) {
    const others = selected.value.filter((picked) => picked !== uid)
    if (others.length < selected.value.length) selected.value = others
    else selected.value = isMulti ? [...others, uid] : [uid]
  }

  function submit() {
    apply(selected.value)
    root.clickGap()
    close({ submitted: true })
  }

  function discard() {
    root.clickGap()
    close()
  }

  function requestClose() {
    if (warnOnClose && isDirty.value) showCloseWarning.value = true
    else discard()
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  watch(selected, () => {
    clearTimeout(timer)
    if (autosubmit && !isMulti) timer = setTimeout(submit, autosubmitDelay)
  })
  onScopeDispose(() => clearTimeout(timer))

  return { selected, isDirty, showCloseWarning, toggleSelected, submit, discard, requestClose }
}
