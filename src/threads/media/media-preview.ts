import { ref, shallowRef } from 'vue'
import { lazy } from '@/core/lazy'
import type { LineFile } from '../lines/display-line'

/** Which file of a thread is shown in large, and the others that can be leafed through. */
export function useMediaPreview() {
  const mediaPreview = ref<string | null>(null)
  const mediaPreviewGroup = shallowRef<LineFile[]>([])

  const ThreadMediaPreview = lazy(
    () => import('./ThreadMediaPreview.vue'),
    () => (mediaPreview.value = null),
  )

  function previewShow(file_uid: string, files: LineFile[]) {
    mediaPreviewGroup.value = files
    mediaPreview.value = file_uid
  }

  return { ThreadMediaPreview, mediaPreview, mediaPreviewGroup, previewShow }
}
