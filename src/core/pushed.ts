import { inPieces } from './in-pieces'
import { perUser, stayAt } from './per-root'
import type { Envelope, PushName, Pushes } from './protocol'
import type { PostRecord } from './protocol/orgs'
import type { CallObj } from './records/calls'
import type { CaseRecord } from './records/cases'
import type { ChatGroup } from './records/messages'
import type { ContactGroup, KnownUser } from './records/people'
import { isSame } from './plain'
import type { Root } from './root'
import { lostReply } from './socket'

/** The records that the server both pushes and sends as answers, with the function that gives their key. */
const keys = {
  user: (user: Partial<KnownUser>) => user.user_uid!,
  contact: (uid: string) => uid,
  contactGroup: (group: ContactGroup) => group.contact_group_uid,
  settings: (_settings: object) => 'own',
  team: (team: { team_uid: string }) => team.team_uid,
  teamLabels: (labels: { team_uid: string }) => labels.team_uid,
  org: (org: { org_uid: string }) => org.org_uid,
  post: (post: Pick<PostRecord, 'org_uid' | 'post_id'>) => `${post.org_uid}:${post.post_id}`,
  patient: (patient: { patient_uid: string }) => patient.patient_uid,
  group: (group: Partial<ChatGroup>) => group.group_uid!,
  case: (item: Partial<CaseRecord>) => item.case_key!,
  call: (call: Partial<CallObj>) => call.callUid!,
}

type Kind = keyof typeof keys
type Told<K extends Kind> = Parameters<(typeof keys)[K]>[0]

/** A record, or its key alone. */
type Named<K extends Kind> = Told<K> | string

const keyOf = <K extends Kind>(kind: K, record: Named<K>): string =>
  typeof record === 'string' ? record : keys[kind](record as never)

interface News {
  kind: Kind
  key: string
  isWhole: boolean
}

const about =
  <K extends Kind>(kind: K, isWhole: (record: Told<K>) => boolean) =>
  (pushed: Named<K> | Named<K>[]): News[] =>
    ([pushed].flat() as Named<K>[])
      .filter(Boolean)
      .map((record) => ({ kind, key: keyOf(kind, record), isWhole: isWhole(record as Told<K>) }))

/** For pushes that hold the whole record, or remove it. */
const whole = <K extends Kind>(kind: K) => about(kind, () => true)
const part = <K extends Kind>(kind: K) => about(kind, () => false)

/** These pushes cannot be overwritten by an older reply. */
const nothing = (): News[] => []

/** The records that each push changes. A push that is missing here can be undone by an older answer. */
const newsIn: { [N in PushName]: (data: Pushes[N]) => News[] } = {
  'sessions-expired': nothing,
  // The store of the own user compares single fields itself, because this page changes them, too.
  'update-user': nothing,
  'user-settings-update': part('settings'),
  'add-contact': nothing,
  'push-contact-group': whole('contactGroup'),
  'remove-contact-group': whole('contactGroup'),
  'update-contact': about('user', (user) => !!user.first_name),
  'remove-contact': whole('contact'),
  'update-unreads': nothing,
  'direct-notify': nothing,
  'push-notify': nothing,
  'reregister-push-service': nothing,
  // Threads keep the later version of each message themselves.
  'new-chat-message': nothing,
  'updated-chat-message': nothing,
  'new-team-message': nothing,
  'updated-team-message': nothing,
  'new-chat-group': (group) => [
    ...about('group', (one) => !!one.members)(group),
    // The push also changes the time of the last message about its cases.
    ...part('case')(group.case_keys ?? []),
  ],
  // Chat groups keep the later read time themselves.
  'chat-last-read': nothing,
  'team-message-last-read': nothing,
  'patient-push': whole('patient'),
  'patient-retract': part('patient'),
  'updated-patient-note': part('patient'),
  'org-push': whole('org'),
  'org-user-context-push': part('org'),
  'org-post-push': whole('post'),
  'org-post-user-context-push': part('post'),
  'team-push': whole('team'),
  'team-user-context-push': part('team'),
  'team-labels-update': whole('teamLabels'),
  // These settings come only as pushes.
  'team-user-settings': nothing,
  'case-push': about('case', (item) => !!item.subject),
  'rtc-sync-call': whole('call'),
  'rtc-kill-call': whole('call'),
  'rtc-kill-daily-instance': nothing,
  'rtc-peer-offer': nothing,
  'rtc-peer-answer': nothing,
  'rtc-peer-ice-relay': nothing,
  'new-file': nothing,
  'new-admin-bulk-integrations': nothing,
  'sent-guest-upgrade-user-uids': nothing,
}

