import type { RouteRecordRaw } from 'vue-router'
import { besideList } from '@/lists/beside-list'

const files = () => import('./CaseFiles.vue')
const teamCase = () => import('./TeamCaseThread.vue')
const page = besideList(() => import('./CasesList.vue'))
const teamPage = besideList(() => import('@/teams/TeamsListPanel.vue'))

export const casesRoutes: RouteRecordRaw[] = [
  page('/cases', 'Cases', () => import('./CasesIndexPage.vue'), { blankTitle: 'Cases' }),
  page('/cases/new', 'Case-Create', () => import('./CaseCreate.vue')),
  page('/cases/:group_uid', 'Case-View', () => import('./CaseThread.vue')),
  page('/cases/:group_uid/files', 'Case-Files', files),
  page('/cases/team/:team_uid/:case_id', 'Case-Team-Case-View', teamCase),
  page('/cases/team/:team_uid/:case_id/files', 'Case-Team-Case-Files', files),
  teamPage('/teams/:team_uid/case/:case_id', 'Team-Case', teamCase),
  teamPage('/teams/:team_uid/case/:case_id/files', 'Team-Case-Files', files),
]
