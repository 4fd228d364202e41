import { ref } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useSubmit } from '@/shared/forms/submit'

/**
 * The field for a code of the second factor. The first complete code is sent without a press of the button;
 * after a refusal the user has to press it.
 */
export function useOneTimeCode(send: (code: string) => Promise<Envelope>) {
  const submission = useSubmit()
  const { errors, submit } = submission
  const token = ref('')
  let firstAttemptOTP = true

  /** Sends the code unless the server has just refused it. Gives whether the server has accepted it. */
  const sendCode = async () => !errors.value.token && !!(await submit(() => send(token.value.trim())))

  /** Called on each input. Gives true if it has sent the code and the server has accepted it. */
  async function autoSubmitOTP(): Promise<boolean> {
    errors.value = {}
    if (!firstAttemptOTP || !/^\d{6}$/.test(token.value.trim())) return false
    firstAttemptOTP = false
    return sendCode()
  }

  return { ...submission, submission, token, sendCode, autoSubmitOTP }
}
