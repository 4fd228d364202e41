import { ref, watch } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import type { useRecordForm } from '@/shared/forms/record-form'

type CardForm = Pick<
  ReturnType<typeof useRecordForm<{ clinical_info: string | null }>>,
  'form' | 'isDirty' | 'news'
>

/**
 * Detects clinical information that was changed elsewhere while the user was editing it. `check` then refuses
 * to save, and `newer` is shown beside the form. After the user has edited the text, it can be saved.
 */
export function useNewerInfo({ form, isDirty, news }: CardForm) {
  const newer = ref<string | null>()
  let isCorrected = false
  watch(
    () => form.clinical_info,
    () => (isCorrected = true),
  )
  watch(isDirty, (isSo) => isSo || (newer.value = undefined))

  function check(): Envelope {
    const now = news('clinical_info')
    if (now === undefined || (now === newer.value && isCorrected)) return {}
    newer.value = now
    isCorrected = false
    return {
      error:
        'Nothing was saved: Clinical Information was changed meanwhile. Please compare both texts and correct yours.',
    }
  }

  return { newer, check }
}
