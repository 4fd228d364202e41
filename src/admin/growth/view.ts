/** Which part of the graph is seen, and where its nodes stand. */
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
/** Nodes and lines are smaller in a small window. */
export const nodeScale = (view: View): number => Math.min(sideOf(view), fullSize) / fullSize

/** Gives the place of a node in the window; `positions` holds x and y of one after the other. */
export function placer(positions: Float32Array, view: View): (node: number) => [x: number, y: number] {
  const side = sideOf(view)
  const ends = [0, 1].map((axis) => {
    let [min, max] = [Infinity, -Infinity]
    for (let place = axis; place < positions.length; place += 2) {
      min = Math.min(min, positions[place]!)
      max = Math.max(max, positions[place]!)
    }
    return { min, extent: max - min }
  })
  const along = (axis: 0 | 1, length: number, node: number) => {
    const { min, extent } = ends[axis]!
    // All nodes may share one place: then it is the middle.
    const share = extent ? (positions[node * 2 + axis]! - min) / extent : 0.5
    return (length - side) / 2 + view.padding + share * (side - 2 * view.padding) + view.pan[axis]
  }
  return (node) => [along(0, view.width, node), along(1, view.height, node)]
}
