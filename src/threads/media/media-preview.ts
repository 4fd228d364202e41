import { defineAsyncComponent, ref, shallowRef } from 'vue'
import type { LineFile } from '../lines/display-line'

/** Loaded with the first file that is opened. */
export const ThreadMediaPreview = defineAsyncComponent(() => import('./ThreadMediaPreview.vue'))

/** Which file of a thread is shown in large, and the others that can be leafed through. */
export function useMediaPreview() {
  const mediaPreview = ref<string | null>(null)
  const mediaPreviewGroup = shallowRef<LineFile[]>([])

  function previewShow(file_uid: string, files: LineFile[]) {
    mediaPreviewGroup.value = files
    mediaPreview.value = file_uid
  }

  return { mediaPreview, mediaPreviewGroup, previewShow }
}
