/*
 * Lists the routes of the organisation pages. Except for the redirects, each one is built by
 * `page`, which shares the list panel between them, and `section` adds the organisation's uid and
 * the transition. Screens are imported by functions, so their code is loaded when needed.
 */
import type { RouteRecordRaw } from 'vue-router'
import { besideList } from '@/lists/beside-list'

const page = besideList(() => import('./OrgsListPanel.vue'))

/** A section of an organisation, which comes up from below. */
const section = (path: string, name: string, screen: Parameters<typeof page>[2]) =>
  page(`/orgs/:org_uid${path}`, name, screen, { transition: 'up' })

/**
 * Fixed paths such as `/orgs/new` rank above `/orgs/:org_uid` in vue-router whatever their order
 * here, so `new` and `join` cannot serve as uids.
 */
export const orgRoutes: RouteRecordRaw[] = [
  {
    // Invitation links use the long word.
    path: '/organisations:catchAll(.*)',
    // Only the first match is replaced: `/organisations/harbourside/feed` becomes
    // `/orgs/harbourside/feed`.
    redirect: ({ path }) => path.replace('/organisations', '/orgs'),
  },
  page('/orgs', 'Orgs-Index', () => import('./OrgIndexPage.vue')),
  { path: '/orgs/join', name: 'Orgs-Join', redirect: '/' },
  page('/orgs/new', 'Org-Create', () => import('./settings/OrgCreate.vue')),
  section('', 'Org-Index', () => import('./OrgIndexPage.vue')),
  section('/feed', 'Org-Feed', () => import('./feed/OrgFeedPage.vue')),
  section('/people', 'Org-People', () => import('./OrgPeoplePage.vue')),
  section('/teams', 'Org-Teams', () => import('./teams/OrgTeamsPage.vue')),
  section('/patients', 'Org-Patients', () => import('./patients/OrgPatientsPage.vue')),
  page('/orgs/:org_uid/patients/:patient_uid', 'Org-Patient', () => import('@/patients/PatientsCard.vue')),
  section('/settings/:tab?', 'Org-Settings', () => import('./settings/OrgSettingsPage.vue')),
  page('/orgs/:org_uid/avatar', 'Org-Avatar', () => import('./OrgAvatarPage.vue')),
]
