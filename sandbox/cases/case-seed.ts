/*
 * Fills the world with example cases and their conversations. A formula, the hand-written stories
 * and a work list give records with first names and relative times. addStory turns each record
 * into uids and dates and stores the case, then writes its messages, and last the actionables and
 * read marks, which copy values from the group's last message. The order of the records matters
 * too, because a case without a number gets the next one of its team.
 */
import type { Priority } from '../../src/core/records/priority'
import { addCase, casePeople, openingOf } from './case-records'
import type { SeedCase } from './case-stories'
import { stories } from './case-stories'
import { memberOf } from '../messages/group-records'
import { contactOf } from '../guest/guests'
import { addMessage } from '../messages/message-records'
import { personUid, userToken } from '../account/people'
import { individualTeam } from '../teams/teams'
import { uidOf } from '../uid'
import { workList } from '../teams/work-list'
import type { World } from '../world'

/**
 * The step of 5 in `routine` shares no factor with the 13 entries, so all of them come up before
 * one repeats.
 */
const problems: [problem: string, message: string, priority: Priority][] = [
  ['hypoxic overnight', 'Sats 86 % on 4 L at 3 AM, 91 % now. Please see on the round.', 'HIGH'],
  ['drain stopped swinging', 'No output since midnight. Flush, or film first?', 'HIGH'],
  ['spacer technique', 'Going home today and still coughs into it. Ten minutes would do.', 'NORMAL'],
  ['steroids and sugar 19', 'Second reading above 18. Is the prednisolone still 50 mg?', 'NORMAL'],
  ['consent for bronchoscopy', 'Daughter is here until noon and has questions.', 'NORMAL'],
  ['haemoptysis', 'Half a cup of fresh blood, pulse 112. Theatre knows.', 'URGENT'],
  ['home oxygen assessment', 'Walk test is done, 84 % after 120 m.', 'NORMAL'],
  ['effusion on the film', 'Larger than on Monday, breathless on the stairs. Tap today?', 'HIGH'],
  ['sputum for TB', 'Third sample is sent. May he leave the negative pressure room?', 'NORMAL'],
  ['mask sores', 'Bridge of the nose is open. Another interface for the night?', 'NORMAL'],
  ['theophylline level 24', 'Vomiting since breakfast. Dose is withheld.', 'HIGH'],
  ['sleep study referral', 'Epworth 17, drives a bus. How soon?', 'NORMAL'],
  ['tracheostomy change', 'Day 7, first change. Who comes with me?', 'NORMAL'],
]
const wards = ['7B', '5C', '4A', '6D', 'ED', 'HDU', '3E']
const authors = ['Tom', 'Priya', 'Joseph', 'Benjamin', 'Patrick', 'Siobhan', 'Anh', 'Leila', 'Owen']
const claimers = ['Amelia', 'Priya', 'Bridget', 'Mei', 'Tom']
const labels = ['Awaiting bed', 'Family meeting', 'Interpreter needed', 'Physio review', 'Infection control']

/**
 * Wraps around at the end: pick(wards, 9) is '4A', as 9 % 7 is 2. The list must not be empty.
 */
const pick = <T>(list: T[], index: number): T => list[index % list.length]!
const twoDigits = (number: number) => String(number).padStart(2, '0')

/** Gives this many cases of a busy team, always the same, oldest first. */
function routine(count: number): SeedCase[] {
  return Array.from({ length: count }, (_, index) => {
    const [problem, message, priority] = pick(problems, index * 5)
    // Spreads the cases evenly over 12 days. Of 430 cases, index 0 is 13 days old and index 429 is
    // 2 days old, so none falls on today or yesterday.
    const daysAgo = 13 - Math.floor((index * 12) / count)
    // The hour is at most 16, so a case begins before 17:45, when the closed ones end on the same
    // day.
    const time = `${8 + (index % 9)}:${twoDigits((index * 7) % 60)}`
    const isOpen = index % 4 === 3 || daysAgo < 3
    // A closed case has a claimer in any event. Index 3 is open and unclaimed; index 7 is open and
    // claimed by Bridget.
    const isClaimed = !isOpen || index % 3 !== 0
    // With 430 cases the numbers are 1 to 41 and 43 to 431. A number used twice in a team would
    // replace the earlier case in `world.cases`.
    return {
      to: 'respiratory',
      // Number 42 belongs to one of the stories.
      id: index < 41 ? index + 1 : index + 2,
      by: pick(authors, index * 2),
      at: [daysAgo, time],
      subject: `${pick(wards, index * 3)} bed ${1 + ((index * 11) % 28)}: ${problem}`,
      message,
      priority,
      claimed: isClaimed ? pick(claimers, index) : undefined,
      closed: isOpen
        ? undefined
        : { at: [daysAgo, '17:45'], note: index % 2 ? 'Seen and settled.' : undefined },
      labels: index % 6 === 0 ? [pick(labels, index / 6)] : [],
    }
  })
}

