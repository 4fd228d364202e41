import { computed, ref } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { Stay } from './stay'
import { isUserChange, useStay } from './stay'

/**
 * The result of a command: the server's reply, or whether it succeeded. After false, the user has already
 * seen the reason.
 */
export type Outcome = Envelope | boolean

/** Adds the name of the record to an error. */
export const naming = (name: string | null | undefined, reply: Envelope): Envelope =>
  name && reply.error ? { error: `${processHtmlTags(name)}: ${reply.error}` } : reply

/**
 * Shows an error until the user closes it, because a user who has left the page assumes that the command
 * succeeded.
 */
const untilRead = { duration: null, keepAlive: true }

interface SubmitOptions {
  /** For `ofPage` and `ofAnybody` see `useStay`. */
  ofPage?: boolean
  ofAnybody?: boolean
  /** Gives the name of the record, which is added to errors after the user has left the page. */
  about?: () => string | null | undefined
  /** Commands do not wait for each other, because each is about something else. */
  inParallel?: boolean
}

/**
 * Sends the commands of a form or of a group of buttons, one at a time, and shows errors. With a key, the
 * page's loader is shown during long requests, and other screens with the same key wait, too.
 */
export function useSubmit(key?: string, { about, inParallel, ...options }: SubmitOptions = {}) {
  const root = useRoot()
  const begin = useStay(options)
  const isSending = ref(false)
  const sending = computed(() => (key ? root.isLoading(key) : isSending.value))
  const failed = ref(false)
  let lastTry: Promise<unknown> | undefined
  /** Messages by field name, for `ServerError`. */
  const errors = ref<Record<string, unknown>>({})

  function setSending(on: boolean) {
    if (key) root.loading(key, on)
    else isSending.value = on
  }

  /**
   * Sends a command. Gives the reply if the command has succeeded and the user is still on the page, so that
   * the caller can open or close something. `done` is also called if the user has left the page, for example
   * to delete a draft; it can send another command. A command with several requests passes each of them to
   * `step`.
   *
   * While a command is under way, further calls send nothing, wait for its end and give undefined. Different
   * commands that can be used at the same time need `inParallel`, or a `useSubmit` each.
   */
  async function submit<R extends Outcome>(
    send: (step: Stay['step']) => Promise<R>,
    done?: (reply: R) => unknown,
  ): Promise<R | undefined> {
    if (sending.value && !inParallel) return void (await lastTry)
    const answer = trySending(send, done)
    lastTry = answer
    return answer
  }

  async function trySending<R extends Outcome>(
    send: (step: Stay['step']) => Promise<R>,
    done?: (reply: R) => unknown,
  ): Promise<R | undefined> {
    const stay = begin()
    // Reads the name before sending, because a removed record has none.
    const name = about?.()
    let isUnderWay = true
    function end() {
      if (isUnderWay) setSending(false)
      isUnderWay = false
    }
    setSending(true)
    failed.value = false
    errors.value = {}
    try {
      const reply = await stay.step(send(stay.step))
      if (typeof reply === 'object') errors.value = reply.errors ?? {}
      const isDone =
        typeof reply === 'boolean'
          ? reply
          : stay.isHere()
            ? root.succeeded(reply)
            : root.succeeded(naming(name, reply), untilRead)
      failed.value = !isDone
      if (!isDone) return
      end()
      done?.(reply)
      if (stay.isHere()) return reply
    } catch (failure) {
      if (isUserChange(failure)) return
      failed.value = true
      root.$toaster.response(failure)
    } finally {
      end()
    }
  }

  return { sending, failed, errors, submit }
}

export type Submission = ReturnType<typeof useSubmit>
