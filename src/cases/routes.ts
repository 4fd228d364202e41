import type { RouteRecordRaw } from 'vue-router'
import { blankPage } from '@/lists/blank-view'

export const casesRoutes: RouteRecordRaw[] = [
  { ...blankPage('/cases', 'Cases'), meta: { blankTitle: 'Cases' } },
  blankPage('/cases/new', 'Case-Create'),
  blankPage('/cases/:group_uid', 'Case-View'),
  blankPage('/cases/:group_uid/files', 'Case-Files'),
  blankPage('/cases/team/:team_uid/:case_id', 'Case-Team-Case-View'),
  blankPage('/cases/team/:team_uid/:case_id/files', 'Case-Team-Case-Files'),
]
