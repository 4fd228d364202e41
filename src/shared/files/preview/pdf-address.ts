import { isApiHostOf } from '@/core/api-hosts'
import { storedFileAddress } from '@/core/file-address'

/** Where the viewer page shows a stored PDF; `path` is where the server keeps it. */
export const pdfViewerPath = (path: string, apiHost: string): string =>
  `/pdf/viewer.html?raw=${path}:::${apiHost}#pagemode=none`

/**
 * The file that the viewer page is asked for. Anybody can write such an address, and the session
 * goes along with the request: it must lead to a stored file on a server of the host's own.
 */
export function requestedPdf(query: string, host: string): string | undefined {
  const [path, apiHost] = /[?&]raw=([^&]*)/.exec(query)?.[1]?.split(':::') ?? []
  return path && apiHost && isApiHostOf(host, apiHost) ? storedFileAddress(apiHost, path) : undefined
}
