import { buildInfo } from '@/core/build-info'
import { localStorageSupport } from '@/core/error-reporting'
import { persist } from '@/core/persist'
import { patchGeneralData } from '@/core/persist-migrations'

/** Values that are only known when the page starts. */

// Without storage there is nothing to patch; the page itself tells the user.
if (localStorageSupport.can) patchGeneralData()

/** The build that ran in this browser before; nothing on the first visit. */
export const previousHash = persist.getItem<string>('lastHash', null, { raw: true })
persist.setItem('lastHash', buildInfo.hash)

/** Path, query and hash that the page was opened with. */
export const initPath = location.href.slice(location.origin.length)

document.documentElement.dataset.host = buildInfo.host

declare global {
  /** Clears all that the client has stored in the browser, then returns to the page. For support staff. */
  var clearZozi: () => void
}

globalThis.clearZozi = () => {
  persist.setItem('afterClearPath', location.pathname, { sessionStorage })
  location.assign('/static/clear.html')
}
