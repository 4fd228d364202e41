import { shallowReactive, toRaw } from 'vue'
import { useActiveEnabled, useActiveEnabledActions } from '../active-actions'
import { LookUp, refusedAmong } from '../look-up'
import { stayAt } from '../per-root'
import { insist } from '../persevere'
import type { Envelope } from '../protocol'
import type { ChunkQuery } from '../protocol/messages'
import type { MessageBody, ThreadMessage } from '../records/messages'
import type { RecordStore } from '../records/upsertable'
import { isSame } from '../plain'
import type { Root } from '../root'
import { nextSendKey } from '../send-key'
import { isLostReply, lostReply } from '../socket/messages'
import { processText } from '../text'
import { UnsentMessages } from './unsent'

/** What differs between the threads of conversations and those of teams. */
interface ThreadKind<M extends ThreadMessage> {
  root: Root
  /** Separates the unsent messages of the two kinds in the browser's storage. */
  name: string
  records(list: M[]): RecordStore<M, 'msg_id'>
  /** The loaded messages, by thread. */
  lists: Record<string, M[]>
  /** Messages that were asked for one by one, by thread. */
  singles: Record<string, M[]>
  synced: Record<string, boolean>
  /** The name that the user sees, if the thread has one. */
  nameOf(uid: string): string | null | undefined
  fetchChunk(uid: string, query: ChunkQuery): Promise<Envelope<M[]>>
  fetchSingle(uid: string, msg_id: number): Promise<Envelope<M>>
  /** The id of the thread's newest message, as far as it is known. */
  newestId(uid: string): number
  raiseNewest(uid: string, message: M): void
  /** Loads the record of the thread again, which may be outdated too. */
  refresh?(uid: string): void
  deliver(message: M): Promise<SendReply<M>>
  edit(uid: string, msg_id: number, body: MessageBody): Promise<Envelope>
}

/** The answer to a sent message, with the message as the server has stored it, once that is known. */
export type SendReply<M extends ThreadMessage = ThreadMessage> = Envelope & { msgObj?: M }

interface Run<M> {
  /** Whether the list reaches the newest message, so that pushed ones can follow. */
  complete: boolean
  /** The number of the latest load, and of the latest one whose answer is in the list. */
  asked: number
  taken: number
  /** How many answers are awaited, and what was pushed since the first was asked for. */
  awaited: number
  arrived: M[]
  corrected: M[]
  /** Ids of own messages that were answered but not pushed yet: others may be missing before them. */
  early: Set<number>
  /** Whether the newest messages were loaded before a screen asked for them. */
  isAhead?: boolean
}

/** How many messages at least are kept of a thread that is not on the screen. */
const keptAway = 50

const byId = (a: ThreadMessage, b: ThreadMessage) => a.msg_id - b.msg_id

const lowestId = (messages: ThreadMessage[]) => Math.min(...messages.map(({ msg_id }) => msg_id))

/** Whether the server has stored the message. Until then its id is its key, greater than any real id. */
const isStored = (message: ThreadMessage) => message.msg_id !== message.key

/** Whether a version of a message contains all fields of a correction. */
export const isCorrected = (stored: MessageBody | undefined, correction: MessageBody): boolean =>
  Object.keys(correction).every((field) => isSame(correction[field], stored?.[field]))

const resendAction = (uid: string, key: number) => `resend:${uid}:${key}`

/** Whether a message of the thread waits to be sent again. */
export function hasFailedMessage(uid: string): boolean {
  const begin = resendAction(uid, 0).slice(0, -1)
  return useActiveEnabled().enabledStore.value.some((action) => action.startsWith(begin))
}

/**
 * The messages of all threads of one kind. Each list is sorted by id and has no gaps, because the user could
 * not see that messages are missing. Unsent messages are at the end and stay when the list is loaded again.
 */
export class Threads<M extends ThreadMessage> {
  private readonly runs = new WeakMap<object, Run<M>>()
  private readonly actions = useActiveEnabledActions()
  /** Threads in which corrections may have been missed. */
  private readonly outdated = new Set<string>()

  /** The threads on the screen, each with a mark of the screen that shows it. */
  private readonly shown = new Map<string, symbol>()

  private readonly lookUp: LookUp

  private readonly unsent: UnsentMessages<M>

