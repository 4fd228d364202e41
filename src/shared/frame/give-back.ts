import type { MaybeRefOrGetter } from 'vue'
import { toValue, watch } from 'vue'
import type { Root } from '@/core/root'
import { useRoot } from '@/core/root'
import { beginningOf, notificationText, processHtmlTags } from '@/core/text'

/** A message as markup, with names in place of mentions. Its lines stay apart: each may be a dose. */
export function quoteOf(message: string | null | undefined, length = Infinity): string {
  const text = notificationText(message?.replace(/\{@\w+:[^}]*:([^:}]+)\}/g, '@$1'))
  return processHtmlTags(text.length > length ? `${beginningOf(text, length)}…` : text).replaceAll(
    '\n',
    '<br>',
  )
}

/** Gives words that went nowhere back to their writer. Nothing else has them: they stay until they are put away. */
export const giveBack = (
  root: Pick<Root, '$toaster'>,
  lead: string,
  message: string | null | undefined,
): unknown => root.$toaster.warn(`${lead}: “${quoteOf(message)}”`, { duration: null, keepAlive: true })

/** Whoever loses the place that they write in would never find their words again. */
export function useGiveBack(
  isLost: () => unknown,
  lead: MaybeRefOrGetter<string>,
  written: () => string | null | undefined | false,
): void {
  const root = useRoot()
  watch(
    () => !!isLost(),
    (lost) => {
      const words = lost && (written() || '').trim()
      if (words) giveBack(root, toValue(lead), words)
    },
    // A moment later the field is gone, too.
    { flush: 'sync' },
  )
}
