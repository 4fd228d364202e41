import type { RouteRecordRaw } from 'vue-router'
import { blankPage } from '@/lists/blank-view'

/** A section of a team, which comes up from below. */
const section = (path: string, name: string): RouteRecordRaw => ({
  ...blankPage(`/teams/:team_uid${path}`, name),
  meta: { transition: 'up' },
})

export const teamsRoutes: RouteRecordRaw[] = [
  blankPage('/teams', 'Teams-Index'),
  { path: '/teams/join', name: 'Teams-Join', redirect: '/' },
  blankPage('/teams/new/:org_uid?', 'Team-Create'),
  section('', 'Team-Index'),
  section('/chat', 'Team-Chat'),
  section('/people', 'Team-People'),
  section('/files', 'Team-Files'),
  section('/cases', 'Team-Cases'),
  {
    path: '/teams/:team_uid/case/:case_id',
    name: 'Team-Case',
    component: () => import('@/cases/TeamCaseThread.vue'),
  },
  {
    path: '/teams/:team_uid/case/:case_id/files',
    name: 'Team-Case-Files',
    component: () => import('@/cases/CaseFiles.vue'),
  },
  blankPage('/teams/:team_uid/patient/:patient_uid', 'Team-Shared-Patient'),
  section('/preferences', 'Team-Preferences'),
  section('/settings/:tab?', 'Team-Settings'),
  blankPage('/teams/:team_uid/avatar', 'Team-Avatar'),
]
