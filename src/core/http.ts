import type { Envelope } from './protocol'

export const jsonHeaders = { Accept: 'application/json', 'Content-Type': 'application/json' }

export const sorry = 'Something went wrong.'

export interface Answer<T> {
  /** The server reports a success. */
  ok: boolean
  body: T
}

/** Asks the server over HTTP: a POST when there is something to send. Rejects when no readable answer comes. */
export async function askServer<T = Envelope>(url: string, data?: unknown): Promise<Answer<T>> {
  const body = JSON.stringify(data)
  const response = await fetch(url, { method: body ? 'POST' : 'GET', headers: jsonHeaders, body })
  try {
    return { ok: response.ok, body: (await response.json()) as T }
  } catch {
    // The parser's own message quotes the answer.
    throw new Error(sorry)
  }
}

/** Gives an answer back when it is a success, and throws it otherwise. */
export function accepted<T extends Envelope>(body: T, ok = true): T {
  if (ok && !body.error) return body
  throw { ...body, error: body.error ?? sorry }
}

/** Why a call failed: the server's words, or those of the failure. */
export const errorOf = (failure: unknown): string | undefined =>
  failure instanceof Error ? failure.message : (failure as Envelope).error
