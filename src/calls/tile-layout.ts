export interface Size {
  width: number
  height: number
}

export const MAX_TILE_WIDTH = 1080
export const DEFAULT_TILE_RATIO = 16 / 9
const FOCUS_SIDE_RATIO = 0.75
const FOCUS_TOP_BOTTOM_RATIO = 0.6
const searchLimit = 5000

function fits(tileWidth: number, count: number, { width, height }: Size): boolean {
  // Counts a row for each tile that is wider than the room, and an empty first row.
  const rows = tileWidth > width ? count + 1 : Math.ceil(count / Math.floor(width / tileWidth))
  return (rows * tileWidth) / DEFAULT_TILE_RATIO <= height
}

/** The greatest width, from `minimum` on, at which this many tiles fit into the room. */
export function getOptimalWidth(minimum: number, count: number, room: Size): number {
  for (let width = minimum; width < searchLimit; width++) if (!fits(width, count, room)) return width - 1
  return 0
}

export interface FocusLayout {
  view: 'side-to-side' | 'top-to-bottom'
  /** The width of the focused tile. */
  width: number
  maxHeight: number
}

/** Places the focused tile beside the others or above them, whichever fills its area better. */
export function focusLayout(
  { width, height }: Size,
  ratio: number,
  isDesktop: boolean,
  windowHeight: number,
): FocusLayout {
  const side = width * FOCUS_SIDE_RATIO
  const top = height * FOCUS_TOP_BOTTOM_RATIO
  const sideFill = ((side - 16) * (side / ratio)) / (side * height)
  const topFill = (top * (Math.min(top * ratio, width) - 16)) / (width * top)
  if (isDesktop && sideFill > topFill) return { view: 'side-to-side', width: side, maxHeight: height }
  return {
    view: 'top-to-bottom',
    width: Math.min(width - 32, top * ratio),
    maxHeight: windowHeight * FOCUS_TOP_BOTTOM_RATIO,
  }
}
