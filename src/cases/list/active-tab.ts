import { ref } from 'vue'
import { persist } from '@/core/persist'

/** The two lists: what the user sent, and what came to the user. */
export type CasesTab = 'SENT' | 'INCOMING'

const storedAs = 'cl:activeSlug'

/** The open tab. It outlives the list and the page. */
export const activeSlug = ref(persist.getItem<CasesTab>(storedAs, 'SENT'))

export function setCasesActiveSlug(slug: CasesTab = 'SENT'): CasesTab {
  activeSlug.value = slug
  persist.setItem(storedAs, slug)
  return slug
}

/** At sign-out: the next user begins with what they sent. */
export const resetCasesTab = () => void setCasesActiveSlug()
