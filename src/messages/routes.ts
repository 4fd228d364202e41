import type { RouteComponent, RouteRecordRaw } from 'vue-router'

type Screen = () => Promise<RouteComponent>

const ListPanel = async () => (await import('./screens')).MessagesList

/** Every screen of the area has the list of conversations beside it. */
const besideList = (path: string, name: string, screen: Screen): RouteRecordRaw => ({
  path,
  name,
  components: { default: screen, ListPanel },
})

export const messagesRoutes: RouteRecordRaw[] = [
  {
    ...besideList('/messages', 'Messages', () => import('./MessagesIndexPage.vue')),
    meta: { blankTitle: 'Messages' },
  },
  besideList('/messages/:group_uid', 'Messages-View', async () => (await import('./screens')).MessageThread),
  besideList('/messages/:group_uid/manage', 'Messages-Manage', () => import('./manage/MessagesManage.vue')),
  besideList('/messages/:group_uid/files', 'Messages-Files', () => import('./files/MessageFilesPage.vue')),
  besideList('/messages/:group_uid/image', 'Messages-Image', () => import('./manage/MessagesGroupImage.vue')),
]
