export interface PromptOptions {
  yesText?: string
  /** Anything but a text leaves the no button out. */
  noText?: string | false
  subTextTag?: string | null
  afterButtonText?: string
}

export interface YesNoHandle {
  $inner: HTMLElement
  yes(handler: () => unknown): YesNoHandle
  no(handler: () => unknown): YesNoHandle
}

export interface OkHandle {
  $inner: HTMLElement
  ok(handler: () => unknown): YesNoHandle
}

/** One small dialog at a time over the whole window. */
export interface PromptService {
  yesNo(title: string, text?: string, options?: PromptOptions): YesNoHandle
  ok(title: string, text?: string, options?: PromptOptions & { okText?: string }): OkHandle
  deviceFile(): Promise<'camera' | 'photos'>
  dismiss(): void
  visibility(show?: boolean): void
}
