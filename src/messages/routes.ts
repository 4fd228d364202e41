import type { RouteRecordRaw } from 'vue-router'
import { blankPage } from '@/app/blank-view'

export const messagesRoutes: RouteRecordRaw[] = [
  { ...blankPage('/messages', 'Messages'), meta: { blankTitle: 'Messages' } },
  blankPage('/messages/:group_uid', 'Messages-View'),
  blankPage('/messages/:group_uid/manage', 'Messages-Manage'),
  blankPage('/messages/:group_uid/files', 'Messages-Files'),
  blankPage('/messages/:group_uid/image', 'Messages-Image'),
]
