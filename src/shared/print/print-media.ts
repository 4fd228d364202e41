import type { FileObj } from '@/core/records/files'
import type { Root } from '@/core/root'
import { plainFileName } from '@/core/text'

export type PrintMediaEntry = Partial<FileObj> & {
  isFileIcon: boolean
  isImage: boolean
  /** URL of the picture, if it could be loaded. */
  src?: string
}

const isIcon = (mime: string) => !/^image\/(?!.*(heic|bmp))/i.test(mime)

/**
 * Loads the pictures of stored files. Files that are shown as an icon come last. Without a prefix each file's
 * bucket is used.
 */
export async function mediaForPrint(
  root: Root,
  files: (Partial<FileObj> & { removed?: boolean })[],
  prefix?: string,
): Promise<PrintMediaEntry[]> {
  const entries = files
    .filter(({ removed, deleted }) => !removed && !deleted)
    .map((file) => ({
      ...file,
      name: plainFileName(file.name ?? ''),
      isFileIcon: isIcon(file.mime ?? ''),
      isImage: /image\/(?!.*(tiff|gif))/i.test(file.mime ?? ''),
    }))
    .sort((a, b) => Number(a.isFileIcon) - Number(b.isFileIcon))
  return Promise.all(
    entries.map(async (entry) => {
      const path = `${prefix ?? entry.bucket}/${entry.file_uid}`
      try {
        return { ...entry, src: await root.authFetch(entry.isFileIcon ? `${path}/thumb` : path) }
      } catch (failure) {
        console.warn('A picture is printed by its name', failure)
        return entry
      }
    }),
  )
}

/**
 * Loads the names behind all uids in a text or a record. Throws if the record of a user is missing, because a
 * printed note without its author is no valid record.
 */
export async function loadNames(root: Root, content: unknown): Promise<void> {
  const text = JSON.stringify(content) ?? ''
  const found = (kind: string) => [
    ...new Set(
      [...text.matchAll(new RegExp(`${kind}"?:"?([0-9a-f-]{36}(?::\\d+)?)`, 'g'))].map((one) => one[1]!),
    ),
  ]
  const uids = found('user_uid')
  const people = uids.map((uid) => root.knownUser(uid))
  await Promise.all([
    root.getKnownUsers(uids, true),
    root.getKnownTeams(found('(?:team_uid|fromTeam)'), true),
    root.getKnownOrgs(found('org_uid')),
    root.getKnownCase(found('case_key')),
  ])
  // A user whom the server does not know has no name either, but has a load state.
  if (people.some(({ first_name, _loadState, _transient }) => !first_name && !_loadState && !_transient))
    throw new Error('Not everything could be loaded, nothing was printed.')
}
