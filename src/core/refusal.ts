import type { Envelope } from './protocol'

export const sorry = 'Something went wrong.'

/** What a form says whose fields tell the rest. Nothing when no field is wrong. */
export function fieldErrorsText(errors: Envelope['errors'] | null): string | undefined {
  const count = Object.keys(errors ?? {}).length
  if (!count) return undefined
  return count === 1 ? 'Please fix error' : 'Please fix errors'
}

/**
 * Every answer passes here on its way in. The server may name the wrong fields alone, which is a refusal too:
 * code that looks for `error` finds it.
 */
export function withError<T>(reply: T): T {
  const { error, errors } = reply as Envelope
  const text = error ? undefined : fieldErrorsText(errors)
  return text ? { ...reply, error: text } : reply
}

/**
 * The refusal of a command that lacks one of its parameters; nothing when all are there.
 * The server takes an empty list of people for the sender: it must never get one.
 */
export const refuseWithout = (...parameters: unknown[]): Envelope | undefined =>
  parameters.some((parameter) => !parameter || (Array.isArray(parameter) && !parameter.length))
    ? { error: 'Missing parameter' }
    : undefined
