import type { MessageBody } from '../../src/core/records/messages'
import { conversations, notes, teamTalk } from './conversations'
import { openGroup } from './group-records'
import { addMessage, addTeamMessage, mediaBody } from './message-records'
import { personUid } from '../account/people'
import { uidOf } from '../uid'
import type { World } from '../world'

const amelia = personUid('Amelia')

interface Line {
  author: string
  timestamp: number
  /** Days ago and time, as at the beginning of the line. */
  moment: string
  text: string
}

function linesOf(world: World, talk: string): Line[] {
  return talk
    .trim()
    .split('\n')
    .map((line) => {
      const [days = '', time = '', author = '', ...words] = line.split(' ')
      const timestamp = world.at(Number(days), time)
      return { author: personUid(author), timestamp, moment: `${days} ${time}`, text: words.join(' ') }
    })
}

/**
 * Gives the body of a message. A part in brackets before the text, for example "[re 8:09]", becomes a reply,
 * a case, a patient, files or a call.
 */
function bodyOf(
  world: World,
  line: Line,
  bucket: string,
  idAt: (moment: string) => number | undefined,
): MessageBody {
  const [, kind, subject = '', said = line.text] = /^\[(\w+) ([^\]]+)\] ?(.*)$/.exec(line.text) ?? []
  const message = said.replace(/@([A-Z]\w+)/g, (_, name) => `{@user_uid:${personUid(name)}}`)
  switch (kind) {
    case 're':
      return { message, meta: { reply: idAt(`${line.moment.split(' ')[0]} ${subject}`) } }
    case 'case': {
      const [team = '', id] = subject.split(':')
      const isPerson = team === 'Amelia'
      const team_uid = uidOf(isPerson ? `team:individual:${amelia}` : `team:${team}`)
      const case_key = `${team_uid}:${id}`
      return { type: 'NEW_CASE', case_key, subtext: `Created Case {case_key:${case_key}}` }
    }
    case 'patient':
      return { attachedPatient: [uidOf(`patient:${subject}`)], message: 'Shared a patient' }
    case 'files': {
      const files = subject.split(' + ').map((name) => world.files.get(uidOf(`file:${name}`))!)
      return mediaBody({ files, note: message })
    }
    case 'call': {
      const [minutes = 0, seconds = 0] = subject.split(':').map(Number)
      const people = [line.author, amelia]
      const callObj = {
        callUid: uidOf(`call:${bucket}`),
        callType: 'msg_group',
        uid: bucket,
        creator: line.author,
        initTime: line.timestamp,
        endTime: line.timestamp + (minutes * 60 + seconds) * 1000,
        members: people.map((user_uid) => ({ user_uid, state: 'LEFT' })),
        attended: people,
      }
      return { callObj, subtext: 'Started a call' }
    }
    default:
      return { message }
  }
}

export function seedMessages(world: World): void {
  world.groups = new Map()
  world.messages = new Map()
  world.teamMessages = new Map()

  const say = (group_uid: string, talk: string) => {
    const ids = new Map<string, number>()
    for (const line of linesOf(world, talk)) {
      const body = bodyOf(world, line, group_uid, (moment) => ids.get(moment))
      ids.set(line.moment, addMessage(world, group_uid, line.author, body, line.timestamp).msg_id)
    }
  }

  for (const { name, label = null, people, talk, read = {}, mine, lockedBy } of conversations) {
    const members = ['Amelia', ...people.split(' ')].map((person) => ({ user_uid: personUid(person) }))
    const date_created = world.at(14, '9:00')
    const group = openGroup(world, { group_uid: uidOf(`group:${name}`), label, members, date_created })
    say(group.group_uid, talk)
    for (const member of group.members) member.last_read = Math.max(member.last_read!, world.at(0, '6:30'))
    for (const [person, time] of Object.entries(read))
      group.members.find(({ user_uid }) => user_uid === personUid(person))!.last_read = world.at(0, time)
    const locker = lockedBy && group.members.find(({ user_uid }) => user_uid === personUid(lockedBy))
    if (locker) locker.locked = true
    const [me] = group.members
    if (mine === 'archived') me!.hidden = true
    if (mine === 'invited') me!.approved = false
    if (mine === 'removed') Object.assign(me!, { removed: true, removed_at: group.last_message_timestamp })
  }

  const notesUid = uidOf('group:notes-amelia')
  openGroup(world, {
    group_uid: notesUid,
    solo: amelia,
    members: [{ user_uid: amelia }],
    date_created: world.at(13, '9:00'),
  })
  say(notesUid, notes)

  for (const [name, talk] of Object.entries(teamTalk)) {
    const team_uid = uidOf(`team:${name}`)
    for (const line of linesOf(world, talk))
      addTeamMessage(
        world,
        team_uid,
        line.author,
        bodyOf(world, line, team_uid, () => undefined),
        line.timestamp,
      )
    for (const member of world.teams.get(team_uid)!.members)
      member.last_read = Math.max(member.last_read ?? 0, world.at(0, '7:00'))
  }

  const pinned = conversations.filter((one) => one.pinned).map(({ name }) => uidOf(`group:${name}`))
  const { own } = world.accounts.get(amelia)!
  own.user_attr = { ...own.user_attr, pinnedMsgGroups: pinned }
}
