import { reactive } from 'vue'

export type CallView = 'tile' | 'full-screen'

interface CallLinkState {
  /** "tile" is the small movable view. */
  callView: CallView
  /** This page takes the user's call up, or holds it; another page or device may do so instead. */
  startedCall: boolean
  /** The one call that is meant. Later calls may have the same uid; its beginning tells them apart. */
  callUid?: string
  initTime?: number | null
  /** The user's other pages are letting go of the call, and this one must not. */
  isRejoining: boolean
  /** Where the small view was put; else it stands at its starting place. */
  position?: { x: number; y: number }
  /** The next call is a pretended one. Set by hand in the developer tools. */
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

/** What the page knows of its call, also while nothing of the call window is loaded. */
export const callLink = reactive<CallLinkState>({ ...idle, developMode: false })

export const resetCallLink = () => Object.assign(callLink, idle)
