import { persist } from '@/core/persist'
import type { Root } from '@/core/root'

/** Notices that the user does not want to see again in this browser. */
const storedAs = 'dns'

const read = () => persist.user.getItem<string[]>(storedAs, [])

const isDismissed = (notice: string): boolean => read().includes(notice)

export function dismissForGood(notice: string): void {
  if (!isDismissed(notice)) persist.user.setItem(storedAs, [...read(), notice])
}

interface Suggestion {
  notice: string
  /** Key of the system message. */
  key?: string
  text: string
  /** Text of the button that accepts. */
  accept: string
  onAccept(): unknown
}

/** Shows the suggestion until the user accepts or dismisses it. */
export function suggest(root: Root, { notice, key = notice, text, accept, onAccept }: Suggestion): void {
  if (isDismissed(notice)) return
  const answer = (next?: () => unknown) => (done: () => void) => {
    dismissForGood(notice)
    done()
    next?.()
  }
  root.addSystemMessage({
    key,
    level: 'NORMAL',
    icon: 'icon-alert',
    text,
    action: [
      { text: 'Dismiss', class: 'subtle-action', onClick: answer() },
      { text: accept, onClick: answer(onAccept) },
    ],
  })
}
