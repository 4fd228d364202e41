/*
 * Holds the running calls of conversations in memory and answers requests to start, join and leave
 * them. Starting posts a message that carries the call; joining and leaving change the members'
 * states and push the call to all members. When the last participant leaves, the call is removed
 * and its message gets the end time, so a finished call lives on only in that message. seedCalls
 * has to create the maps before any of this runs.
 */
import { randomUUID } from 'node:crypto'
import type { CallRequests } from '../../src/core/protocol/calls'
import type { CallObj } from '../../src/core/records/calls'
import type { ChatMessage, TeamMessage } from '../../src/core/records/messages'
import { threadPeople } from '../files/files'
import { notify, postMessage, postTeamMessage } from '../messages/message-records'
import type { Handlers, World } from '../world'

export interface CallsWorld {
  /** The running calls by call uid, with the message that announced each. */
  calls: Map<string, { call: CallObj; message: ChatMessage | TeamMessage }>
  /** By token; `seat` is the participant's id in the room. */
  meetingTokens: Map<string, { callUid: string; uid: string; seat: string }>
  /** Sent with each meeting token, if a browser test sets them. */
  iceServers?: RTCIceServer[]
  /** The media server's room for all calls, if a browser test sets one. */
  mediaRoom?: string
}

export function seedCalls(world: World): void {
  world.calls = new Map()
  world.meetingTokens = new Map()
}

const callEnded = { error: 'This call has ended' }

/**
 * Gives the participant for whom a meeting token was issued, if the token is for this call and the call is
 * running.
 */
export function callPass(world: World, callUid: string, token: string) {
  const pass = world.meetingTokens.get(token)
  // A token stays in the map after its call ends, so the test for a running call is what makes it
  // expire.
  return pass?.callUid === callUid && world.calls.has(callUid) ? pass : undefined
}

export const callsHandlers = (world: World): Handlers<CallRequests> => {
  // Members are the people of the conversation, whether or not they have joined the call.
  const callsOf = (uid: string) =>
    [...world.calls.values()]
      .map(({ call }) => call)
      .filter((call) => call.members.some((member) => member.user_uid === uid))

  // An ended call, an unknown uid and a call of other people all give undefined, so the handlers
  // answer them alike.
  const myCall = (callUid: string, uid: string) => callsOf(uid).find((call) => call.callUid === callUid)

  const peopleOf = (call: CallObj) => call.members.map((member) => member.user_uid)

  const end = (call: CallObj) => {
    // Has to be read before the delete below, which drops the only link from the call to its
    // message.
    const { message } = world.calls.get(call.callUid)!
    world.calls.delete(call.callUid)
    // The end time goes into a copy of the call inside the message that was posted.
    message.body = { ...message.body, callObj: { ...call, endTime: world.now() } }
    // Only a team message has a team_uid, which decides the event to push.
    if ('team_uid' in message) world.push(peopleOf(call), 'updated-team-message', message)
    else world.push(peopleOf(call), 'updated-chat-message', message)
    world.push(peopleOf(call), 'rtc-kill-call', call.callUid)
  }

  const leave = (call: CallObj, uid: string) => {
    const member = call.members.find((known) => known.user_uid === uid)
    // Leaving twice, or leaving a call one never joined, changes nothing and so cannot end it.
    // With two people in the call, the first to leave causes a sync and the second ends it.
    if (member?.state !== 'INCALL') return
    member.state = 'LEFT'
    if (call.members.some((other) => other.state === 'INCALL'))
      world.push(peopleOf(call), 'rtc-sync-call', call)
    else end(call)
  }

  return {
    'rtc-current-calls': (_, me) => callsOf(me.uid),

    'rtc-start-call': ({ callType, uid }, me) => {
      const people = threadPeople(world, uid)
      if (!people.includes(me.uid)) return { error: 'You are no longer part of this conversation' }
      const running = [...world.calls.values()].find(({ call }) => call.uid === uid)
      // A conversation has one running call at most: a second start gets the existing uid, with no
      // new message or push.
      if (running) return { data: { callUid: running.call.callUid } }

      const callUid = randomUUID()
      // Everyone begins as LEFT, the creator included, because starting is not joining; a separate
      // rtc-join-call is needed.
      const call: CallObj = {
        callUid,
        callType,
        uid,
        creator: me.uid,
        initTime: world.now(),
        endTime: null,
        room_url: world.mediaRoom ?? `ws://localhost:6021/video-rooms/${callUid}`,
        members: people.map((user_uid) => ({ user_uid, state: 'LEFT' })),
        attended: [],
      }
      const isTeam = callType === 'team'
      // Posted before the call is registered, because the entry in world.calls includes the
      // message that end updates later.
      const message = (isTeam ? postTeamMessage : postMessage)(world, uid, me.uid, {
        callObj: call,
        subtext: 'Started a call',
      })
      world.calls.set(callUid, { call, message })
      world.push(people, 'rtc-sync-call', call)
      notify(
        world,
        people.filter((user_uid) => user_uid !== me.uid),
        {
          title: world.people.get(me.uid)?.fullName ?? '',
          body: 'has started a call',
          data: {
            type: isTeam ? 'team-message' : 'chat-message',
            [isTeam ? 'team_uid' : 'group_uid']: uid,
            user_uid: me.uid,
            body: { callObj: call },
          },
        },
      )
      return { data: { callUid } }
    },

    'rtc-join-call': ({ callUid }, me) => {
      const call = myCall(callUid, me.uid)
      if (!call) return callEnded
      // Keeps a person in one call at a time. callsOf gives a new array, so a call that ends and
      // is deleted during the loop does not disturb it.
      for (const other of callsOf(me.uid)) if (other !== call) leave(other, me.uid)
      call.members.find((member) => member.user_uid === me.uid)!.state = 'INCALL'
      // Lists each person once, in the order of first joining; leaving does not remove them.
      if (!call.attended.includes(me.uid)) call.attended.push(me.uid)
      world.push(peopleOf(call), 'rtc-sync-call', call)
      return { data: call }
    },

    'rtc-daily-room-token': ({ callUid }, { uid }) => {
      if (!myCall(callUid, uid)) return callEnded
      const token = randomUUID()
      // Each request gets a new token and a new seat, even for the same person in the same call.
      world.meetingTokens.set(token, { callUid, uid, seat: randomUUID() })
      return { token, ice_servers: world.iceServers }
    },

    'rtc-leave-call': ({ callUid }, me) => {
      const call = myCall(callUid, me.uid)
      // Leaving a call that has already ended is not an error.
      if (call) leave(call, me.uid)
      return {}
    },
    'rtc-decline-call': () => ({}),
    'rtc-kill-daily-instances': (_, me) => {
      world.push([me.uid], 'rtc-kill-daily-instance', {})
      return {}
    },
    'report-ms-teams-zozi-launch': () => ({}),
  }
}
