import { ref } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useSubmit } from '@/shared/forms/submit'

/**
 * The field for a code of the second factor. The first code of six digits is sent without a press; after a
 * refusal the user decides.
 */
export function useOneTimeCode(send: (code: string) => Promise<Envelope>) {
  const submission = useSubmit()
  const { errors, submit } = submission
  const token = ref('')
  let firstAttemptOTP = true

  /** Whether the server has taken the code. */
  const sendCode = async () => !!(await submit(() => send(token.value.trim())))

  /** Called with each letter; true once the code was sent by itself and taken. */
  async function autoSubmitOTP(): Promise<boolean> {
    errors.value = {}
    if (!firstAttemptOTP || !/^\d{6}$/.test(token.value.trim())) return false
    firstAttemptOTP = false
    return sendCode()
  }

  return { ...submission, submission, token, sendCode, autoSubmitOTP }
}
