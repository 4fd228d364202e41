import { ref, shallowRef } from 'vue'
import { lazy } from '@/core/lazy'
import type { LineFile } from '../lines/display-line'

/** Holds the file of a thread that is previewed, and the files that the preview steps through. */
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
