/*
 * Defines the routes under /messages, each built by one helper that is given the conversation
 * list. The index and the thread are imported directly; the manage, files and image pages are
 * import functions, so their code loads on demand.
 */
import type { RouteRecordRaw } from 'vue-router'
import { besideList } from '@/lists/beside-list'
import MessagesIndexPage from './MessagesIndexPage.vue'
import MessagesList from './MessagesList.vue'
import MessageThread from './thread/MessageThread.vue'

const page = besideList(MessagesList)

export const messagesRoutes: RouteRecordRaw[] = [
  page('/messages', 'Messages', MessagesIndexPage, { blankTitle: 'Messages' }),
  page('/messages/:group_uid', 'Messages-View', MessageThread),
  page('/messages/:group_uid/manage', 'Messages-Manage', () => import('./manage/MessagesManage.vue')),
  page('/messages/:group_uid/files', 'Messages-Files', () => import('./MessageFilesPage.vue')),
  page('/messages/:group_uid/image', 'Messages-Image', () => import('./manage/MessagesGroupImage.vue')),
]