  constructor(readonly kind: ThreadKind<M>) {
    this.lookUp = new LookUp(kind.root, (keys) =>
      refusedAmong(keys, (key) => {
        const [uid = '', id] = key.split(':')
        return this.fetchSingle(uid, Number(id))
      }),
    )
    this.unsent = new UnsentMessages(kind.name, (uid, key) => {
      if (!this.actions.isActive(resendAction(uid, key))) this.takeOut(uid, key)
    })
  }

  list(uid: string): M[] {
    const { lists } = this.kind
    if (!lists[uid]) lists[uid] = []
    return lists[uid]!
  }

  /** Replaces the list by an empty one that keeps the unsent messages. */
  reset(uid: string): void {
    const unsent = toRaw(this.list(uid)).filter((message) => message.pending)
    this.kind.lists[uid] = []
    this.kind.records(this.list(uid)).upsert(unsent)
  }

  /** Marks the thread as incomplete, because messages and corrections may be missed from now on. */
  interrupt(uid: string): void {
    const list = this.kind.lists[uid]
    if (list) Object.assign(this.runOf(list), { complete: !this.lastId(list), isAhead: false })
    this.outdated.add(uid)
  }

  /**
   * Puts an unanswered message back into its thread and asks the server whether it has arrived. If not, the
   * user can send it again.
   */
  private restoreUnsent(uid: string, message: M, after?: number): void {
    if (this.actions.isActive(resendAction(uid, message.msg_id))) return
    this.kind.records(this.list(uid)).upsert(message, 'INSERT')
    void this.findSent(uid, message.msg_id, after)
  }

  /** Asks the server whether it has an unsent message, which cannot be sent again meanwhile. */
  private async findSent(uid: string, key: number, after = 0): Promise<SendReply<M>> {
    const action = resendAction(uid, key)
    const isHere = stayAt(this.kind.root)
    this.actions.add(action)
    this.actions.disable(action)
    const { data = [], error } = await this.ownSince(uid, after)
    if (!isHere()) return lostReply()
    this.actions.remove(action)
    this.confirm(uid, this.list(uid), data)
    if (this.kind.records(this.list(uid)).has(key)) this.actions.enable(action)
    return { error, msgObj: data.find((message) => message.key === key) }
  }

  /** Loads the user's own messages after the given one. */
  async ownSince(uid: string, after: number): Promise<Envelope<M[]>> {
    const own: M[] = []
    for (let since = after; ;) {
      const { data = [], error } = await this.kind.fetchChunk(uid, since ? { sinceMsgId: since } : {})
      if (error) return { error }
      own.push(...data.filter(this.isOwn))
      const newest = Math.max(...data.map(({ msg_id }) => msg_id))
      if (!since || newest <= since) return { data: own }
      since = newest
    }
  }

  private isOwn = ({ user_uid }: M): boolean => user_uid === this.kind.root.userObj.user_uid

  /**
   * Discards an unsent message. Asks the server first, because only the answer may have been lost: if the
   * message has arrived, gives the stored one.
   */
  async discard(uid: string, key: number): Promise<SendReply<M>> {
    if (this.actions.isActive(resendAction(uid, key))) return { error: 'The message is on its way' }
    const after = this.unsent.all().find(({ message }) => message.msg_id === key)?.after
    const reply = await this.findSent(uid, key, after)
    if (reply.error || reply.msgObj) return reply
    this.takeOut(uid, key)
    return {}
  }

  /** Removes an unsent message, which then cannot be sent again. */
  private takeOut(uid: string, key: number): void {
    this.kind.records(this.list(uid)).remove(key)
    this.actions.disable(resendAction(uid, key))
    this.unsent.forget(uid, key)
  }

  /** Restores unsent messages, and marks all threads as incomplete after a lost connection. */
  reconnected(): void {
    for (const { uid, message, after } of this.unsent.all()) this.restoreUnsent(uid, message, after)
    const { lists, singles } = this.kind
    for (const uid of [...Object.keys(lists), ...Object.keys(singles)]) this.interrupt(uid)
    this.lookUp.retry((key) => {
      const [uid = '', id] = key.split(':')
      return uid in lists && !this.find(uid, Number(id))
    })
  }

  /** Takes pushed messages. They are not added to the list while others are missing before them. */
  receive(uid: string, messages: M[]): void {
    if (!messages.length) return
    const list = this.list(uid)
    const run = this.runOf(list)
    // The list seems complete, but only the server can tell. Other threads load when they are opened.
    if (this.shown.has(uid) && !run.complete && this.lastId(list) >= this.kind.newestId(uid))
      void this.more(uid, 'after')
    if (run.awaited) run.arrived.push(...messages)
    for (const { msg_id } of messages) run.early.delete(msg_id)
    this.merge(uid, list, messages)
    this.shorten(uid, list)
    this.kind.raiseNewest(
      uid,
      messages.reduce((a, b) => (b.msg_id > a.msg_id ? b : a)),
    )
  }

