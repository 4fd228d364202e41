import { computed, shallowRef, watch } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useRoot } from '@/core/root'
import { anyDifference, deepToRaw } from '@/core/plain'

/** The name of a setting, or of one within an area: "silent", "messages.silent". */
export type SettingKey<S> = {
  [K in keyof S & string]-?: NonNullable<S[K]> extends object ? `${K}.${keyof NonNullable<S[K]> & string}` : K
}[keyof S & string]

interface Change {
  key: string
  value: unknown
  /** Told whether the server has taken it. */
  done(isSaved: boolean): void
}

type Fields = Record<string, unknown>

function withChange<S extends object>(settings: S, { key, value }: Pick<Change, 'key' | 'value'>): S {
  const [field, inner] = key.split('.') as [keyof S, string?]
  return { ...settings, [field]: inner ? { ...(settings[field] as Fields), [inner]: value } : value }
}

const has = <S extends object>(settings: S, change: Pick<Change, 'key' | 'value'>) =>
  !anyDifference(settings, withChange(settings, change))

/** How long another page may still save what it knew before a change (ms). */
const raceTime = 5000

/**
 * Settings that are saved as soon as somebody changes them. `read` gives them as the server has them, `send`
 * saves them all. What is shown is the record with the user's unanswered changes upon it: nothing that comes
 * from the server is ever sent back, and a refused change is gone by itself.
 *
 * The server takes the settings as a whole. Two pages that change different ones at the same moment would undo
 * each other, so a change that is written over together with another one is made again.
 */
export function useLiveSettings<S extends object>(
  read: () => S | null | undefined,
  send: (settings: S) => Promise<Envelope>,
) {
  const root = useRoot()
  /** What the server has not answered yet, the oldest first. */
  const changes = shallowRef<Change[]>([])
  const settings = computed(() => {
    const record = read()
    return record ? changes.value.reduce(withChange, deepToRaw(record)) : undefined
  })

  let isSaving = false
  /** The user's last word on each setting, and since when the server has it. */
  const wishes = new Map<string, { value: unknown; since: number }>()

  /** Whoever signs out or closes the page waits for no answers. */
  function saveAll() {
    const record = read()
    if (record && changes.value.length > 1) void send(changes.value.reduce(withChange, deepToRaw(record)))
  }

  /** One change at a time, so that a refusal takes back no other. */
  async function save() {
    if (isSaving) return
    isSaving = true
    root.when(root, 'logout-intent', saveAll)
    window.addEventListener('pagehide', saveAll)
    while (changes.value[0]) {
      const [change] = changes.value
      const record = read()
      const isSaved = !!record && root.succeeded(await send(withChange(deepToRaw(record), change)))
      const wish = wishes.get(change.key)
      if (!isSaved) wishes.delete(change.key)
      else if (wish) wish.since = Date.now()
      changes.value = changes.value.filter((other) => other !== change)
      change.done(isSaved)
    }
    root.whenOff(root, 'logout-intent', saveAll)
    window.removeEventListener('pagehide', saveAll)
    isSaving = false
  }

  /** Whether the server has taken the change; otherwise the user knows why not. */
  function set<K extends SettingKey<S>>(key: K, value: unknown): Promise<boolean> {
    wishes.set(key, { value, since: Infinity })
    return add(key, value)
  }

  function add(key: string, value: unknown) {
    return new Promise<boolean>((done) => {
      changes.value = [...changes.value, { key, value, done }]
      void save()
    })
  }

  /** Whoever only changes this setting back means it. */
  function restoreLost(now: S | null, before: S | null | undefined) {
    if (!now || !before) return
    for (const [key, { value, since }] of wishes) {
      const wish = { key, value }
      if (Date.now() - since > raceTime) wishes.delete(key)
      else if (has(before, wish) && !has(now, wish) && anyDifference(before, withChange(now, wish)))
        void add(key, value)
    }
  }
  watch(() => deepToRaw(read() ?? null), restoreLost, { flush: 'sync' })

  return { settings, set }
}
