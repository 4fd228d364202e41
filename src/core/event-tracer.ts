import { v4 as uuid } from 'uuid'
import { scrub, SCRUBBED, scrubLinks } from './scrub'

export interface Trace {
  event: string
  payload?: unknown
  /** Epoch milliseconds. */
  timestamp: number
  meta: Record<string, unknown>
}

export interface TracerOptions {
  /** How many traces are kept; without a positive whole number, all. */
  max?: number
  scrub?: (event: string, payload: unknown) => unknown
  /** Goes into the meta of every trace. */
  meta?: Record<string, unknown>
  /** Names this run of tracing. */
  groupUid?: string
  ontrace?: (trace: Trace) => void
}

/** Longer lists are cut before they are copied, because copying them would block the page. */
const longestList = 100
const shorten = (_: string, value: unknown) =>
  Array.isArray(value) && value.length > longestList ? value.slice(0, longestList) : value

/** Makes a tracer, which records the latest events of the client. */
export function messagePayloadTracer(defaults: TracerOptions = {}) {
  let traces: Trace[] = []
  let options: TracerOptions | null = null

  const copyOf = (event: string, payload: unknown) => {
    if (payload === undefined) return undefined
    let copy: unknown
    try {
      copy = JSON.parse(JSON.stringify(payload, shorten))
    } catch {
      return '!!! failed to copy payload'
    }
    try {
      return options?.scrub ? options.scrub(event, copy) : copy
    } catch {
      return SCRUBBED
    }
  }

  const tracer = {
    init(given: TracerOptions = {}) {
      traces = []
      options = { max: 100, ...defaults, ...given }
    },
    trace(event: string, payload?: unknown, meta: Record<string, unknown> = {}) {
      if (!options) return
      const trace = {
        event,
        payload: copyOf(event, payload),
        timestamp: Date.now(),
        meta: { ...options.meta, ...meta },
      }
      const { max = 0 } = options
      if (Number.isInteger(max) && max > 0 && traces.length >= max) traces.shift()
      traces.push(trace)
      options.ontrace?.(trace)
    },
    /** Gives the traces and removes them from the tracer. */
    dump() {
      const taken = traces
      traces = []
      return taken
    },
    clear() {
      traces = []
    },
    destroy() {
      traces = []
      options = null
    },
    get traces(): Trace[] {
      return [...traces]
    },
    get options(): TracerOptions {
      return { ...options }
    },
  }
  return tracer
}

/** Requests and pushes that consist of session tokens. */
const tokenEvents = ['yarv:send:logout', 'yarv:send:expire-sessions', 'yarv:onmessage:sessions-expired']

/** Hides secrets and personal data in a payload. Changes it in place, so the caller passes a copy. */
export function eventTracerScrubber(event: string, payload: unknown): unknown {
  if (tokenEvents.includes(event)) return SCRUBBED
  if (event === 'routeChange') return scrubLinks(String(payload))
  // Adds missing texts, so that the trace does not show whether the user has entered them.
  if (event === 'yarv:send:team-create-case') payload = { subject: '', message: '', ...(payload as object) }
  if (event === 'yarv:send:create-patient') return scrub(payload, 'patientObj')
  return event.startsWith('yarv:') ? scrub({ data: payload }).data : scrub(payload)
}

const sharedTracer = messagePayloadTracer({ scrub: eventTracerScrubber })

export const useEventTracer = () => sharedTracer

/** Keeps only the last 70 traces as long as the user's traces are not uploaded. */
export const eventTracerBeforeEnabled = () =>
  sharedTracer.init({ max: 70, groupUid: uuid(), meta: { beforeEnabled: true } })

eventTracerBeforeEnabled()
