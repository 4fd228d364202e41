import { lazy } from '@/core/lazy'
import { wait } from '@/core/wait'

/** Announces new releases. Loaded late, so that it does not delay the first screen. */
export const Updater = lazy(async () => {
  await wait(5000)
  return import('@/shared/frame/Updater.vue')
})
