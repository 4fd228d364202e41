import type { BuildInfo } from '../build-info'
import type { CallObj } from '../records/calls'
import type { BareRequest, Request } from './envelope'

export interface NewCall {
  callType: 'msg_group' | 'team'
  /** The conversation or the team. */
  uid: string
  caseType?: 'case' | 'guest-case'
}

/** What lets a page into the video room of a call. */
export interface MeetingPass {
  token: string
  /** STUN and TURN servers with logins for this call; without them, those of the settings are used. */
  ice_servers?: RTCIceServer[]
}

export interface CallRequests {
  /** A list is complete: calls that are not in it have ended. */
  'rtc-current-calls': BareRequest<void, CallObj | CallObj[]>
  'rtc-start-call': Request<NewCall, { callUid: string }>
  'rtc-join-call': Request<{ callUid: string; buildInfo: BuildInfo }, Partial<CallObj>>
  'rtc-daily-room-token': Request<{ callUid: string }, unknown, MeetingPass>
  'rtc-leave-call': Request<{ callUid: string }>
  'rtc-decline-call': Request<{ callUid: string }>
  'rtc-kill-daily-instances': Request<{ callUid?: string }>
  'report-ms-teams-zozi-launch': Request
}

export interface CallPushes {
  'rtc-sync-call': CallObj | CallObj[]
  'rtc-kill-call': string
  'rtc-kill-daily-instance': unknown
  'rtc-peer-offer': unknown
  'rtc-peer-answer': unknown
  'rtc-peer-ice-relay': unknown
}
