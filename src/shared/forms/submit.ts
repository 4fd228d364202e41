import { computed, ref } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useRoot } from '@/core/root'

/** What a command gives back: the server's answer, or whether it was done; then the user knows the reason already. */
export type Outcome = Envelope | boolean

/**
 * Sends the commands of a form or of a group of buttons, once at a time, and tells the user about a refusal.
 * With a key, the page's loader covers what takes long, and other screens with the same key wait too.
 */
export function useSubmit(key?: string) {
  const root = useRoot()
  const isSending = ref(false)
  const sending = computed(() => (key ? root.isLoading(key) : isSending.value))
  const failed = ref(false)
  /** Field name to message, for `ServerError`. */
  const errors = ref<Record<string, unknown>>({})

  function setSending(on: boolean) {
    if (key) root.loading(key, on)
    else isSending.value = on
  }

  /** Gives the answer of a success. Otherwise the user has been told, and the screen stays as it is. */
  async function submit<R extends Outcome>(send: () => Promise<R>): Promise<R | undefined> {
    if (sending.value) return
    setSending(true)
    failed.value = false
    errors.value = {}
    try {
      const reply = await send()
      if (typeof reply === 'object') errors.value = reply.errors ?? {}
      const isDone = typeof reply === 'boolean' ? reply : root.succeeded(reply)
      failed.value = !isDone
      if (isDone) return reply
    } catch (failure) {
      failed.value = true
      root.$toaster.response(failure)
    } finally {
      setSending(false)
    }
  }

  return { sending, failed, errors, submit }
}