/** The cases of ICU Outreach. Everybody has read them. */
const outreach = workList.map(
  ({ daysAgo, time, author, priority, claimed, patient, label, ...one }): SeedCase => ({
    ...one,
    to: 'icu-outreach',
    by: author,
    at: [daysAgo, time],
    message: '',
    priority: priority as Priority,
    patient: patient.toLowerCase().replace(' ', '-') || undefined,
    claimed: claimed || undefined,
    labels: label ? [label] : [],
  }),
)

const mention = (text: string) =>
  text.replace(/@([A-Z][a-z]+)/g, (_, name) => userToken(personUid(name)).replace('{', '{@'))

/**
 * A capital first letter means a person, whose individual team gets the case; 'renal' is looked up
 * as 'team:renal'.
 */
const recipient = (world: World, to: string) =>
  /^[A-Z]/.test(to) ? individualTeam(world, personUid(to)).team_uid : uidOf(`team:${to}`)

function addStory(world: World, story: SeedCase) {
  const { to, id, by, at, patient, claimed, closed, asked = [], mentioned, replies = [], unread } = story
  const team_uid = recipient(world, to)
  const user_uid = personUid(by)
  const created = world.at(...at)
  // The uid comes from the label, so 'MRN' has the same uid in every case. A uid or type in the
  // story wins over these defaults.
  const identifiers = (story.identifiers ?? []).map((one) => ({
    uid: uidOf(one.label!),
    type: 'text',
    ...one,
  }))
  const one = addCase(world, {
    team_uid,
    group_uid: uidOf(`group:case:${to}:${story.subject}:${created}`),
    user_uid,
    case_id: id,
    subject: story.subject,
    message: story.message,
    priority: story.priority,
    case_type: story.type ?? 'STANDARD',
    category_uid: story.category,
    ...(story.guest && {
      guest_uid: personUid(story.guest),
      case_contact: contactOf(world, personUid(story.guest)),
    }),
    patient_uid: patient ? uidOf(`patient:${patient}`) : null,
    date_created: created,
    state: closed ? 'CLOSED' : 'OPEN',
    claimed_by: claimed ? personUid(claimed) : null,
    claimed_from_team: claimed ? team_uid : null,
    labels: (story.labels ?? []).map((label) => ({ label })),
    identifiers,
    past: {
      date_claimed: claimed ? created + 60_000 : undefined,
      date_closed: closed && world.at(...closed.at),
      closing_notes: closed?.note,
    },
  })

  // Without number and key, addCase gives the copy those of the other team. The group uid stays,
  // which is what joins the cases into one conversation, and so do claim and state.
  for (const other of story.alsoTo ?? []) {
    const { case_id: _id, case_key: _key, labels: _labels, ...shared } = one
    addCase(world, { ...shared, case_type: 'STANDARD', team_uid: recipient(world, other) })
  }

  addMessage(world, one.group_uid, user_uid, openingOf(one), created)
  if (claimed) {
    const log = `${userToken(personUid(claimed))} claimed the case`
    addMessage(
      world,
      one.group_uid,
      personUid(claimed),
      { type: 'CLAIM_CASE', logs: [log] },
      created + 60_000,
    )
  }
  for (const [author, moment, text] of replies)
    addMessage(world, one.group_uid, personUid(author), { message: mention(text) }, world.at(...moment))
  const group = world.groups.get(one.group_uid)!

  // Copies the time of the last message, so this must stay below the replies.
  const ask = { active: true, date_modified: group.last_message_timestamp }
  if (asked.length) {
    const data = identifiers.filter(({ label }) => asked.includes(label!)).map(({ uid }) => uid!)
    one.actionables.push({ ...ask, user_uid, label: 'ASK_IDENTIFIERS', meta: { data } })
  }
  // Points at the last message of the conversation. An '@' in a reply does not create this by
  // itself.
  if (mentioned) {
    const meta = { msg_id: group.last_msg_id }
    one.actionables.push({ ...ask, user_uid: personUid(mentioned), label: 'CASE_MENTION', meta })
  }

  // Marks the conversation as read to its end for everybody who may follow it; `unread` leaves out
  // Amelia alone.
  for (const uid of casePeople(world, one.group_uid))
    if (!unread || uid !== personUid('Amelia')) memberOf(group, uid).last_read = group.last_message_timestamp
}

export function seedCases(world: World): void {
  world.cases = new Map()
  world.casesByGroup = new Map()
  world.lastCaseIds = new Map()
  // The routine cases go first, so a respiratory story without a number continues at 432. Story 42
  // does not disturb this, because addCase keeps the highest number.
  for (const story of [...routine(430), ...stories, ...outreach]) addStory(world, story)
}
