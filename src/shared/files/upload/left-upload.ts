import { once } from '@/core/once'
import type { Envelope } from '@/core/protocol/envelope'
import type { Root } from '@/core/root'
import { nextSendKey } from '@/core/send-key'
import { processHtmlTags } from '@/core/text'

const uploading = once<{ whose: string; key: number }, null, never>({
  kind: 'upload',
  mark: () => null,
  find: async () => ({}),
  missing: (_, { whose }) => `The files for <b>${processHtmlTags(whose)}</b> did not arrive.`,
})

/**
 * Runs an upload. If the page is closed before it ends, the next page tells the user that the files did not
 * arrive.
 */
export const uploadFor = <R extends Envelope>(
  root: Root,
  whose: string | null | undefined,
  upload: () => Promise<R>,
): Promise<R> => uploading.send(root, { whose: whose || 'your conversation', key: nextSendKey() }, upload)

export const tellOfLeftUploads = uploading.tellOfLeft
