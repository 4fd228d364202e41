import { getCurrentInstance } from 'vue'
import type { BusEvent, BusEvents } from './event-bus'
import { useRoot } from './root'

/** Listens to an event of the bus until the current component is unmounted. */
export function useWhen<E extends BusEvent>(event: E, handler: (payload: BusEvents[E]) => unknown): void {
  useRoot().when(getCurrentInstance()!.proxy!, event, handler)
}
