/** The visible part of the graph. */
export interface View {
  width: number
  height: number
  /** Around the whole graph. */
  padding: number
  zoom: number
  pan: [x: number, y: number]
}

export type ZoomStep = number | 'zoom-in' | 'zoom-out'

export function zoomed(zoom: number, step: ZoomStep): number {
  if (typeof step === 'number') return step
  return step === 'zoom-in' ? zoom * 1.5 : Math.max(1, zoom / 2)
}

const sideOf = ({ width, height, zoom }: View) => Math.min(width, height) * zoom

const fullSize = 768
/** Gives the scale of nodes and lines, which are smaller in a small window. */
export const nodeScale = (view: View): number => Math.min(sideOf(view), fullSize) / fullSize

/** Gives the positions of the nodes in the window, before panning: x and y in turn, as in `positions`. */
export function placesOf(positions: Float32Array, view: View): Float32Array {
  const side = sideOf(view)
  const places = new Float32Array(positions.length)
  for (const [axis, length] of [view.width, view.height].entries()) {
    let [min, max] = [Infinity, -Infinity]
    for (let at = axis; at < positions.length; at += 2) {
      min = Math.min(min, positions[at]!)
      max = Math.max(max, positions[at]!)
    }
    // If all nodes have the same position, they are in the middle.
    const share = (position: number) => (max > min ? (position - min) / (max - min) : 0.5)
    const start = (length - side) / 2 + view.padding
    for (let at = axis; at < positions.length; at += 2)
      places[at] = start + share(positions[at]!) * (side - 2 * view.padding)
  }
  return places
}
