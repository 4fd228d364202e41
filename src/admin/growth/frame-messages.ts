import type { GrowthGraph } from './growth-graph'

/** Messages from the console to the chart in its frame. */
export type ToChart =
  { init: true; graphPadding: number; isDark: boolean } | { isDark: boolean } | { data: GrowthGraph }

/** Messages from the chart to the console. */
export type FromChart = { ready: true } | { renderDone: true; noResults: boolean }

/** Calls `handle` for messages from pages of the same origin, and ignores all others. */
export function hear<Message>(handle: (message: Message) => void): () => void {
  const listen = ({ origin, data }: MessageEvent<Message>) => origin === location.origin && handle(data)
  window.addEventListener('message', listen)
  return () => window.removeEventListener('message', listen)
}
