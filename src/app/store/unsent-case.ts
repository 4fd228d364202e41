import { loadPatiently } from '@/core/lazy'
import { perUser } from '@/core/per-root'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { unsentCase } from '@/threads/unsent-case'

/** Once for each person: what the page that they left could not tell them any more. */
const tellOfUnsentCase = perUser(async (root) => {
  if (!unsentCase()) return
  const creation = await loadPatiently(() => import('@/threads/case-creation'))
  await creation.tellOfUnsentCase(root as MainRoot)
})

export const unsentCaseMixin = rootMixin<object, MainRoot>()({
  created() {
    this.when(this, 'connected', () => void tellOfUnsentCase(this).catch(console.warn))
  },
})
