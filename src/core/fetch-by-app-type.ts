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

/** Requests that must also leave the phone shell, whose web view has another origin than the server allows. */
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
      // The message may quote the answer, and with it a session.
      console.error('Request failed', (error as Error).name)
      return { status: '400', data: {} as T, error }
    }
  }
}
