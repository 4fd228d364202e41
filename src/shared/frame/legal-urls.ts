import { computed } from 'vue'
import { externalUrls } from '@/core/deployment'
import { useI18n } from '@/core/region'

const { terms, privacy, USTerms, USPrivacy } = externalUrls

/** The terms and the privacy policy for the user's region. */
export function useLegalUrls() {
  const { appRegion } = useI18n()
  return computed(() =>
    appRegion.value === 'US' ? { terms: USTerms, privacy: USPrivacy } : { terms, privacy },
  )
}
