import type { RouteRecordRaw } from 'vue-router'
import { blankPage } from '@/lists/blank-view'

/** A section of an organisation, which comes up from below. */
const section = (path: string, name: string): RouteRecordRaw => ({
  ...blankPage(`/orgs/:org_uid${path}`, name),
  meta: { transition: 'up' },
})

export const orgRoutes: RouteRecordRaw[] = [
  {
    // Invitations carry the long word.
    path: '/organisations:catchAll(.*)',
    redirect: ({ path }) => path.replace('/organisations', '/orgs'),
  },
  blankPage('/orgs', 'Orgs-Index'),
  { path: '/orgs/join', name: 'Orgs-Join', redirect: '/' },
  blankPage('/orgs/new', 'Org-Create'),
  section('', 'Org-Index'),
  section('/feed', 'Org-Feed'),
  section('/people', 'Org-People'),
  section('/teams', 'Org-Teams'),
  section('/patients', 'Org-Patients'),
  blankPage('/orgs/:org_uid/patients/:patient_uid', 'Org-Patient'),
  section('/settings/:tab?', 'Org-Settings'),
  {
    ...blankPage('/orgs/:org_uid/register', 'Org-Registration'),
    meta: { noLoginRequired: true, neverKeepAlive: true, phoneWebAllowed: true, disableGlobalSearch: true },
  },
  blankPage('/orgs/:org_uid/avatar', 'Org-Avatar'),
]
