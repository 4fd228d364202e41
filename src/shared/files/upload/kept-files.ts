import type { Ref } from 'vue'
import { ref } from 'vue'
import { perRoot } from '@/core/per-root'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import type { UploadEntry } from './upload-list'

/**
 * Files of drafts by draft key. They are kept in memory because they are too big for the browser's storage.
 */
const kept = new Map<string | undefined, Ref<UploadEntry[]>>()

/** Deletes the files when the user signs out, because they can be photos of patients. */
const clearAtEnd = perRoot((root) => root.when(root, 'logout-intent', () => kept.clear()))

/**
 * Gives the files of a draft, also after the user has left the form. `draft` is the storage key of its text.
 */
export function filesOf(root: Root, draft: string): Ref<UploadEntry[]> {
  clearAtEnd(root)
  const key = persist.user.fullKey(draft)
  const files = kept.get(key) ?? ref([])
  kept.set(key, files)
  return files
}

/** Lets the next form of this draft begin without files. A form that is still uploading keeps its list. */
export const forgetFiles = (draft: string): unknown => kept.delete(persist.user.fullKey(draft))

export const hasKeptFiles = (): boolean => [...kept.values()].some((files) => files.value.length)
