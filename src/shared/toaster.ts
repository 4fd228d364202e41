import type { Envelope } from '@/core/protocol/envelope'

export interface ToastHandle {
  /** Closes the toast after the delay in milliseconds. */
  goAway(delay?: number): void
  disposed(): boolean
}

export interface ToastAction {
  /** Markup. */
  text?: string
  class?: string
  onClick?(event: Event, toast: ToastHandle): void
}

export interface ToastOptions {
  /** Milliseconds; null keeps the toast until it is closed. */
  duration?: number | null
  action?: ToastAction | ToastAction[]
  className?: string
  onComplete?(): void
  /** Outlives a change of screen. */
  keepAlive?: boolean
  /** A name by which `close` finds the toast; taken by `show` only. */
  key?: string
}

export interface BroadcastSettings {
  level?: string
  org_uid?: string
  team_uid?: string
  avatarHost?: string
}

/** Short messages at the top of the window. All texts are markup and are sanitised. */
export interface Toaster {
  readonly FAST_SPEED: number
  readonly NORMAL_SPEED: number
  readonly SLOW_SPEED: number
  readonly CLOSE_ACTION: ToastAction
  show(text: string, options?: ToastOptions): ToastHandle
  info(text: string, options?: ToastOptions): ToastHandle
  success(text: string, options?: ToastOptions): ToastHandle
  error(text: string, options?: ToastOptions): ToastHandle
  warn(text: string, options?: ToastOptions): ToastHandle
  close(key: string): void
  customClear(all?: boolean, position?: string | null): void
  /** The right toast for an answer of the server, or for an exception. */
  response(reply: Envelope | Error | unknown, options?: ToastOptions): ToastHandle
  broadcast(text: string, settings: BroadcastSettings, options?: ToastOptions): void
}