  /** Keeps all messages of the thread while it is on the screen. Gives the function that ends this. */
  show(uid: string): () => void {
    const mine = Symbol()
    this.shown.set(uid, mine)
    return () => void (this.shown.get(uid) === mine && this.shown.delete(uid))
  }

  /** Removes old messages of a thread that is not shown, because a page may stay open for days. */
  private shorten(uid: string, list: M[]): void {
    const { complete, awaited } = this.runOf(list)
    const raw = toRaw(list)
    if (this.shown.has(uid) || raw.length < 2 * keptAway || !complete || awaited) return
    const records = this.kind.records(list)
    for (const { msg_id } of raw.slice(0, -keptAway).filter(isStored)) records.remove(msg_id)
  }

  /** Replaces a message by its new version, if it is loaded. */
  correct(uid: string, message: M): void {
    const list = this.kind.lists[uid]
    const run = list && this.runOf(list)
    if (run?.awaited) run.corrected.push(message)
    this.replaceHeld(uid, message)
    // One of its files may have been pinned or removed.
    if (message.body.attachedMedia?.length) this.kind.root._filesRefresh(uid)
  }

  /** Gives the answer to a correction; a success if the answer was lost but the new version was pushed. */
  async edited(uid: string, msg_id: number, body: MessageBody, answer: Promise<Envelope>): Promise<Envelope> {
    const reply = await answer
    return isLostReply(reply) && isCorrected(this.find(uid, msg_id)?.body, body) ? {} : reply
  }

  /** Gives the list at once and loads the newest messages into it, or those around one. */
  load(uid: string, aroundMsgId?: number): M[] {
    const list = this.list(uid)
    const run = this.runOf(list)
    const isAhead = run.isAhead && (!!run.awaited || this.kind.synced[uid])
    run.isAhead = false
    if (isAhead && !aroundMsgId) return list
    const number = ++run.asked
    const isLatest = () => this.kind.lists[uid] === list && run.asked === number
    const isAwaited = () => isLatest() && !this.kind.synced[uid]
    const attempt = () => this.attempt(uid, list, number, aroundMsgId)

    this.kind.synced[uid] = false
    void attempt()
    const again = async () => {
      const isAnswered = await attempt()
      if (isLatest() && isAnswered) this.kind.synced[uid] = true
      return isAnswered
    }
    setTimeout(() => isAwaited() && void insist(again, isAwaited), 5000)

    return list
  }

  /** Loads the newest messages before the screen of the thread asks for them. */
  loadAhead(uid: string): void {
    this.runOf(this.load(uid)).isAhead = true
  }

  /** Whether the newest messages are there and new ones follow them. */
  isComplete(uid: string): boolean {
    const list = this.kind.lists[uid]
    return !!list && this.runOf(list).complete
  }

  /** Loads what comes before or after the list, or the newest if it is empty. Whether the server answered. */
  async more(uid: string, direction: 'before' | 'after'): Promise<boolean> {
    const list = this.list(uid)
    const after = direction === 'after'
    const anchor = after ? this.lastId(list) : (toRaw(list).find(isStored)?.msg_id ?? 0)
    if (!anchor) return this.attempt(uid, list, ++this.runOf(list).asked)
    const query = after ? { sinceMsgId: anchor } : { beforeMsgId: anchor }
    return this.exchange(uid, list, this.kind.fetchChunk(uid, query), (chunk = []) => {
      const records = this.kind.records(list)
      if (!records.has(anchor)) return
      const isEnd = after && anchor === this.lastId(list) && chunk.every(({ msg_id }) => msg_id <= anchor)
      if (isEnd) this.runOf(list).complete = true
      this.confirm(uid, list, chunk)
      this.insert(list, chunk)
    })
  }

  /** Gives the message if it is loaded; otherwise asks for it. */
  known(uid: string, msg_id: number): M | undefined {
    const message = this.find(uid, msg_id)
    if (!message && uid && msg_id) this.lookUp.want(`${uid}:${msg_id}`)
    return message
  }

