import { computed, ref } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useRoot } from '@/core/root'

/** Sends a form under a loading key: once at a time, and only an answer without an error counts as done. */
export function useSubmit(key: string) {
  const root = useRoot()
  const sending = computed(() => root.isLoading(key))
  const failed = ref(false)
  /** Field name to message, for `ServerError`. */
  const errors = ref<Record<string, unknown>>({})

  /** Gives the answer of a success. Otherwise the error has been shown. */
  async function submit<R extends Envelope>(send: () => Promise<R>): Promise<R | undefined> {
    if (sending.value) return
    root.loading(key, true)
    failed.value = false
    errors.value = {}
    try {
      const reply = await send()
      errors.value = reply.errors ?? {}
      failed.value = !root.succeeded(reply)
      if (!failed.value) return reply
    } catch (failure) {
      failed.value = true
      root.$toaster.response(failure)
    } finally {
      root.loading(key, false)
    }
  }

  return { sending, failed, errors, submit }
}
