import { reactive } from 'vue'

export type CallView = 'tile' | 'full-screen'

interface CallLinkState {
  /** "tile" is the small movable view. */
  callView: CallView
  /** Whether this page joins or holds the user's call, rather than another page or device. */
  startedCall: boolean
  /** The call of this page. Later calls may have the same uid; `initTime` tells them apart. */
  callUid?: string
  initTime?: number | null
  /** Whether this page has just asked all pages of the user to drop the call, and ignores that itself. */
  isRejoining: boolean
  /** Where the user has moved the small view; unset for its initial place. */
  position?: { x: number; y: number }
  /** Whether the next call is simulated. Set by hand in the developer tools. */
  developMode: boolean
}

const idle = {
  callView: 'tile',
  startedCall: false,
  callUid: undefined,
  initTime: undefined,
  isRejoining: false,
  position: undefined,
} as const

/** The state of this page's call, available before the code of the call window is loaded. */
export const callLink = reactive<CallLinkState>({ ...idle, developMode: false })

export const resetCallLink = () => Object.assign(callLink, idle)
