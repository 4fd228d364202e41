/*
 * Answers the requests about messages in conversations and teams. A write first checks that the
 * asker belongs to the thread, or for an edit that they are the author; then it changes the world
 * and pushes the result to the people concerned. Conversations and teams follow the same pattern
 * but keep their messages in separate maps, `world.messages` and `world.teamMessages`. Refusals
 * are returned as objects with an `error`, not thrown.
 */
import type { MessageRequests } from '../../src/core/protocol/messages'
import type { MessageBody, ThreadMessage } from '../../src/core/records/messages'
import { groupCommands, noGroup } from './group-commands'
import { identifiersHandlers } from '../cases/identifiers'
import { groupPeople, readableMessages } from './group-records'
import { chunkOf, editMessage, mediaBody, postMessage, postTeamMessage, readNow } from './message-records'
import { sharePatient } from '../patients/patients'
import { isTeamMember, teamMembers } from '../teams/team-records'
import { pushUnreads } from '../unreads'
import type { Handlers, World } from '../world'

const noTeam = { error: 'You are not part of this team' }
/**
 * Also the answer for a message that exists but that the asker may not read, so the two cases look
 * the same from outside.
 */
const noMessage = { error: 'Message not found' }
const notMine = { error: 'Only its author can change a message' }
const locked = { error: 'This chat is locked' }

/** A message with this text is refused, so that failed messages can be tried out. */
const failing = '%FORCE_FAIL%'
const forcedToFail = { error: 'This message was told to fail' }

/** Gives the people of a thread access to the patients, and the body of the message about that. */
function patientBody(
  world: World,
  patients: string | string[],
  people: string[],
  team?: string,
): MessageBody {
  // Accepts one uid or a list: 'a' becomes ['a'] and gives "Shared a patient", while ['a', 'b']
  // gives "Shared patients".
  const attachedPatient = [patients].flat()
  for (const uid of attachedPatient) sharePatient(world, uid, people, team)
  return { attachedPatient, message: attachedPatient.length === 1 ? 'Shared a patient' : 'Shared patients' }
}

/**
 * Finds the message that an earlier attempt already stored. Author and key must both match,
 * because two people can use the same key. A thread without messages gives undefined, as does a
 * key not used before.
 */
const sentBefore = <M extends ThreadMessage>(messages: M[] | undefined, user_uid: string, key: number) =>
  messages?.findLast((message) => message.key === key && message.user_uid === user_uid)

