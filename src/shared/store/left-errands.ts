import { loadPatiently } from '@/core/lazy'
import { loadOnConnection } from '@/core/persevere'
import type { Root } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { hasUnsent } from '@/core/store/unsent'
import { wait } from '@/core/wait'

interface Errands {
  /**
   * Each tells the user what became of a request whose page was closed, and gives whether the server has
   * answered.
   */
  errands: ((root: Root) => Promise<boolean>)[]
}

/** How long the requests of a closed page can take (ms). */
const answerTime = 10_000

/** Tells the user the results that a closed page could not show. */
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
      // Checks again when this tab gets the focus, because the user may have closed another one.
      this.when(this, 'browser-focus', (isFocused) => {
        if (isFocused && this.wsConnected) void tell(this)
      })
    },
  })
}
