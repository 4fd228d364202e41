import type { DataOf } from '@/core/protocol'

/**
 * The attribute that marks elements: an optional kind with a colon, a name and, after a bar, a detail such as
 * a person's name.
 */
const mark = 'data-qe-new'

export const pressEvent = 'ontouchstart' in document.documentElement ? 'touchstart' : 'mousedown'

/** The marked elements around the target of an event. */
export interface QeData {
  /** The marks, outermost first. */
  qeValueSegments: string[]
  /** The marks without the part after the bar, which may contain text from users and must not be sent. */
  qeLogSegments: string[]
  qeSelectorSegments: string[]
  logPayload: DataOf<'qe-log'>
  /** The kind of the innermost mark. */
  qeType: string
}

export const markedElement = (element: Element | null | undefined): Element | null =>
  element?.closest(`[${mark}]`) ?? null

export const isMarked = (element: Element): boolean => !!element.getAttribute(mark)

export const normaliseQeSegment = (text: string): string => text.trim().replace(/^:/, '').replace(/:$/, '')

export function getQeData({ type, target }: Pick<Event, 'type' | 'target'>): QeData {
  const innermost = target as Element
  const qeValueSegments: string[] = []
  for (let at: Element | null = innermost; at; at = markedElement(at.parentElement)) {
    const value = at.getAttribute(mark)
    if (value?.trim()) qeValueSegments.unshift(value)
  }
  const normal = qeValueSegments.map(normaliseQeSegment)
  const qeLogSegments = normal.map((value) => value.split('|')[0]!)
  return {
    qeValueSegments,
    qeLogSegments,
    qeSelectorSegments: normal.map((value) => `[${mark}="${value.replace(/["\\]/g, String.raw`\$&`)}"]`),
    logPayload: {
      activity: qeLogSegments.join('/'),
      event_type: `${type}:${innermost.tagName.toLowerCase()}:app`,
    },
    qeType: /^([^:|]*):/.exec(qeValueSegments.at(-1) ?? '')?.[1] ?? '',
  }
}
