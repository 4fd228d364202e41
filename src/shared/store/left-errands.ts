import { loadPatiently } from '@/core/lazy'
import { loadOnConnection } from '@/core/persevere'
import type { Root } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { hasUnsent } from '@/core/store/unsent'
import { wait } from '@/core/wait'

interface Errands {
  /** Each tells what became of it when its page ended too soon, and gives whether the server has answered. */
  errands: ((root: Root) => Promise<boolean>)[]
}

/** What a page has sent before it ended may be on its way for so long (ms). */
const answerTime = 10_000

/** Tells what a page that has ended could not tell its user any more. */
export function leftErrandsMixin(load: () => Promise<Errands>): object {
  async function tell(root: Root): Promise<{ error?: unknown }> {
    if (!hasUnsent()) return {}
    await wait(answerTime)
    try {
      const { errands } = await loadPatiently(load)
      const answers = await Promise.all(errands.map((tellOfLeft) => tellOfLeft(root)))
      return { error: answers.includes(false) }
    } catch (error) {
      return { error }
    }
  }

  return rootMixin<object>()({
    created() {
      loadOnConnection(this, () => tell(this))
      // Whoever closes a tab comes back to another one.
      this.when(this, 'browser-focus', (isFocused) => {
        if (isFocused && this.wsConnected) void tell(this)
      })
    },
  })
}
