import type { FieldState } from '@/shared/forms/form'
import { fieldState } from '@/shared/forms/form'

export const shortestPassword = 10

/** The rules of a password that somebody chooses. */
export const newPasswordState = (password: string | null): FieldState =>
  fieldState(password, {
    required: !!password,
    minLength: !password || password.length >= shortestPassword,
  })
