import type { MainRoot } from '@/core/root'
import type { AppRouter } from '../routing'

const contactsPatience = 2000

/** Redirects old addresses of other users to their profiles, and those of the user to the account. */
export function installAccountRedirects(router: AppRouter, root: MainRoot): void {
  let waiting: ReturnType<typeof setTimeout>

  /** Leaves the contacts page if the user has no contacts. Tries again later while they are still loading. */
  function leaveIfEmpty() {
    const isKnown = root.wsReady('my-contacts') && root.wsReady('my-contact-groups')
    if (!isKnown) waiting = setTimeout(leaveIfEmpty, contactsPatience)
    else if (!root.myContactsStore.length && !root.myContactGroups.length)
      void router.replace('/account/profile')
  }

  router.beforeResolve(({ path, name, params }) => {
    const isList = name === 'Contacts-Legacy'
    if (!isList) clearTimeout(waiting)
    if (isList || !/^\/(contacts|profile)/.test(path)) return
    const uid = params.user_uid ?? params.contact_uid
    if (!uid || uid === root.userObj.user_uid) return '/account/profile'
    if (params.contact_uid) return `/profile/${encodeURIComponent(String(uid))}`
  })

  router.afterEach(({ name }) => {
    if (name !== 'Contacts-Legacy') return
    clearTimeout(waiting)
    waiting = setTimeout(leaveIfEmpty, contactsPatience)
  })
}
