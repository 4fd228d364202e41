import { watch } from 'vue'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { Thread } from './thread'
import { quoteOf } from './tools/thread-tools'

/** Whoever may no longer see a thread would never find again what they have written there. */
export function useLostWords(thread: Thread, isGone: () => boolean, typed: () => string | undefined): void {
  const root = useRoot()
  const tell = () => {
    const waiting = thread.messages.filter(({ pending }) => pending)
    const texts = [
      ...waiting.map(({ body }) => quoteOf(body, Infinity)),
      processHtmlTags(typed()?.trim() ?? ''),
    ]
    const words = texts.filter(Boolean).join('<br>')
    if (!words) return
    const notice = `You can no longer write here. This had not been sent: “${words}”`
    root.$toaster.warn(notice, { duration: null, keepAlive: true })
  }
  // A moment later the field is gone, too.
  watch(isGone, (gone) => gone && tell(), { flush: 'sync' })
}
