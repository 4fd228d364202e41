import { watch } from 'vue'
import { useRoot } from '@/core/root'
import { giveBack } from '@/shared/frame/give-back'
import type { Thread } from './thread'

/** Whoever may no longer see a thread would never find again what they have written there. */
export function useLostWords(thread: Thread, isGone: () => boolean, typed: () => string | undefined): void {
  const root = useRoot()
  const tell = () => {
    const waiting = thread.messages.filter(({ pending }) => pending)
    const words = [...waiting.map(({ body }) => body.message), typed()?.trim()].filter(Boolean).join('\n')
    if (words) giveBack(root, 'You can no longer write here. This had not been sent', words)
  }
  // A moment later the field is gone, too.
  watch(isGone, (gone) => gone && tell(), { flush: 'sync' })
}
