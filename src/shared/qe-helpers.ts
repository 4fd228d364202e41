import type { Root } from '@/core/root'

/** Small pieces that the activity logger and the element inspector of test hosts are made of. */

export const normaliseQeSegment = (text: string): string => text.trim().replace(/^:/, '').replace(/:$/, '')

const batch = 10

/** Tells the server, ten at a time, which elements people reach with the Tab key. */
export function QETabCount(root: Root): void {
  let reached: string[] = []
  document.addEventListener('keydown', ({ key }) => {
    const element = document.activeElement
    if (key !== 'Tab' || !element) return
    reached.push(`${element.tagName.toLowerCase()}[class="${element.className}"]`)
    if (reached.length < batch) return
    void root.qeLog({ activity: `/tabCount/${batch}/${reached.join(':')}`, event_type: 'tabCount' })
    reached = []
  })
}

export const _stripesBG = (angle: number, first: string, second: string): string =>
  `background-image: linear-gradient(${angle}deg, ${first} 8.33%, ${second} 8.33% 50%, ${first} 50% 58.33%, ${second} 58.33%); background-size: 6px 6px;`

export const toUnit = (value: string | number): string => (typeof value === 'number' ? `${value}px` : value)
