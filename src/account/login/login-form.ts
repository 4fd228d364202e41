import { fieldState, isEmail, isFilled } from '@/shared/composables/form'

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

/** The forms library would weigh more than the whole page, for these three rules. */
export const fieldStates = ({ email, password }: LoginForm, isPasswordNeeded: boolean) => ({
  email: fieldState(email, { required: isFilled(email), email: isEmail(email) }),
  password: fieldState(password, { required: !isPasswordNeeded || !!password }),
})

const decoded = (text: string) => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Reads "#email=…;integration=…;custom_id=…;callback=…", with which other programs open the page. */
export function loginHints(hash: string): Partial<LoginForm> {
  const hints: Partial<LoginForm> = {}
  for (const pair of hash.replace(/^#/, '').split(';')) {
    const [, name, value] = /^(\w+)=(.*)$/.exec(pair.trim()) ?? []
    if (!value) continue
    if (name === 'email') hints.email = decoded(value).trim()
    if (name === 'integration') hints.integration_type = value.trim().toUpperCase()
    if (name === 'custom_id') hints.custom_id = value.trim()
    if (name === 'callback') hints.integration_webhook = value.trim()
  }
  return hints
}
