import type { Envelope } from './protocol'
import { sorry, withError } from './refusal'
import { lostReply } from './socket/messages'

export const jsonHeaders = { Accept: 'application/json', 'Content-Type': 'application/json' }

export interface Answer<T> {
  /** The server reports a success. */
  ok: boolean
  /** The HTTP status; from 500 on, the server has failed. */
  status: number
  body: T
}

/** Sends a POST if there is data, otherwise a GET. Rejects if no readable answer comes. */
export async function askServer<T = Envelope>(
  url: string,
  data?: unknown,
  headers?: Record<string, string>,
): Promise<Answer<T>> {
  const body = JSON.stringify(data)
  const response = await fetch(url, {
    method: body ? 'POST' : 'GET',
    headers: { ...jsonHeaders, ...headers },
    body,
  })
  try {
    return { ok: response.ok, status: response.status, body: (await response.json()) as T }
  } catch {
    // Replaces the parser's message, which quotes the answer.
    throw new Error(sorry)
  }
}

/** Like `askServer`, but never rejects: gives an envelope, with `error` after a refusal or a failure. */
export async function httpApi<T extends Envelope>(url: string, data?: unknown): Promise<T> {
  try {
    const { ok, body } = await askServer<T>(url, data)
    const answer = withError(body)
    return ok || answer.error ? answer : { ...answer, error: sorry }
  } catch (failure) {
    console.warn('The server did not answer:', (failure as Error).message)
    return lostReply() as T
  }
}
