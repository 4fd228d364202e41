/*
 * Fills the world with the same cases at each start: a long computed list for one team, and a
 * short list written by hand. Both have the form `SeedCase` and go through `addStory`, which turns
 * names into ids and days ago into times, then writes the record, its messages, the open requests
 * and the read marks. The messages must come before the requests and read marks, because these
 * take the time and id of the last message from the group. `seedCases` empties the maps of cases
 * before it adds anything.
 */
import type { CaseType } from '../src/core/records/cases'
import type { Priority } from '../src/core/records/priority'
import { addCase, casePeople } from './case-records'
import { addMessage, memberOf } from './message-records'
import { userToken } from './patient-records'
import { personUid } from './people'
import { individualTeam } from './teams'
import { uidOf } from './uid'
import type { World } from './world'

/**
 * Relative to the start of the sandbox world: `[6, '11:05']` is 11:05 six days ago. `world.at`
 * turns it into a timestamp.
 */
type Moment = [daysAgo: number, time: string]

interface SeedCase {
  /** As in `team:icu-outreach`, or the first name of the person to whom it went. */
  to: string
  /**
   * Given where the number matters; otherwise `addCase` receives undefined.
   */
  id?: number
  /**
   * A first name, as in `claimed`, `mentioned` and the authors of `replies`; `personUid` turns it
   * into an id.
   */
  by: string
  at: Moment
  subject: string
  message: string
  priority: Priority
  /** As in `patient:harold-finchley`. */
  patient?: string
  /**
   * The claim is dated one minute after the case was created, so replies should be later than
   * that.
   */
  claimed?: string
  /**
   * Its presence alone makes the case CLOSED; the note may be missing.
   */
  closed?: { at: Moment; note?: string }
  labels?: string[]
  identifiers?: { label: string; value: string }[]
  /** The creator is asked for these identifiers. */
  asked?: string[]
  /** Mentioned in the conversation, and still to look. */
  mentioned?: string
  replies?: [author: string, at: Moment, text: string][]
  /** Amelia has not read the end of the conversation. */
  unread?: boolean
  type?: CaseType
  category?: string
}

