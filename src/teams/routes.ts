import type { RouteRecordRaw } from 'vue-router'
import { besideList } from '@/lists/beside-list'

const page = besideList(() => import('./TeamsListPanel.vue'))
const index = () => import('./TeamIndexPage.vue')

/** The route of a team's section, which enters with the transition "up". */
const section = (path: string, name: string, screen: Parameters<typeof page>[2]) =>
  page(`/teams/:team_uid${path}`, name, screen, { transition: 'up' })

export const teamsRoutes: RouteRecordRaw[] = [
  page('/teams', 'Teams-Index', index),
  { path: '/teams/join', name: 'Teams-Join', redirect: '/' },
  {
    path: '/teams/new/:org_uid?',
    name: 'Team-Create',
    component: () => import('./settings/TeamCreatePage.vue'),
  },
  section('', 'Team-Index', index),
  section('/chat', 'Team-Chat', () => import('./TeamChatPage.vue')),
  section('/people', 'Team-People', () => import('./TeamPeoplePage.vue')),
  section('/files', 'Team-Files', () => import('./TeamFilesPage.vue')),
  section('/cases', 'Team-Cases', () => import('./TeamCasesPage.vue')),
  page(
    '/teams/:team_uid/patient/:patient_uid',
    'Team-Shared-Patient',
    () => import('./TeamSharedPatientPage.vue'),
  ),
  section('/preferences', 'Team-Preferences', () => import('./preferences/TeamPreferencesPage.vue')),
  section('/settings/:tab?', 'Team-Settings', () => import('./settings/TeamSettingsPage.vue')),
  page('/teams/:team_uid/avatar', 'Team-Avatar', () => import('./TeamAvatarPage.vue')),
]
