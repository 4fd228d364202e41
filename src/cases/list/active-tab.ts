import { ref } from 'vue'
import { persist } from '@/core/persist'

/** The two lists: cases that the user has sent, and cases that the user has received or claimed. */
export type CasesTab = 'SENT' | 'INCOMING'

const storedAs = 'cl:activeSlug'

/** The open tab, which is kept after a reload. */
export const activeSlug = ref(persist.getItem<CasesTab>(storedAs, 'SENT'))

export function setCasesActiveSlug(slug: CasesTab = 'SENT'): CasesTab {
  activeSlug.value = slug
  persist.setItem(storedAs, slug)
  return slug
}

/** Opens the first tab at sign-out, so that the next user starts there. */
export const resetCasesTab = () => void setCasesActiveSlug()
