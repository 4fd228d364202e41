import { computed, reactive } from 'vue'

/** Sends that are on their way. */
const ACTIVE_STORE = reactive(new Set<string>())
/** Failed sends that may be repeated. */
const ENABLED_STORE = reactive(new Set<string>())

const isKey = (key: unknown) => typeof key === 'string' && key !== ''

const operations = {
  isActive: (key: string) => ACTIVE_STORE.has(key),
  isEnabled: (key: string) => ENABLED_STORE.has(key),
  add: (key: string) => void (isKey(key) && ACTIVE_STORE.add(key)),
  remove: (key: string) => void ACTIVE_STORE.delete(key),
  enable: (key: string) => void (isKey(key) && ENABLED_STORE.add(key)),
  disable: (key: string) => void ENABLED_STORE.delete(key),
  /** For the next user. */
  clear() {
    ACTIVE_STORE.clear()
    ENABLED_STORE.clear()
  },
}

/** Marks by which the sending code tells a message's line whether it is on its way or has failed. */
export const useActiveEnabledActions = () => operations

const activeStore = computed(() => [...ACTIVE_STORE])
const enabledStore = computed(() => [...ENABLED_STORE])

/** The marks themselves, to follow them. */
export const useActiveEnabled = () => ({ activeStore, enabledStore })
