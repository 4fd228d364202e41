import { persist } from '@/core/persist'

/** How the two panes of an adaptive layout are arranged. */
export interface AdaptiveState {
  /** One above the other. */
  isColumn: boolean
  /** One at a time. */
  isTabbed: boolean
  /** Too little width is left for pane a. */
  aObscured: boolean
  topAt: 'start' | 'end' | 'b' | false
}

interface Surroundings {
  isMobile: boolean
  /** Size of the window. */
  screen: [width: number, height: number]
  /** Width of the layout. */
  width: number
  /** Which slots have content. */
  has: { a: boolean; b: boolean; top: boolean }
  bCollapsed: boolean
  columnTabbed: boolean
  columnReverse: boolean
}

const openWidth = 351
const collapsedWidth = 44.8
const leastWidthOfA = 350
/** From this window height (px) on, both panes fit above each other. */
const tallWindow = 999

const isUpright = ({ isMobile, screen: [width, height] }: Pick<Surroundings, 'isMobile' | 'screen'>) =>
  isMobile || width < height

/** Whether the panes stand side by side without room for both. */
export const isTooNarrow = (around: Pick<Surroundings, 'isMobile' | 'screen' | 'width'>) =>
  !isUpright(around) && around.width > 0 && around.width - openWidth < leastWidthOfA

export function arrange(around: Surroundings): AdaptiveState {
  const { isMobile, screen, has, columnReverse } = around
  const isColumn = isUpright(around)
  const isTabbed = isColumn && around.columnTabbed && has.a && has.b && (isMobile || screen[1] < tallWindow)
  const widthOfA = around.width - (around.bCollapsed ? collapsedWidth : openWidth)

  const placeTop = () => {
    if (!columnReverse) return 'start'
    if (isTabbed || isMobile) return 'end'
    return isColumn && has.b ? 'b' : 'start'
  }

  return {
    isColumn,
    isTabbed,
    aObscured: !isMobile && widthOfA < leastWidthOfA,
    topAt: has.top && placeTop(),
  }
}

/** Gives the limits for the height of pane b in a column: about a third to two thirds of the layout. */
export function heightRange(layoutHeight: number): [least: number, most: number] {
  return [Math.max(200, layoutHeight * 0.33), layoutHeight * 0.66]
}

export interface AdaptivePreferences {
  bCollapsed: boolean
  /** In pixels. Until the user drags the handle, the panes share the height equally. */
  bPreferredHeight?: number
}

const storeKey = 'adaptiveLayout'
const stored = () => persist.user.getItem<Record<string, AdaptivePreferences>>(storeKey)

export const readPreferences = (layout: string, bCollapsed: boolean): AdaptivePreferences => ({
  bCollapsed,
  ...stored()?.[layout],
})

export function savePreferences(layout: string, preferences: AdaptivePreferences): void {
  persist.user.setItem(storeKey, { ...stored(), [layout]: { ...preferences } })
}
