import type { MaybeRefOrGetter } from 'vue'
import { toValue, watch } from 'vue'
import type { Root } from '@/core/root'
import { useRoot } from '@/core/root'
import { beginningOf, notificationText, processHtmlTags } from '@/core/text'
import type { ToastHandle } from './notifications/toaster'

/**
 * Gives a message as markup, with names instead of mentions. Keeps line breaks, because each line may be a
 * dose.
 */
export function quoteOf(message: string | null | undefined, length = Infinity): string {
  const text = notificationText(message?.replace(/\{@\w+:[^}]*:([^:}]+)\}/g, '@$1'))
  return processHtmlTags(text.length > length ? `${beginningOf(text, length)}…` : text).replaceAll(
    '\n',
    '<br>',
  )
}

/**
 * Shows the user a text that was not sent. The toast stays until it is closed, because the text is stored
 * nowhere.
 */
export const giveBack = (
  root: Pick<Root, '$toaster'>,
  lead: string,
  message: string | null | undefined,
): ToastHandle => root.$toaster.warn(`${lead}: “${quoteOf(message)}”`, { duration: null, keepAlive: true })

/**
 * Gives the written text back to the user when the place where they write is lost. With `isKept`, the toast
 * closes when the place is back, because the field still has the text.
 */
export function useGiveBack(
  isLost: () => unknown,
  lead: MaybeRefOrGetter<string>,
  written: () => string | null | undefined | false,
  { isKept = false } = {},
): void {
  const root = useRoot()
  let told: ToastHandle | undefined
  watch(
    () => !!isLost(),
    (lost) => {
      const words = lost && (written() || '').trim()
      if (words) told = giveBack(root, toValue(lead), words)
      else if (isKept) told?.goAway(0)
    },
    // The field is removed right after.
    { flush: 'sync' },
  )
}
