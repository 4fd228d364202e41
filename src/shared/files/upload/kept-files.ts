import type { Ref } from 'vue'
import { ref } from 'vue'
import { perRoot } from '@/core/per-root'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import type { UploadEntry } from './upload-list'

/** Files are too big for the browser's store: those of a draft wait in the page, for as long as it lives. */
const kept = new Map<string | undefined, Ref<UploadEntry[]>>()

/** A user who signs out leaves no photo of a patient in the page. */
const clearAtEnd = perRoot((root) => root.when(root, 'logout-intent', () => kept.clear()))

/** The files of a form, also after its user has looked at another screen. `draft` is the key of its words. */
export function filesOf(root: Root, draft: string): Ref<UploadEntry[]> {
  clearAtEnd(root)
  const key = persist.user.fullKey(draft)
  const files = kept.get(key) ?? ref([])
  kept.set(key, files)
  return files
}

/** The next form under this key begins without files. One that is sending them still has them. */
export const forgetFiles = (draft: string): unknown => kept.delete(persist.user.fullKey(draft))

export const hasKeptFiles = (): boolean => [...kept.values()].some((files) => files.value.length)