  /** Loads one message. Gives whether the server answered. */
  fetchSingle(uid: string, msg_id: number): Promise<boolean> {
    return this.exchange(uid, this.list(uid), this.kind.fetchSingle(uid, msg_id), (message) => {
      if (!message) return
      const { singles } = this.kind
      if (!singles[uid]) singles[uid] = []
      this.kind.records(singles[uid]!).upsert(message, 'COMPARE')
    })
  }

  /**
   * Shows a message at once and sends it. After a failure it stays, and can be sent again with the same
   * reply, type and team. Gives nothing if it is being sent already, or if the user has changed.
   */
  async send(
    uid: string,
    text: string,
    resendMsgId: number | undefined,
    fields: Partial<M>,
  ): Promise<SendReply<M> | undefined> {
    const key = resendMsgId ?? nextSendKey()
    const action = resendAction(uid, key)
    if (this.actions.isActive(action)) return undefined
    this.actions.add(action)
    this.actions.disable(action)

    const unsent = { msg_id: key, key, timestamp: key, pending: true, ...fields } as Partial<M>
    const message = this.kind.records(this.list(uid)).upsert(unsent, 'INSERT')
    message.body.message = processText(resendMsgId ? text.replace('%FORCE_FAIL%', '%FIXED%') : text)
    const place = { name: this.kind.nameOf(uid) || 'your conversation', path: window.location.pathname }
    if (!resendMsgId) this.unsent.keep(uid, key, toRaw(message), { after: this.kind.newestId(uid), place })
    const delivery = this.kind.deliver(message)
    this.unsent.during(this.kind.root, uid, key, delivery)
    const reply = await delivery
    // The user has changed meanwhile.
    if (!this.isOwn(message)) return undefined
    this.actions.remove(action)

    const waiting = this.kind.records(this.list(uid)).get(key)
    if (waiting && reply.error) {
      this.actions.enable(action)
      return reply
    }
    this.unsent.forget(uid, key)
    // Takes the server's id, because the user cannot edit the message by its temporary one.
    if (waiting && reply.msgObj) {
      this.receive(uid, [{ ...reply.msgObj, key }])
      this.runOf(this.list(uid)).early.add(reply.msgObj.msg_id)
    } else if (waiting) waiting.pending = false
    // When the stored copy is there already, only the answer was lost.
    else if (reply.error) return { msgObj: this.sent(uid, key, message.user_uid) }
    return reply
  }

  /** Tells the user of messages that a closed page could not send. Gives whether the server answered. */
  tellOfLeft(): Promise<boolean> {
    const { root } = this.kind
    const text = (name: string) => `Your message to ${name} was not sent.`
    return this.unsent.tellOfLeft(root, text, async ({ uid, key, after }) => {
      if (this.actions.isActive(resendAction(uid, key))) return undefined
      const { error, msgObj } = await this.findSent(uid, key, after)
      return error ? undefined : !msgObj
    })
  }

  /** Loads the newest messages, or those around one, once. Gives whether the server answered. */
  private attempt(uid: string, list: M[], number: number, aroundMsgId?: number): Promise<boolean> {
    const run = this.runOf(list)
    const query = aroundMsgId ? { aroundMsgId } : {}
    return this.exchange(uid, list, this.kind.fetchChunk(uid, query), (chunk = []) => {
      // The answer is empty if the message does not exist.
      if (!chunk.length && aroundMsgId && run.asked === number) this.kind.synced[uid] = true
      if (!chunk.length || number < run.taken) return
      run.taken = number
      const joined = this.join(uid, list, chunk)
      run.complete = aroundMsgId ? run.complete && joined : true
      if (this.outdated.delete(uid)) {
        this.kind.refresh?.(uid)
        void this.recheck(uid, list, joined && aroundMsgId ? this.lastId(list) + 1 : lowestId(chunk))
      }
      if (run.asked === number) this.kind.synced[uid] = true
    })
  }

  /**
   * Updates the messages that were loaded before the connection was lost, from the given one backwards. After
   * a refusal, the next load tries again.
   */
  private async recheck(uid: string, list: M[], beforeMsgId: number): Promise<void> {
    const note = (isAnswered: boolean) => void (isAnswered || this.outdated.add(uid))
    for (const { msg_id } of this.kind.singles[uid] ?? []) void this.fetchSingle(uid, msg_id).then(note)
    const records = this.kind.records(list)
    const first = toRaw(list)[0]!.msg_id
    let before = beforeMsgId
    while (before > first) {
      const end = before
      const asked = this.kind.fetchChunk(uid, { beforeMsgId: end })
      const isAnswered = await this.exchange(uid, list, asked, (chunk = []) => {
        records.upsert(
          chunk.filter((message) => records.has(message.msg_id)),
          'COMPARE',
        )
        before = Math.min(end, lowestId(chunk))
      })
      note(isAnswered)
      if (before === end) return
    }
  }

