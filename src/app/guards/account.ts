import type { MainRoot } from '@/core/root'
import type { AppRouter } from '../routing'

const contactsPatience = 2000

/** Leads old addresses of people to their profiles, and one's own to the account. */
export function installAccountRedirects(router: AppRouter, root: MainRoot): void {
  let waiting: ReturnType<typeof setTimeout>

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
    waiting = setTimeout(() => {
      const hasContacts = root.myContacts.length || root.myContactGroups.length
      if (!hasContacts) void router.replace('/account/profile')
    }, contactsPatience)
  })
}