/** The number of the last push about a record, and of the last push that held all of it. */
interface Mark {
  latest: number
  whole: number
}

const toldTo = perUser(() => ({ count: 0, marks: new Map<Kind, Map<string, Mark>>() }))

function marksOf(root: Root, kind: Kind) {
  const { marks } = toldTo(root)
  const known = marks.get(kind) ?? new Map<string, Mark>()
  marks.set(kind, known)
  return known
}

/** Passes records to `take`, after a failure one by one, so that the others are still stored. */
function handOver<T>(records: T[], take: (records: T[]) => unknown): void {
  try {
    take(records)
  } catch (failure) {
    if (records.length < 2) return console.error('A record could not be read:', failure)
    for (const record of records) handOver([record], take)
  }
}

/** Passes a push to its store and notes its records, so that older answers do not overwrite them. */
export function takePush<N extends PushName>(root: Root, name: N, data: Pushes[N]): void {
  const handler = (root as unknown as Record<string, (data: unknown) => void>)[`on-${name}`]!
  // Ignores a push that lacks the data of its handler.
  if ((data ?? null) === null && handler.length) return
  const told = toldTo(root)
  const number = ++told.count
  for (const { kind, key, isWhole } of newsIn[name]?.(data) ?? []) {
    const marks = marksOf(root, kind)
    marks.set(key, { latest: number, whole: isWhole ? number : (marks.get(key)?.whole ?? 0) })
  }
  if (Array.isArray(data)) handOver(data, handler)
  else handler(data)
}

/**
 * Sends a change and calls `show` after a success, because the push with the change may come later. If the
 * result of `read` has changed meanwhile, the push has already come and `show` is not called.
 */
export async function sendChange<R extends Envelope>(
  root: Root,
  read: () => unknown,
  send: () => Promise<R>,
  show: () => void,
): Promise<R> {
  let isPushed = false
  const look = (now: unknown, before: unknown) => (isPushed ||= !isSame(now, before))
  const stop = root.$watch(read, look, { flush: 'sync' })
  const reply = await send()
  stop()
  if (!reply.error && !isPushed) show()
  return reply
}

type RecordOf<R> = R extends { data?: infer D } ? (D extends (infer T)[] ? T : NonNullable<D>) : never

interface Answer<K extends Kind, R> {
  /** The server's reply, or a lost reply if the user has signed out meanwhile. */
  reply: R
  /** Whether a push has changed the record since the request, so that the answer is outdated. */
  isOvertaken(record: Named<K>): boolean
  /** Gives the keys, among these or all, that were pushed only in part and must be requested again. */
  partly(among?: Named<K>[]): string[]
  /** Passes the records that are not outdated to `take`, in pieces. */
  store(take: (records: RecordOf<R>[]) => unknown): Promise<void>
}

/**
 * Requests records. The answer may be older than pushes that arrive before it: records that these have
 * changed are not stored again.
 */
export async function askFor<K extends Kind, R extends Envelope<Told<K> | Told<K>[]>>(
  root: Root,
  kind: K,
  ask: () => Promise<R>,
): Promise<Answer<K, R>> {
  const isOurs = stayAt(root)
  const since = toldTo(root).count
  const marks = marksOf(root, kind)
  const isOvertaken = (record: Named<K>) => (marks.get(keyOf(kind, record))?.latest ?? 0) > since
  const isPartial = (key: string) => isOvertaken(key) && marks.get(key)!.whole <= since
  const reply = await ask()
  return {
    reply: isOurs() ? reply : (lostReply() as R),
    isOvertaken,
    partly: (among = [...marks.keys()]) => among.map((record) => keyOf(kind, record)).filter(isPartial),
    async store(take) {
      const records = [reply.data ?? []].flat() as (Told<K> & RecordOf<R>)[]
      // The user may sign out between two pieces.
      await inPieces(records, (piece) => {
        if (isOurs())
          handOver(
            piece.filter((record) => !isOvertaken(record)),
            take,
          )
      })
    },
  }
}