export const messagesHandlers = (world: World): Handlers<MessageRequests> => {
  /** Gives the reason why a user may not write in a conversation, or nothing if they may. */
  const refusal = (group_uid: string, uid: string) => {
    // An unknown conversation and one the user is not in get the same answer. A single locked
    // member is enough to lock the conversation for everybody in it.
    const group = world.groups.get(group_uid)
    if (!group || !groupPeople(world, group).includes(uid)) return noGroup
    return group.members.some((member) => member.locked) ? locked : undefined
  }

  return {
    ...groupCommands(world),
    ...identifiersHandlers(world),

    'chat-history': ({ group_uid, ...query }, me) => ({
      data: chunkOf(readableMessages(world, group_uid, me.uid), query),
    }),
    'get-chat-message': ({ group_uid, msg_id }, me) => {
      // Searches only what this user can read, so knowing the id of a later message does not help
      // a removed member.
      const data = readableMessages(world, group_uid, me.uid).find((message) => message.msg_id === msg_id)
      return data ? { data } : noMessage
    },
    'send-chat-message': ({ group_uid, message, key, meta, type }, me) => {
      const refused = refusal(group_uid, me.uid)
      if (refused) return refused
      // Comes before anything is stored or pushed, so a message that was told to fail leaves no
      // trace in the thread.
      if (message.includes(failing)) return forcedToFail
      // Makes retries harmless. If Amelia sends key 5 twice, the second request finds the first
      // message, pushes it to her alone and returns it as `msgObj`; `postMessage` is not called
      // again.
      const stored = sentBefore(world.messages.get(group_uid), me.uid, key)
      if (stored) world.push([me.uid], 'new-chat-message', stored)
      const body = { message, ...(meta && { meta }), ...(type && { type }) }
      return { msgObj: stored ?? postMessage(world, group_uid, me.uid, body, { key }) }
    },
    'edit-chat-message': ({ group_uid, msg_id, body }, me) => {
      const message = world.messages.get(group_uid)?.find((known) => known.msg_id === msg_id)
      const group = world.groups.get(group_uid)
      if (!message || !group) return noMessage
      if (message.user_uid !== me.uid) return notMine
      // The stored message is edited before it is pushed, so the members receive the new text.
      editMessage(world, message, body)
      world.push(groupPeople(world, group), 'updated-chat-message', message)
      return {}
    },
    'send-chat-media': ({ group_uid, media }, me) => {
      const refused = refusal(group_uid, me.uid)
      if (!refused) postMessage(world, group_uid, me.uid, mediaBody(media))
      return refused ?? {}
    },
    'send-share-patient': ({ group_uid, patient_uid }, me) => {
      const refused = refusal(group_uid, me.uid)
      // The `!` holds because `refusal` has already turned away unknown conversations.
      const people = refused ? [] : groupPeople(world, world.groups.get(group_uid)!)
      // `patientBody` runs before `postMessage`, so everybody has access to the patient by the
      // time the message arrives.
      if (!refused) postMessage(world, group_uid, me.uid, patientBody(world, patient_uid, people))
      return refused ?? {}
    },
    'send-chat-logs': ({ group_uid, logs, meta }, me) => {
      const refused = refusal(group_uid, me.uid)
      if (!refused) postMessage(world, group_uid, me.uid, { logs, ...(meta && { meta }) })
      return refused ?? {}
    },

    'team-message-history': ({ team_uid, exclude, ...query }, me) => {
      if (!isTeamMember(world, team_uid, me.uid)) return noTeam
      // Excluded types are taken out before the chunk is cut, so they do not use up places in it.
      const shown = (world.teamMessages.get(team_uid) ?? []).filter(
        ({ body }) => !exclude?.types.includes(body.type ?? ''),
      )
      return { data: chunkOf(shown, query) }
    },
    'get-team-message': ({ team_uid, msg_id }, me) => {
      const data = world.teamMessages.get(team_uid)?.find((message) => message.msg_id === msg_id)
      return data && isTeamMember(world, team_uid, me.uid) ? { data } : noMessage
    },
    'send-team-message': ({ team_uid, message, key, meta }, me) => {
      if (!isTeamMember(world, team_uid, me.uid)) return noTeam
      if (message.includes(failing)) return forcedToFail
      const stored = sentBefore(world.teamMessages.get(team_uid), me.uid, key)
      // Unlike 'send-chat-message', the answer carries no message, so a retry gets the stored one
      // through this push alone.
      if (stored) world.push([me.uid], 'new-team-message', stored)
      else postTeamMessage(world, team_uid, me.uid, { message, ...(meta && { meta }) }, key)
      return {}
    },
    'edit-team-message': ({ team_uid, msg_id, body }, me) => {
      const message = world.teamMessages.get(team_uid)?.find((known) => known.msg_id === msg_id)
      if (!message) return noMessage
      if (message.user_uid !== me.uid) return notMine
      editMessage(world, message, body)
      world.push(teamMembers(world, team_uid), 'updated-team-message', message)
      return {}
    },
    'send-team-media': ({ team_uid, media }, me) => {
      if (!isTeamMember(world, team_uid, me.uid)) return noTeam
      postTeamMessage(world, team_uid, me.uid, mediaBody(media))
      return {}
    },
    'send-team-share-patient': ({ team_uid, patient_uid }, me) => {
      if (!isTeamMember(world, team_uid, me.uid)) return noTeam
      // Without this an empty list would still post "Shared patients" with nobody attached.
      if (!patient_uid.length) return {}
      // Passes the team as well as its members, which the conversation variant has no counterpart
      // for.
      const body = patientBody(world, patient_uid, teamMembers(world, team_uid), team_uid)
      postTeamMessage(world, team_uid, me.uid, body)
      return {}
    },
    'mark-team-messages-read': (team_uid, { uid: user_uid }) => {
      const member = world.teams.get(team_uid)?.members.find((known) => known.user_uid === user_uid)
      // Someone outside the team has no read mark to move, so the request ends without an error or
      // a push.
      if (!member) return
      // Must be set before the pushes below, which report the new mark to the team and the new
      // unread counts to the reader.
      member.last_read = readNow(world, world.teamMessages.get(team_uid)?.at(-1))
      const { last_read } = member
      world.push(teamMembers(world, team_uid), 'team-message-last-read', { team_uid, user_uid, last_read })
      pushUnreads(world, [user_uid])
    },
  }
}
