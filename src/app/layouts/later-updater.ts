import { defineAsyncComponent } from 'vue'

/** News of releases, which can wait until the first screen is there. */
export const Updater = defineAsyncComponent(async () => {
  await new Promise((resolve) => setTimeout(resolve, 5000))
  return import('@/shared/components/Updater.vue')
})