/** The cases that people talk about this morning. */
const stories: SeedCase[] = [
  {
    to: 'icu-outreach',
    id: 118,
    by: 'Priya',
    at: [0, '7:58'],
    subject: 'Bed 12: hypercapnic failure, ICU review',
    message: 'pH 7.29, pCO₂ 71 on the 7:55 gas. Tiring. Please review for NIV now.',
    priority: 'URGENT',
    patient: 'harold-finchley',
    identifiers: [
      { label: 'MRN', value: '7741902' },
      { label: 'Bed', value: '7B 12' },
    ],
    replies: [['Dmitri', [0, '8:06'], 'On my way up with the NIV trolley.']],
    unread: true,
  },
  {
    to: 'icu-outreach',
    by: 'Benjamin',
    at: [0, '6:20'],
    subject: 'ED bay 3: septic, lactate 4.1',
    message: 'Two litres in, still 88 systolic. Does he come to you or to HDU?',
    priority: 'URGENT',
    claimed: 'Mateo',
    replies: [
      ['Mateo', [0, '6:31'], 'Seeing him now. Start noradrenaline peripherally, please.'],
      ['Benjamin', [0, '6:40'], 'Running. MAP 66.'],
    ],
  },
  {
    to: 'icu-outreach',
    by: 'Hana',
    at: [0, '5:10'],
    subject: 'Chair 2: rigors on dialysis',
    message: 'Temperature 39.2, cultures taken. Line looks clean. Review before she goes back to the ward?',
    priority: 'HIGH',
    claimed: 'Amelia',
    mentioned: 'Amelia',
    replies: [['Hana', [0, '8:12'], '@Amelia second temperature 38.4, vancomycin is in.']],
    unread: true,
  },
  {
    to: 'respiratory',
    id: 42,
    by: 'Tom',
    at: [6, '11:05'],
    subject: '7B bed 3: ready for the sleep unit',
    message: 'Study is booked, they have no bed before Friday. Can he stay with us?',
    priority: 'NORMAL',
    claimed: 'Amelia',
    labels: ['Awaiting bed'],
    replies: [['Amelia', [6, '11:30'], 'He can. I will ring the unit on Thursday.']],
  },
  {
    to: 'respiratory',
    by: 'Desmond',
    at: [1, '15:20'],
    subject: 'Home oxygen',
    message: 'Resting sats 87 % in my rooms, gas attached. Does she qualify?',
    priority: 'HIGH',
    type: 'GUEST_INBOUND',
    category: 'resp-oxygen',
    identifiers: [{ label: 'Provider Number', value: '' }],
    asked: ['Provider Number'],
  },
  {
    to: 'Amelia',
    by: 'Leila',
    at: [0, '7:15'],
    subject: '5C bed 4: potassium 6.1',
    message: 'Dialysis today if the repeat stays up?',
    priority: 'HIGH',
    unread: true,
  },
  {
    to: 'Amelia',
    by: 'Owen',
    at: [1, '16:05'],
    subject: 'Clinic 6: wound photo',
    message: 'Dressing change or review in person?',
    priority: 'NORMAL',
    unread: true,
  },
  {
    to: 'discharge-planning',
    by: 'Amelia',
    at: [1, '14:30'],
    subject: 'Bed 9: transport home',
    message: 'Ready to go, lives on the second floor without a lift. Needs two people and oxygen.',
    priority: 'NORMAL',
    claimed: 'Naomi',
    replies: [['Naomi', [0, '8:20'], 'Transport is booked for 11 AM.']],
    unread: true,
  },
  {
    to: 'renal',
    by: 'Amelia',
    at: [1, '17:10'],
    subject: 'Bed 2: fluid before the transfer',
    message: 'Three litres up since Sunday, creatinine 210. Furosemide or a session?',
    priority: 'HIGH',
    claimed: 'Leila',
    replies: [['Leila', [0, '8:18'], 'Furosemide 80 mg now. I will see him at 10.']],
    unread: true,
  },
  {
    to: 'pharmacy',
    by: 'Amelia',
    at: [2, '10:40'],
    subject: 'Apixaban with itraconazole',
    message: 'Aspergillus on the lavage. Reduce, or change to enoxaparin while he is in?',
    priority: 'HIGH',
    claimed: 'Grace',
    closed: { at: [2, '12:15'], note: 'Changed to enoxaparin 60 mg twice daily, levels on day 3.' },
    replies: [['Grace', [2, '11:02'], 'Enoxaparin is safer, his eGFR is 71.']],
  },
  {
    to: 'ct-and-mr-booking',
    by: 'Samir',
    at: [0, '8:01'],
    subject: 'CTPA before the round',
    message: 'Bed 12, right lower zone change on the film. Contrast is fine, eGFR 71.',
    priority: 'URGENT',
    patient: 'harold-finchley',
    claimed: 'Yuki',
  },
]

/**
 * `routine` walks through these 13 entries in steps of 5. The two numbers have no common factor,
 * so each problem turns up once before the first one returns. Keep this in mind when adding
 * entries: with 15, only three would ever be used.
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
/**
 * Seven wards in steps of 3: the first cases are on 7B, 6D and 3E. The step must not share a
 * factor with the length here either.
 */
const wards = ['7B', '5C', '4A', '6D', 'ED', 'HDU', '3E']
/**
 * Nine authors in steps of 2: Tom, Joseph, Patrick, Anh, Owen, then Priya.
 */
const authors = ['Tom', 'Priya', 'Joseph', 'Benjamin', 'Patrick', 'Siobhan', 'Anh', 'Leila', 'Owen']
const claimers = ['Amelia', 'Priya', 'Bridget', 'Mei', 'Tom']
const labels = ['Awaiting bed', 'Family meeting', 'Interpreter needed', 'Physio review', 'Infection control']

/**
 * Starts again at the end of the list: index 15 in a list of 13 gives entry 2. The index must be a
 * whole number from 0 up and the list must not be empty, since `!` would hide an undefined.
 */
const pick = <T>(list: T[], index: number): T => list[index % list.length]!
const twoDigits = (number: number) => String(number).padStart(2, '0')

