import { once } from '../once'
import type { Envelope } from '../protocol'
import type { AttachedMedia, MessageBody, ThreadMessage } from '../records/messages'
import type { Root } from '../root'
import { processHtmlTags } from '../text'
import type { Threads } from './thread-engine'
import { isCorrected } from './thread-engine'

interface Shared {
  uid: string
  name?: string | null
}

const hasFiles = (messages: ThreadMessage[], { files = [] }: AttachedMedia) => {
  const there = messages.flatMap(({ body }) => body.attachedMedia ?? []).map(({ file_uid }) => file_uid)
  return files.every(({ file_uid }) => there.includes(file_uid))
}

const patientsIn = (messages: ThreadMessage[]) => messages.flatMap(({ body }) => body.attachedPatient ?? [])

/** Shares files and patients in the threads of one kind, each once. */
export function threadSharing<M extends ThreadMessage>(kind: string, threadsOf: (root: Root) => Threads<M>) {
  const own = {
    mark: (root: Root, { uid }: Shared) => threadsOf(root).kind.newestId(uid),
    async find(root: Root, { uid }: Shared, after: number) {
      const { data, error } = await threadsOf(root).ownSince(uid, after)
      return { made: data, error }
    },
  }
  const placeOf = ({ name }: Shared) => `<b>${processHtmlTags(name || 'your conversation')}</b>`
  const notShared = (what: string, shared: Shared) => `The ${what} for ${placeOf(shared)} did not arrive.`

  const files = once<Shared & { media: AttachedMedia }, number, true>({
    kind: `${kind}-files`,
    mark: own.mark,
    async find(root, shared, after) {
      const { made = [], error } = await own.find(root, shared, after)
      return { error, made: hasFiles(made, shared.media) || undefined }
    },
    missing: (_, shared, made) => (made ? undefined : notShared('files', shared)),
  })

  const patients = once<Shared & { patients: string[] }, number, M[]>({
    kind: `${kind}-patients`,
    ...own,
    missing(_, shared, made = []) {
      const there = patientsIn(made)
      return shared.patients.every((uid) => there.includes(uid)) ? undefined : notShared('patients', shared)
    },
  })

  const corrections = once<Shared & { msg_id: number; body: MessageBody }, null, true>({
    kind: `${kind}-edit`,
    mark: () => null,
    async find(root, { uid, msg_id, body }) {
      const { data, error } = await threadsOf(root).kind.fetchSingle(uid, msg_id)
      const versions = [data, ...(data?.history ?? [])]
      return { error, made: versions.some((version) => isCorrected(version?.body, body)) || undefined }
    },
    missing: (_, shared, made) =>
      made ? undefined : `Your change of a message to ${placeOf(shared)} was not saved.`,
  })

  return {
    /** Sends a correction. If the page is closed before it arrives, the next page tells the user. */
    correct(root: Root, uid: string, msg_id: number, body: MessageBody, send: () => Promise<Envelope>) {
      const name = threadsOf(root).kind.nameOf(uid)
      return corrections.send(root, { uid, name, msg_id, body }, send)
    },

    shareFiles(root: Root, uid: string, media: AttachedMedia, send: () => Promise<Envelope>) {
      const shared = { uid, name: threadsOf(root).kind.nameOf(uid), media }
      return files.send(root, shared, async (made): Promise<Envelope> => (made ? {} : send()))
    },

    sharePatients(
      root: Root,
      uid: string,
      wanted: string[],
      send: (patients: string[]) => Promise<Envelope>,
    ) {
      const shared = { uid, name: threadsOf(root).kind.nameOf(uid), patients: wanted }
      return patients.send(root, shared, async (made = []): Promise<Envelope> => {
        const there = patientsIn(made)
        const missing = wanted.filter((patient) => !there.includes(patient))
        return missing.length ? send(missing) : {}
      })
    },

    tellOfLeft: async (root: Root) =>
      !(await Promise.all([files, patients, corrections].map(({ tellOfLeft }) => tellOfLeft(root)))).includes(
        false,
      ),
  }
}
