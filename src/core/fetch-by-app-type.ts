import type { BuildInfo } from './build-info'

export interface FetchOptions {
  method?: string
  headers?: Record<string, string>
  credentials?: RequestCredentials
  body?: string
  /** Sent as JSON where there is no body. */
  data?: unknown
}

export interface FetchResult<T> {
  /** "400" as a text when no response arrived. */
  status: number | '400'
  data: T
  error?: unknown
}

const parsed = (data: unknown) => (typeof data === 'string' ? JSON.parse(data) : data)

/** Gives a fetch function that also works in the phone shell, whose origin the server does not allow. */
export function useFetchByAppType(config: { appType?: BuildInfo['appType']; buildInfo?: BuildInfo }) {
  const isPhoneBuild = (config.appType ?? config.buildInfo?.appType) === 'app'

  return async <T>(url: string, options: FetchOptions = {}): Promise<FetchResult<T>> => {
    const { method, headers, credentials, body, data } = options
    try {
      if (isPhoneBuild) {
        if (!window.phoneShell) throw new Error('The phone shell is missing')
        const payload = data ?? parsed(body)
        const answer = await window.phoneShell.request({ url, method, headers, credentials, data: payload })
        return { status: answer.status, data: parsed(answer.data) }
      }
      const text = body ?? (data === undefined ? undefined : JSON.stringify(data))
      const response = await fetch(url, { method, headers, credentials, body: text })
      return { status: response.status, data: await response.json() }
    } catch (error) {
      // Logs only the name, because the message may quote the answer and a session token in it.
      console.error('Request failed', (error as Error).name)
      return { status: '400', data: {} as T, error }
    }
  }
}
