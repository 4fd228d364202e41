import { loadPatiently } from '@/core/lazy'
import { perUser } from '@/core/per-root'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { hasUnsent } from '@/core/store/unsent'

/** Once for each person: what the page that they left could not tell them any more. */
const tellOfLeftErrands = perUser(async (root) => {
  if (!hasUnsent()) return
  const { errands } = await loadPatiently(() => import('../errands'))
  for (const { tellOfLeft } of errands) tellOfLeft(root as MainRoot)
})

export const leftErrandsMixin = rootMixin<object, MainRoot>()({
  created() {
    this.when(this, 'connected', () => void tellOfLeftErrands(this).catch(console.warn))
  },
})