/** A busy team: the same four hundred and more cases at every start, oldest first. */
function routine(count: number): SeedCase[] {
  // Everything is computed from the index and nothing is random, which keeps the cases equal from
  // start to start.
  return Array.from({ length: count }, (_, index) => {
    const [problem, message, priority] = pick(problems, index * 5)
    // Spreads the cases over twelve days. With a count of 430, index 0 lies 13 days back and index
    // 429 gives 13 - 11 = 2, so yesterday and today are left to the stories.
    const daysAgo = 13 - Math.floor((index * 12) / count)
    // Hours run from 8 to 16, so a case is always created and claimed before 17:45, when closed
    // ones end. Index 1 gives 9:07, index 10 gives 9:10.
    const time = `${8 + (index % 9)}:${twoDigits((index * 7) % 60)}`
    // Every fourth case stays open, and so do all from the last day of the range. Of 430 cases,
    // 133 are open: 98 by the first rule and the 35 from index 395 on.
    const isOpen = index % 4 === 3 || daysAgo < 3
    // A closed case always has a claimer. An open one has none if its index is divisible by 3:
    // index 3 is open and unclaimed, index 7 is open and claimed by Bridget.
    const isClaimed = !isOpen || index % 3 !== 0
    // Numbers skip 42, which the story about the sleep unit has in the same team: index 40 gets
    // 41, index 41 gets 43. A change to that story's number must be made here too. Beds run from 1
    // to 28, and `index / 6` is whole wherever a label is picked.
    return {
      to: 'respiratory',
      // One number is taken by a story.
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

/**
 * Replaces `@` and a capitalised first name with the person's token, marked as a mention by an `@`
 * after its first brace. Other text, such as `7B`, stays as it is.
 */
const mention = (text: string) =>
  text.replace(/@([A-Z][a-z]+)/g, (_, name) => userToken(personUid(name)).replace('{', '{@'))

function addStory(world: World, story: SeedCase) {
  const { to, id, by, at, patient, claimed, closed, asked = [], mentioned, replies = [], unread } = story
  // A capital letter at the start means a person: `Amelia` is one, `icu-outreach` a team. Team
  // keys must therefore begin with a small letter.
  const isPerson = /^[A-Z]/.test(to)
  const team_uid = isPerson ? individualTeam(world, personUid(to)).team_uid : uidOf(`team:${to}`)
  const user_uid = personUid(by)
  const created = world.at(...at)
  const identifiers = (story.identifiers ?? []).map((one) => ({
    ...one,
    uid: uidOf(one.label),
    type: 'text',
  }))
  // The group id is made from recipient, subject and time, so two stories that agree in all three
  // would end up in one conversation. `claimed_from_team` is set together with `claimed_by`,
  // because the lists count a claim as the user's own only if the team matches as well.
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

  // The text of the case is also the first message, with the same time as the record.
  addMessage(world, one.group_uid, user_uid, { message: story.message }, created)
  // Logs the claim in the conversation at the same time as `date_claimed`: a case from 6:20 is
  // claimed at 6:21, before the first reply at 6:31.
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
  // Its last message is read below, so no message may be added after this point.
  const group = world.groups.get(one.group_uid)!

  const ask = { active: true, date_modified: group.last_message_timestamp }
  if (asked.length) {
    // Labels are matched against the story's own identifiers; one that is asked for but not listed
    // there is dropped.
    const data = identifiers.filter(({ label }) => asked.includes(label)).map(({ uid }) => uid)
    one.actionables.push({ ...ask, user_uid, label: 'ASK_IDENTIFIERS', meta: { data } })
  }
  if (mentioned) {
    // The last message is taken to be the one with the mention, so in a story the `@` name belongs
    // in the final reply, as in Hana's at 8:12.
    const meta = { msg_id: group.last_msg_id }
    one.actionables.push({ ...ask, user_uid: personUid(mentioned), label: 'CASE_MENTION', meta })
  }

  // Marks the conversation as read to its end for everybody in the case. In an unread story Amelia
  // is passed over and keeps the mark she had.
  for (const uid of casePeople(world, one.group_uid))
    if (!unread || uid !== personUid('Amelia')) memberOf(group, uid).last_read = group.last_message_timestamp
}

/** Fills this part of the hospital. */
export function seedCases(world: World): void {
  // New maps drop the cases of an earlier run. They must be in place before the first `addStory`.
  world.cases = new Map()
  world.casesByGroup = new Map()
  world.lastCaseIds = new Map()
  // 430 routine cases and then 11 stories.
  for (const story of [...routine(430), ...stories]) addStory(world, story)
}
