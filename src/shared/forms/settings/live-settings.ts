import { computed, shallowRef } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useRoot } from '@/core/root'
import { deepToRaw } from '@/core/plain'

/** Name of a setting, or of one in an area: "silent", "messages.silent". */
export type SettingKey<S> = {
  [K in keyof S & string]-?: NonNullable<S[K]> extends object ? `${K}.${keyof NonNullable<S[K]> & string}` : K
}[keyof S & string]

type Fields = Record<string, unknown>

function withChange<S extends object>(settings: S, key: string, value: unknown): S {
  const [field, inner] = key.split('.') as [keyof S, string?]
  return { ...settings, [field]: inner ? { ...(settings[field] as Fields), [inner]: value } : value }
}

/**
 * Manages settings that are saved as soon as the user changes them. `read` gives the server's settings,
 * `send` saves all of them. The changed settings are shown until the server has replied, then the server's.
 */
export function useLiveSettings<S extends object>(
  read: () => S | null | undefined,
  send: (settings: S) => Promise<Envelope>,
) {
  const root = useRoot()
  const changed = shallowRef<S>()
  const settings = computed(() => changed.value ?? (deepToRaw(read() ?? undefined) as S | undefined))

  /** Saves a setting. Gives whether this succeeded; shows the error otherwise. */
  async function set(key: SettingKey<S>, value: unknown): Promise<boolean> {
    if (!settings.value) return false
    const mine = (changed.value = withChange(settings.value, key, value))
    const isSaved = root.succeeded(await send(mine))
    if (changed.value === mine) changed.value = undefined
    return isSaved
  }

  return { settings, set }
}
