import { once } from '@/core/once'
import type { Envelope } from '@/core/protocol/envelope'
import type { Root } from '@/core/root'
import { nextSendKey } from '@/core/send-key'
import { processHtmlTags } from '@/core/text'

const uploading = once<{ whose: string }, null, never>({
  kind: 'upload',
  mark: () => null,
  find: async () => ({}),
  missing: (_, { whose }) => `The files for <b>${processHtmlTags(whose)}</b> did not arrive.`,
})

/** Nobody has the files before all are stored: when the page ends sooner, another one tells its user. */
export const uploadFor = <R extends Envelope>(
  root: Root,
  whose: string | null | undefined,
  upload: () => Promise<R>,
): Promise<R> =>
  uploading.send(root, `upload:${nextSendKey()}`, { whose: whose || 'your conversation' }, upload)

export const tellOfLeftUploads = uploading.tellOfLeft
