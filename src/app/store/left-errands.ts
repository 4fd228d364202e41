import { loadPatiently } from '@/core/lazy'
import { loadOnConnection } from '@/core/persevere'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { hasUnsent } from '@/core/store/unsent'
import { wait } from '@/core/wait'

/** What a page has sent before it ended may be on its way for so long (ms). */
const answerTime = 10_000

/** What a page that has ended could not tell its user any more. */
async function tellOfLeftErrands(root: MainRoot): Promise<{ error?: unknown }> {
  if (!hasUnsent()) return {}
  await wait(answerTime)
  try {
    const { errands } = await loadPatiently(() => import('../errands'))
    const answers = await Promise.all(errands.map(({ tellOfLeft }) => tellOfLeft(root)))
    return { error: answers.includes(false) }
  } catch (error) {
    return { error }
  }
}

export const leftErrandsMixin = rootMixin<object, MainRoot>()({
  created() {
    loadOnConnection(this, () => tellOfLeftErrands(this))
    // Whoever closes a tab comes back to another one.
    this.when(this, 'browser-focus', (isFocused) => {
      if (isFocused && this.wsConnected) void tellOfLeftErrands(this)
    })
  },
})
