import { persist } from '@/core/persist'

/** Notices that this person does not want to see again in this browser. */
const storedAs = 'dns'

const read = () => persist.user.getItem<string[]>(storedAs, [])

export const isDismissed = (notice: string): boolean => read().includes(notice)

export function dismissForGood(notice: string): void {
  if (!isDismissed(notice)) persist.user.setItem(storedAs, [...read(), notice])
}
