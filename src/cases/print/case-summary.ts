import type { CaseRecord } from '@/core/records/cases'
import type { ChatMessage } from '@/core/records/messages'
import { kindOf } from '@/core/records/messages'
import { tidyBody } from '@/core/records/tidy-body'
import type { KnownTeam } from '@/core/records/teams'
import type { Root } from '@/core/root'
import { fullCaseNumber } from '@/core/records/case-label'
import { hidesNote } from '@/core/records/closing-note'
import type { PrintMediaEntry } from '@/shared/print/print-media'
import { loadNames, mediaForPrint } from '@/shared/print/print-media'

export interface PrintedMessage {
  msg: ChatMessage
  media: PrintMediaEntry[]
}

export interface CaseSummary {
  /** The text of the last closing note, if there is one. */
  closingNote?: string
  /** The files that were sent with the case. */
  media: PrintMediaEntry[]
  thread: PrintedMessage[]
}

/**
 * Loads the contents of a printed case. Throws if the conversation does not load, because a print without it
 * would be incomplete.
 */
export async function summariseCase(root: Root, { group_uid }: CaseRecord): Promise<CaseSummary> {
  const request = { group_uid: group_uid!, limit: 1_000_000 }
  const { data, error } = await root.wsApi('chat-history', request)
  if (!data) throw new Error(error ?? 'The conversation could not be loaded, nothing was printed.')
  const messages = data
    .map((msg) => ({ ...msg, body: tidyBody(msg.body) }))
    .filter((msg) => !hidesNote(root.userObj, msg))
    .sort((a, b) => a.timestamp - b.timestamp || a.msg_id - b.msg_id) as ChatMessage[]
  const thread = await Promise.all(
    messages.map(async (msg) => ({ msg, media: await mediaForPrint(root, msg.body.attachedMedia ?? []) })),
  )
  await loadNames(root, messages)
  return {
    closingNote: messages.findLast(({ body }) => kindOf(body)?.isClosingNote)?.body.message,
    // The first message is the case itself, and the second has its files.
    media: thread[1]?.media ?? [],
    thread,
  }
}

const lastNameTypes = ['name:Name - Patient', 'name:Name - Registered User']

/** Gives the file name that a browser offers for the print. */
export function printFilename({ identifiers, case_id }: CaseRecord, team?: KnownTeam): string {
  const name = identifiers.find(({ type, value }) => {
    const isName = lastNameTypes.includes(type ?? '')
    return isName && typeof value === 'object' && value && 'last_name' in value && value.last_name
  })
  const lastName = (name?.value as { last_name?: string } | undefined)?.last_name
  const urn = identifiers.find(({ label, value }) => label?.toLowerCase().includes('urn') && value)
  return [
    'ZoziSummary',
    lastName?.replaceAll(' ', '_'),
    typeof urn?.value === 'string' && urn.value,
    team && fullCaseNumber(team.case_prefix, case_id!),
  ]
    .filter(Boolean)
    .join('_')
}
