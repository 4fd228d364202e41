import type { Envelope } from './protocol'

export const sorry = 'Something went wrong.'

/** Gives the message of a form whose fields show the errors; undefined if no field is wrong. */
export function fieldErrorsText(errors: Envelope['errors'] | null): string | undefined {
  const count = Object.keys(errors ?? {}).length
  if (!count) return undefined
  return count === 1 ? 'Please fix error' : 'Please fix errors'
}

/**
 * Adds `error` to a reply that names only the wrong fields, so that callers have to check nothing else.
 * Applied to every reply of the server.
 */
export function withError<T>(reply: T): T {
  const { error, errors } = reply as Envelope
  const text = error ? undefined : fieldErrorsText(errors)
  return text ? { ...reply, error: text } : reply
}

/**
 * Gives an error if a parameter is missing or an empty list, otherwise undefined. The server applies a
 * command with an empty list of people to the sender, so it must never get one.
 */
export const refuseWithout = (...parameters: unknown[]): Envelope | undefined =>
  parameters.some((parameter) => !parameter || (Array.isArray(parameter) && !parameter.length))
    ? { error: 'Missing parameter' }
    : undefined
