import { isApiHostOf } from '@/core/api-hosts'
import { storedFileAddress } from '@/core/file-address'

/** Address of the viewer page for a stored PDF; `path` is the path of the file on the server. */
export const pdfViewerPath = (path: string, apiHost: string): string =>
  `/pdf/viewer.html?raw=${path}:::${apiHost}#pagemode=none`

/**
 * Gives the address of the PDF that the viewer page has to show. Only stored files on the host's own servers
 * are accepted, because the request carries the session token and any website can link to the viewer page.
 */
export function requestedPdf(query: string, host: string): string | undefined {
  const [path, apiHost] = /[?&]raw=([^&]*)/.exec(query)?.[1]?.split(':::') ?? []
  return path && apiHost && isApiHostOf(host, apiHost) ? storedFileAddress(apiHost, path) : undefined
}
