import { defineAsyncComponent } from 'vue'
import { wait } from '@/core/wait'

/** News of releases, which can wait until the first screen is there. */
export const Updater = defineAsyncComponent(async () => {
  await wait(5000)
  return import('@/shared/frame/Updater.vue')
})
