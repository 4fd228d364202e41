import type { GrowthGraph } from './growth-graph'

/** What the console tells the chart in its frame. */
export type ToChart =
  { init: true; graphPadding: number; isDark: boolean } | { isDark: boolean } | { data: GrowthGraph }

/** What the chart answers. */
export type FromChart = { ready: true } | { renderDone: true; noResults: boolean }

/** Both are pages of one site: nobody else is heard. */
export function hear<Message>(handle: (message: Message) => void): () => void {
  const listen = ({ origin, data }: MessageEvent<Message>) => origin === location.origin && handle(data)
  window.addEventListener('message', listen)
  return () => window.removeEventListener('message', listen)
}
