import { command } from '../command'
import { stayAt } from '../per-root'
import { persist } from '../persist'
import { insist, loadOnConnection } from '../persevere'
import type { Envelope, PushHandlers, ReplyOf } from '../protocol'
import type { CallPushes, NewCall } from '../protocol/calls'
import type { CallMember, CallObj } from '../records/calls'
import { CallObjs } from '../records/calls'
import { askFor } from '../pushed'
import type { KnownUser } from '../records/people'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { holdMark, isMarked } from '../tab-marks'

/** A call with the user's own member entry, if the user takes part in it. */
export interface MyCall extends CallObj {
  me?: CallMember
}

export interface CurrentCall extends MyCall {
  _members: (CallMember & { userObj: KnownUser })[]
  /** The app host. */
  host: string
}

declare global {
  interface Window {
    /** The call window, while there is one. */
    callLink?: {
      /** "tile" is the small movable view. */
      callView: 'tile' | 'full-screen'
      joinCall(callUid: string): void
      readonly startedCall: boolean
    }
  }
}

/** Video calls. */
export interface CallsStore extends PushHandlers<CallPushes> {
  callObjStore: CallObj[]
  /** Whether a guest case offers a call. */
  guestCaseCall: boolean
  rtcCalls: MyCall[]
  /** The call that the user is in. */
  currentCall: CurrentCall | null

  rtcSyncCall(call?: CallObj | CallObj[]): void
  rtcStartCall(
    callType: NewCall['callType'],
    uid: string,
    caseType?: NewCall['caseType'],
  ): Promise<ReplyOf<'rtc-start-call'>>
  rtcJoinCall(callUid: string): Promise<ReplyOf<'rtc-join-call'>>
  /** The answer holds the meeting `token` for the call's video room. */
  rtcDailyRoomToken(callUid: string): Promise<ReplyOf<'rtc-daily-room-token'>>
  rtcLeaveCall(callUid: string): void
  /** Leaves the user's call if a tab of this browser holds it. */
  leaveCallHere(): Promise<void>
  rtcDeclineCall(callUid: string): void
  rtcKillDailyInstances(callUid?: string): void
  rtcLogMsTeamsZoziLaunch(): void
  /** Makes the call window the small movable view. */
  shrinkActiveCall(): void
}

const callWindow = 'call window'

/** Marks this browser as the one that holds the user's call, until `isOver` settles or the page ends. */
export const holdCall = (isOver: Promise<unknown>): void => holdMark(callWindow, isOver)

/** Whether a tab of this browser, not another device, holds the call. Assumes so if that cannot be known. */
const isCallHere = async (): Promise<boolean> => (await isMarked(callWindow)) ?? true

/** After this time (ms) a leave is not sent any more: the user may have rejoined on another device. */
const reloadTime = 30_000

/** Keeps a leave that could not be sent over a reload, and sends it on the next connection. */
const unheardLeave = {
  keep: (callUid: string) => persist.user.setItem('leftCall', { callUid, time: Date.now() }),
  async tell(root: Root) {
    const left = persist.user.getItem<{ callUid: string; time: number } | null>('leftCall', null)
    if (!left) return
    persist.user.removeItem('leftCall')
    const isStillIn = root.currentCall?.callUid === left.callUid && Date.now() - left.time < reloadTime
    if (isStillIn && !(await isCallHere())) root.rtcLeaveCall(left.callUid)
  },
}

/** Removes a call. The event comes first, because its listener closes the call's toast. */
function endCall(root: Root, callUid: string) {
  root.trigger('rtc-kill-call', callUid)
  CallObjs(root.callObjStore).remove(callUid)
}

async function loadCurrentCalls(root: Root): Promise<Envelope> {
  // Ends only calls that were known before the request, because the reply may lack a call that began later.
  const known = root.callObjStore.map((call) => call.callUid)
  const asked = root.wsApi('rtc-current-calls')
  const running = asked.then((reply) =>
    Array.isArray(reply) || 'callUid' in reply ? { data: reply } : reply,
  )
  const { reply, isOvertaken, store } = await askFor(root, 'call', () => running)
  if (Array.isArray(reply.data)) {
    const uids = new Set(reply.data.map((call) => call.callUid))
    for (const uid of known) if (!uids.has(uid) && !isOvertaken(uid)) endCall(root, uid)
  }
  await store((calls) => root.rtcSyncCall(calls))
  if (reply.data) {
    root.wsCompleted('calls')
    void unheardLeave.tell(root)
  }
  return reply
}

const ignored = () => {}

export const _rtc = rootMixin<CallsStore>()({
  ofPage: () => ({ guestCaseCall: true }),
  ofUser: () => ({ callObjStore: [] }),

  computed: {
    rtcCalls() {
      const { user_uid } = this.userObj
      return this.callObjStore.map((call) => ({
        ...call,
        me: call.members.find((member) => member.user_uid === user_uid),
      }))
    },

    currentCall() {
      const call = this.rtcCalls.find(({ me }) => me?.state === 'INCALL')
      if (!call) return null
      const _members = call.members.map((member) => ({ ...member, userObj: this.knownUser(member.user_uid) }))
      return { ...call, _members, host: this.config.host }
    },
  },

  created() {
    loadOnConnection(this, () => loadCurrentCalls(this))
  },

  methods: {
    rtcSyncCall(call) {
      if (call) CallObjs(this.callObjStore).upsert([call].flat(), 'COMPARE')
    },

    rtcStartCall: command('rtc-start-call', 'callType', 'uid', 'caseType'),

    rtcJoinCall(callUid) {
      return this.wsApi('rtc-join-call', { callUid, buildInfo: this.buildInfo })
    },

    rtcDailyRoomToken: command('rtc-daily-room-token', 'callUid'),

    rtcLeaveCall(callUid) {
      const isHere = stayAt(this)
      if (!this.yarv?.isAccepted) unheardLeave.keep(callUid)
      // Retried, because otherwise the others still see the user in the call, and no other can begin.
      const isStillIn = () =>
        isHere() && this.currentCall?.callUid === callUid && !window.callLink?.startedCall
      void insist(async () => !(await this.wsApi('rtc-leave-call', { callUid })).error, isStillIn)
    },

    async leaveCallHere() {
      const { callUid } = this.currentCall ?? {}
      if (callUid && (await isCallHere())) this.rtcLeaveCall(callUid)
    },

    rtcDeclineCall(callUid) {
      void this.wsApi('rtc-decline-call', { callUid })
    },

    rtcKillDailyInstances(callUid) {
      void this.wsApi('rtc-kill-daily-instances', { callUid })
    },

    rtcLogMsTeamsZoziLaunch() {
      void this.wsApi('report-ms-teams-zozi-launch')
    },

    shrinkActiveCall() {
      const { callLink } = window
      if (callLink && callLink.callView !== 'tile') callLink.callView = 'tile'
    },

    'on-rtc-sync-call'(call) {
      this.rtcSyncCall(call)
    },

    'on-rtc-kill-call'(callUid) {
      endCall(this, callUid)
    },

    'on-rtc-kill-daily-instance'() {
      this.trigger('rtc-kill-daily-instance')
    },

    // Unused, because the video service connects the participants.
    'on-rtc-peer-offer': ignored,
    'on-rtc-peer-answer': ignored,
    'on-rtc-peer-ice-relay': ignored,
  },
})