  private runOf(list: M[]): Run<M> {
    const key = toRaw(list)
    const known = this.runs.get(key)
    if (known) return known
    const run = shallowReactive<Run<M>>({
      complete: true,
      asked: 0,
      taken: 0,
      awaited: 0,
      arrived: [],
      corrected: [],
      early: new Set(),
    })
    this.runs.set(key, run)
    return run
  }

  private lastId(list: M[]): number {
    return toRaw(list).findLast(isStored)?.msg_id ?? 0
  }

  /** The stored copy of a message that was sent from here. */
  private sent(uid: string, key: number, user_uid: string | null): M | undefined {
    return toRaw(this.list(uid)).findLast((message) => message.key === key && message.user_uid === user_uid)
  }

  private find(uid: string, msg_id: number): M | undefined {
    const { records, lists, singles } = this.kind
    for (const list of [lists[uid], singles[uid]]) {
      const message = list && records(list).get(msg_id)
      if (message) return message
    }
    return undefined
  }

  private replaceHeld(uid: string, message: M): void {
    const { records, lists, singles } = this.kind
    for (const list of [lists[uid], singles[uid]]) {
      if (list && records(list).has(message.msg_id)) records(list).upsert(message, 'COMPARE')
    }
  }

  /** Takes an answer, and then again what was pushed meanwhile, because the answer may be older. */
  private async exchange<T>(
    uid: string,
    list: M[],
    answer: Promise<Envelope<T>>,
    take: (data?: T) => void,
  ): Promise<boolean> {
    const run = this.runOf(list)
    run.awaited++
    try {
      const { data, error } = await answer
      if (!error && this.kind.lists[uid] === list) {
        take(data)
        this.catchUp(uid, list, run)
      }
      return !error
    } finally {
      if (!--run.awaited) {
        run.arrived = []
        run.corrected = []
      }
    }
  }

  private catchUp(uid: string, list: M[], run: Run<M>): void {
    const newest = this.kind.newestId(uid)
    const caughtUp = run.arrived.some((message) => message.msg_id === newest)
    if (caughtUp && this.kind.records(list).has(newest)) run.complete = true
    if (run.arrived.length) this.merge(uid, list, run.arrived)
    for (const message of run.corrected) this.replaceHeld(uid, message)
  }

  /** Adds the pushed messages that are in the list already or can follow it without a gap. */
  private merge(uid: string, list: M[], messages: M[]): void {
    const run = this.runOf(list)
    const records = this.kind.records(list)
    this.confirm(uid, list, messages)
    const first = toRaw(list)[0]?.msg_id ?? 0
    const follows = ({ msg_id }: M) => run.complete && (msg_id > first || !run.taken)
    this.insert(
      list,
      messages.filter((message) => records.has(message.msg_id) || follows(message)),
    )
  }

  /** Adds loaded messages to the list, or replaces it if they do not overlap. Gives whether they do. */
  private join(uid: string, list: M[], chunk: M[]): boolean {
    const records = this.kind.records(list)
    const { early } = this.runOf(list)
    const touches = !early.size && chunk.some((message) => records.has(message.msg_id))
    early.clear()
    this.confirm(uid, list, chunk)
    const outdated = toRaw(list).filter((message) => !message.pending && !(touches && isStored(message)))
    for (const { msg_id } of outdated.reverse()) records.remove(msg_id)
    this.insert(list, chunk)
    return touches
  }

  private insert(list: M[], messages: M[]): void {
    const raw = toRaw(list)
    const length = raw.length
    this.kind.records(list).upsert([...messages].sort(byId), 'COMPARE')
    if (raw.length === length) return
    let from = length
    while (from > 0 && raw[from - 1]!.msg_id > raw[length]!.msg_id) from--
    if (from < length) list.splice(from, Infinity, ...raw.slice(from).sort(byId))
  }

  /** Removes unsent messages that the server has stored, because the stored copies replace them. */
  private confirm(uid: string, list: M[], messages: M[]): void {
    const records = this.kind.records(list)
    for (const { key, user_uid } of messages) {
      if (key && records.get(key)?.user_uid === user_uid) this.takeOut(uid, key)
    }
  }
}
