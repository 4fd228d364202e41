import type { RouteComponent, RouteRecordRaw } from 'vue-router'

type Screen = () => Promise<RouteComponent>

const ListPanel = () => import('./MessagesList.vue')
/** Stands for the screens that are not there yet. */
const BlankPage = () => import('@/app/components/BlankPage.vue')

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
  besideList('/messages/:group_uid', 'Messages-View', () => import('./thread/MessageThread.vue')),
  besideList('/messages/:group_uid/manage', 'Messages-Manage', () => import('./manage/MessagesManage.vue')),
  besideList('/messages/:group_uid/files', 'Messages-Files', BlankPage),
  besideList('/messages/:group_uid/image', 'Messages-Image', () => import('./manage/MessagesGroupImage.vue')),
]
