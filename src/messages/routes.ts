import type { RouteRecordRaw } from 'vue-router'
import { besideList } from '@/lists/beside-list'

const page = besideList(async () => (await import('./screens')).MessagesList)

export const messagesRoutes: RouteRecordRaw[] = [
  page('/messages', 'Messages', () => import('./MessagesIndexPage.vue'), { blankTitle: 'Messages' }),
  page('/messages/:group_uid', 'Messages-View', async () => (await import('./screens')).MessageThread),
  page('/messages/:group_uid/manage', 'Messages-Manage', () => import('./manage/MessagesManage.vue')),
  page('/messages/:group_uid/files', 'Messages-Files', () => import('./MessageFilesPage.vue')),
  page('/messages/:group_uid/image', 'Messages-Image', () => import('./manage/MessagesGroupImage.vue')),
]
