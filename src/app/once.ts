import type { BusEvent } from '@/core/event-bus'
import type { MainRoot } from '@/core/root'

/** Runs the handler at the next such event only. */
export function once(root: MainRoot, event: BusEvent, handler: () => unknown): void {
  const run = () => {
    root.whenOff(root, event, run)
    handler()
  }
  root.when(root, event, run)
}
