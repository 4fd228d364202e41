/*
 * Builds the links of the account menu as a computed list, which follows the root's contacts,
 * device type and sign-in method. Phones get a short list and return early; other devices get a
 * separate link for each profile page. Optional links are arrays that are either filled or empty,
 * so spreading them adds nothing when they do not apply.
 */
import { computed } from 'vue'
import type { MainRoot } from '@/core/root'

export interface AccountEntry {
  text: string
  path: string
  qe: string
  icon: string
}

/** The account pages. On desktops the account menu stays open beside them. */
export const accountPages = [
  '/account',
  '/account/profile',
  '/account/avatar',
  '/account/details',
  '/account/locations',
  '/account/email',
  '/account/password',
  '/account/settings',
  '/account/integrations',
]

const entry = (text: string, path: string, qe: string, icon: string): AccountEntry => ({
  text,
  path,
  qe,
  icon,
})

/** Gives the links of the account menu. */
export const useAccountEntries = (root: MainRoot) =>
  computed<AccountEntry[]>(() => {
    // Shared by both lists below. Without contacts the link is left out.
    const contacts = root.myContacts.length
      ? [entry('Contacts', '/contacts', 'goto:contacts', 'icon-contacts')]
      : []
    // On phones a single entry stands for settings and profile, and only here do administrators
    // get a link to their own page.
    if (root.isMobile)
      return [
        ...(root.isAdmin()
          ? [entry('Zozi Admin', '/zozi-admin', 'goto:zozi-admin', 'icon-zozi-stroke')]
          : []),
        entry('Settings & Profile', '/account/settings', 'goto:settings', 'icon-settings'),
        ...contacts,
      ]
    // Email address and password can be changed only by users who sign in with them, and not
    // inside Microsoft Teams.
    const hasPassword = root.userHasEmailPasswordAuth && !root.isMicrosoftTeams
    return [
      entry('Settings', '/account/settings', 'goto:settings', 'icon-settings'),
      entry('My Profile', '/account/profile', 'goto:profile', 'icon-user'),
      entry('Edit Profile', '/account/details', 'goto:edit-profile', 'icon-edit'),
      entry('Clinical Locations', '/account/locations', 'goto:clinical-locations', 'icon-location'),
      ...(hasPassword
        ? [
            entry('Change Email Address', '/account/email', 'goto:change-email', 'icon-email'),
            entry('Change Password', '/account/password', 'goto:change-password', 'icon-password'),
          ]
        : []),
      entry('Integrations', '/account/integrations', 'goto:integrations', 'icon-integration'),
      ...contacts,
    ]
  })
