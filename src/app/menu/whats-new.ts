import type { MainRoot } from '@/core/root'

/** The link to the release notes. After the user has opened it, it stays until the menu is mounted again. */
export const useWhatsNew = (root: MainRoot) => ({
  showWhatsNew: root.userAttr.dnsWhatsNew === false,
  openWhatsNew() {
    window.open(root.externalUrls.releaseNotes, '_blank', 'noopener')
    void root.userAttrAdd('dnsWhatsNew', true)
  },
})
