import { lazy } from '@/core/lazy'
import { wait } from '@/core/wait'

/** News of releases, which can wait until the first screen is there. */
export const Updater = lazy(async () => {
  await wait(5000)
  return import('@/shared/frame/Updater.vue')
})
