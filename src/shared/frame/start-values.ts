import { buildInfo } from '@/core/build-info'
import { localStorageSupport } from '@/core/error-reporting'
import { persist } from '@/core/persist'
import { patchGeneralData } from '@/core/persist-migrations'

/** What is only known at the very start of a page. */

// Where nothing can be stored, the page says so as soon as it starts.
if (localStorageSupport.can) patchGeneralData()

/** The build that ran in this browser before; nothing on the first visit. */
export const previousHash = persist.getItem<string>('lastHash', null, { raw: true })
persist.setItem('lastHash', buildInfo.hash)

/** Path, query and hash that the page was opened with. */
export const initPath = location.href.slice(location.origin.length)

document.documentElement.dataset.host = buildInfo.host

declare global {
  /** Forgets everything that the browser has stored for the client, and comes back. For support staff. */
  var clearZozi: () => void
}

globalThis.clearZozi = () => {
  persist.setItem('afterClearPath', location.pathname, { sessionStorage })
  location.assign('/static/clear.html')
}
