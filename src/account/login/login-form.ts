import { fieldState, isEmail, isFilled } from '@/shared/forms/form'

/** What the sign-in form sends. Fields that nobody has touched are null. */
export interface LoginForm extends Record<string, unknown> {
  email: string | null
  password: string | null
  /** The code of the second factor. */
  token: string | null
  /** Who led the person here, from the address of the page. */
  integration_type?: string
  custom_id?: string
  integration_webhook?: string
}

export const emptyForm = (): LoginForm => ({ email: null, password: null, token: null })

export const fieldStates = ({ email, password }: LoginForm, isPasswordNeeded: boolean) => ({
  email: fieldState(email, { required: isFilled(email), email: isEmail(email) }),
  password: fieldState(password, { required: !isPasswordNeeded || !!password }),
})

/** A stray "%" belongs to the text. */
export const decoded = (text: string): string => {
  try {
    return decodeURIComponent(text).trim()
  } catch {
    return text.trim()
  }
}

/** The pairs of "#email=…;integration=…;custom_id=…;callback=…", with which other programs open the public pages. */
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
