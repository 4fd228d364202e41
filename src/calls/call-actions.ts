import type { BuildInfo } from '@/core/build-info'
import type { Envelope } from '@/core/protocol'
import type { NewCall } from '@/core/protocol/calls'
import { stayAt } from '@/core/per-root'
import type { Root } from '@/core/root'
import { isLostReply } from '@/core/socket/messages'
import { callLink, resetCallLink } from './call-link'
import { VideoRoom } from './room/video-room'

function unsupported({ appType, iOS }: BuildInfo): string {
  if (appType === 'app') return 'Video calls are not supported. Please ensure your device is up to date.'
  if (iOS === 'iPad') return 'Your browser is not supported. Please use Safari 14 or later.'
  return 'Your browser version is not supported. Please use the latest Chrome, Firefox, Safari or Edge.'
}

function checkSupported({ buildInfo, $toaster }: Root): boolean {
  const isSupported = VideoRoom.isSupported()
  if (!isSupported) $toaster.error(unsupported(buildInfo))
  return isSupported
}

/** The targets of the calls that are being started. */
const starting = new Set<string>()

/** `target` is the kind, the uid and, in cases, the kind of case: "msg_group:<uid>:case". */
export async function startCall(root: Root, target: string): Promise<void> {
  if (starting.has(target) || !checkSupported(root)) return
  if (callLink.developMode)
    return void Object.assign(callLink, { startedCall: true, callView: 'full-screen' })
  const [callType, uid, caseType] = target.split(':') as [NewCall['callType'], string, NewCall['caseType']]
  root.$toaster.show('Starting Call...')
  const isHere = stayAt(root)
  starting.add(target)
  try {
    const reply = await root.rtcStartCall(callType, uid, caseType)
    const begun = isLostReply(reply) && isHere() ? await findCall(root, uid) : undefined
    if (begun) await joinCall(root, begun)
    else if (root.succeeded(reply)) await joinCall(root, reply.data!.callUid)
  } finally {
    starting.delete(target)
  }
}

/** Finds the call that the server has started although its answer was lost. */
async function findCall(root: Root, uid: string): Promise<string | undefined> {
  await syncCalls(root)
  return root.rtcCalls.find((call) => call.uid === uid)?.callUid
}

/** Joins a call, and leaves the one that the user is in. */
export async function joinCall(root: Root, callUid: string): Promise<void> {
  if (root.currentCall?.callUid === callUid) return rejoinCall(root)
  if (!checkSupported(root)) return
  leaveCall(root)
  Object.assign(callLink, { startedCall: true, callUid })
  const isHere = stayAt(root)
  const isWanted = () => isHere() && callLink.startedCall && callLink.callUid === callUid
  let reply = await root.rtcJoinCall(callUid)
  // The server may have received the first request; joining twice does no harm.
  if (isLostReply(reply) && isWanted()) reply = await root.rtcJoinCall(callUid)
  const isIn = isLostReply(reply) && root.currentCall?.callUid === callUid
  if (isWanted() && !isIn && !root.succeeded(reply)) resetCallLink()
}

/** Moves the call that the user is in to this page, from another page or from none. */
export function rejoinCall(root: Root): void {
  if (callLink.startedCall || !checkSupported(root)) return
  const { callUid } = root.currentCall!
  Object.assign(callLink, { startedCall: true, isRejoining: true, callUid })
  root.rtcKillDailyInstances()
}

async function syncCalls(root: Root): Promise<Envelope> {
  const reply = await root.wsApi('rtc-current-calls')
  if (!Array.isArray(reply) && !('callUid' in reply)) return reply
  root.rtcSyncCall(reply)
  return {}
}

/** Takes up the call that the user is already in when the page opens, but no later call. */
export async function takeUpCall(root: Root): Promise<void> {
  if (!root.succeeded(await syncCalls(root))) return
  const { callUid } = root.currentCall ?? {}
  if (callUid && !callLink.startedCall) Object.assign(callLink, { startedCall: true, callUid })
}

export function leaveCall(root: Root): void {
  if (root.currentCall) root.rtcLeaveCall(root.currentCall.callUid)
  resetCallLink()
}
