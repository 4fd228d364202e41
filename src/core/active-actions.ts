import { computed, reactive } from 'vue'

/** Keys of sends in progress. */
const ACTIVE_STORE = reactive(new Set<string>())
/** Keys of failed sends that the user may repeat. */
const ENABLED_STORE = reactive(new Set<string>())

const isKey = (key: unknown) => typeof key === 'string' && key !== ''

const operations = {
  isActive: (key: string) => ACTIVE_STORE.has(key),
  isEnabled: (key: string) => ENABLED_STORE.has(key),
  add: (key: string) => void (isKey(key) && ACTIVE_STORE.add(key)),
  remove: (key: string) => void ACTIVE_STORE.delete(key),
  enable: (key: string) => void (isKey(key) && ENABLED_STORE.add(key)),
  disable: (key: string) => void ENABLED_STORE.delete(key),
  /** Called at sign-out, because the marks belong to the user. */
  clear() {
    ACTIVE_STORE.clear()
    ENABLED_STORE.clear()
  },
}

/** Marks of messages that are being sent or have failed, set by the sending code and shown at the message. */
export const useActiveEnabledActions = () => operations

const activeStore = computed(() => [...ACTIVE_STORE])
const enabledStore = computed(() => [...ENABLED_STORE])

/** The same marks as reactive lists. */
export const useActiveEnabled = () => ({ activeStore, enabledStore })
