import { computed } from 'vue'
import { externalUrls } from '@/core/deployment'
import { useI18n } from '@/core/region'

const { terms, privacy, USTerms, USPrivacy } = externalUrls

/** The legal pages that hold where the user is. */
export function useLegalUrls() {
  const { appRegion } = useI18n()
  return computed(() =>
    appRegion.value === 'US' ? { terms: USTerms, privacy: USPrivacy } : { terms, privacy },
  )
}
