import { loadPatiently } from '@/core/lazy'
import { perUser } from '@/core/per-root'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { hasUnsent } from '@/core/store/unsent'

/** Once for each person: what the page that they left could not tell them any more. */
const tellOfUnsentCases = perUser(async (root) => {
  if (!hasUnsent()) return
  const cases = await loadPatiently(() => import('@/threads/unsent-case'))
  cases.tellOfUnsentCases(root as MainRoot)
})

export const unsentCaseMixin = rootMixin<object, MainRoot>()({
  created() {
    this.when(this, 'connected', () => void tellOfUnsentCases(this).catch(console.warn))
  },
})
