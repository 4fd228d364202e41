import { computed, ref } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { Stay } from './stay'
import { isUserChange, useStay } from './stay'

/** What a command gives back: the server's answer, or whether it was done; then the user knows the reason already. */
export type Outcome = Envelope | boolean

/** Says whom or what a refusal is about. */
export const naming = (name: string | null | undefined, reply: Envelope): Envelope =>
  name && reply.error ? { error: `${processHtmlTags(name)}: ${reply.error}` } : reply

/** Whoever has gone on believes that it is done. */
const untilRead = { duration: null, keepAlive: true }

interface SubmitOptions {
  /** See `useStay`, also for the next. */
  ofPage?: boolean
  ofAnybody?: boolean
  /** Names the record to whoever has gone on to another one when a refusal comes. */
  about?: () => string | null | undefined
  /** Each command is about something else, and waits for none. */
  inParallel?: boolean
}

/**
 * Sends the commands of a form or of a group of buttons, once at a time, and tells the user about a refusal.
 * With a key, the page's loader covers what takes long, and other screens with the same key wait too.
 */
export function useSubmit(key?: string, { about, inParallel, ...options }: SubmitOptions = {}) {
  const root = useRoot()
  const begin = useStay(options)
  const isSending = ref(false)
  const sending = computed(() => (key ? root.isLoading(key) : isSending.value))
  const failed = ref(false)
  let lastTry: Promise<unknown> | undefined
  /** Field name to message, for `ServerError`. */
  const errors = ref<Record<string, unknown>>({})

  function setSending(on: boolean) {
    if (key) root.loading(key, on)
    else isSending.value = on
  }

  /**
   * Gives the answer of a success to whoever is still there: what follows may open, close or lead elsewhere.
   * Otherwise the user has been told, and the screen stays as it is. What must follow a success in any case,
   * such as forgetting a draft, belongs into `done`, which may send what comes next. A command of several requests
   * waits for each with `step`. While one is on its way another press sends nothing, and gives nothing once that is
   * answered: different commands that can be pressed meanwhile need `inParallel`, or a submission each.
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
    // A record that was taken away has no name any more.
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
