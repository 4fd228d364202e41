import type { FieldState } from '@/shared/forms/form'
import { fieldState } from '@/shared/forms/form'

export const shortestPassword = 10

/** Gives the state of a field for a new password. */
export const newPasswordState = (password: string | null): FieldState =>
  fieldState(password, {
    required: !!password,
    minLength: !password || password.length >= shortestPassword,
  })
