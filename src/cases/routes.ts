import type { RouteRecordRaw } from 'vue-router'
import { besideList } from '@/lists/beside-list'

const files = () => import('./CaseFiles.vue')
const page = besideList(() => import('./CasesList.vue'))

export const casesRoutes: RouteRecordRaw[] = [
  page('/cases', 'Cases', () => import('./CasesIndexPage.vue'), { blankTitle: 'Cases' }),
  page('/cases/new', 'Case-Create', () => import('./CaseCreate.vue')),
  page('/cases/:group_uid', 'Case-View', () => import('./CaseThread.vue')),
  page('/cases/:group_uid/files', 'Case-Files', files),
  page('/cases/team/:team_uid/:case_id', 'Case-Team-Case-View', () => import('./TeamCaseThread.vue')),
  page('/cases/team/:team_uid/:case_id/files', 'Case-Team-Case-Files', files),
]
