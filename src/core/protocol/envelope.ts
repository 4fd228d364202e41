/** What every answer of the server looks like. A present `error` means that the request failed. */
export interface Envelope<T = unknown> {
  data?: T
  error?: string
  /** Field name to message, for forms. */
  errors?: Record<string, unknown>
  /** A text to show on success. */
  message?: string
  /** The kind of toast that the server asks for. */
  level?: string
  schemaErrors?: unknown
  hasMore?: boolean
  total?: number
}

/** A request with an answer: what it sends, the `data` of the answer, and the answer's other fields. */
export interface Request<Data = void, Result = unknown, Beside = unknown> {
  data: Data
  reply: Envelope<Result> & Partial<Beside>
}

/** A request without an answer. */
export interface Notice<Data> {
  data: Data
  reply: void
}

/** For the few requests that are answered without an envelope. */
export interface BareRequest<Data, Reply> {
  data: Data
  reply: Reply | Envelope<never>
}
