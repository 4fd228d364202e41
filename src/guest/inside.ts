/** Everything that only signed-in guests see, bundled into one file. */
import '@/shared/styles/icons.css'

export { globalComponents } from '@/shared/frame/global'
export { default as GuestMenu } from './GuestMenu.vue'
export { default as GuestChatThread } from './thread/GuestChatThread.vue'
