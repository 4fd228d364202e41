import { fieldState, isEmail, isFilled } from '@/shared/forms/form'

/** What the sign-in form sends. Untouched fields are null. */
export interface LoginForm extends Record<string, unknown> {
  email: string | null
  password: string | null
  /** The code of the second factor. */
  token: string | null
  /** The program that has opened the page, read from the address. */
  integration_type?: string
  custom_id?: string
  integration_webhook?: string
}

export const emptyForm = (): LoginForm => ({ email: null, password: null, token: null })

export const fieldStates = ({ email, password }: LoginForm, isPasswordNeeded: boolean) => ({
  email: fieldState(email, { required: isFilled(email), email: isEmail(email) }),
  password: fieldState(password, { required: !isPasswordNeeded || !!password }),
})

/** Decodes URL-encoded text. Text with an invalid "%" stays as it is. */
export const decoded = (text: string): string => {
  try {
    return decodeURIComponent(text).trim()
  } catch {
    return text.trim()
  }
}

/** Reads "#email=…;integration=…;custom_id=…;callback=…", with which other programs open the public pages. */
export const hashPairs = (hash: string): Record<string, string> =>
  Object.fromEntries(
    hash
      .replace(/^#/, '')
      .split(';')
      .flatMap((pair) => {
        const [, name, value] = /^(\w+)=(.+)$/.exec(pair.trim()) ?? []
        return name && value ? [[name, value.trim()]] : []
      }),
  )

export function loginHints(hash: string): Partial<LoginForm> {
  const { email, integration, custom_id, callback } = hashPairs(hash)
  return {
    ...(email && { email: decoded(email) }),
    ...(integration && { integration_type: integration.toUpperCase() }),
    ...(custom_id && { custom_id }),
    ...(callback && { integration_webhook: callback }),
  }
}
