/*
 * Turns the world's records into one flat list of entries, then filters, ranks and cuts out a
 * page. Each generator supplies certain kinds of record and decides which of them `me` may find;
 * the later steps know nothing of the user and would pass on whatever they are given. Nothing is
 * indexed or cached, so every search walks the data again.
 */
import type { SearchQuery, SearchResult } from '../../src/core/protocol/lookups'
import { joinNames } from '../../src/core/records/people'
import { searchable } from '../../src/core/text'
import { casesOf, isGone, maySee } from '../cases/case-records'
import { readableMessages } from '../messages/group-records'
import { isColleague, mayFindOrg } from '../orgs/org-records'
import { isNote, subOf } from '../patients/patient-records'
import { findPeople, knownWork } from '../account/people'
import { isTeamMember, mayFindTeam } from '../teams/team-records'
import { uidOf } from '../uid'
import type { World } from '../world'

/**
 * `text` serves only for matching and ranking; the caller receives nothing but `result`.
 */
interface Entry {
  result: SearchResult['result']
  text: string
  /** The uid of the patient, team or conversation that the entry belongs to. */
  of?: string
}

function* messages(world: World, me: string): Generator<Entry> {
  for (const { group_uid, is_case } of world.groups.values())
    for (const { msg_id, body, user_uid, timestamp } of readableMessages(world, group_uid, me)) {
      const found = { msg_id, message: body.message ?? '', user_uid: user_uid ?? '', timestamp }
      // A conversation can belong to several cases, so a case message carries the keys of them
      // all.
      const case_keys = casesOf(world, group_uid).map((one) => one.case_key)
      yield {
        of: group_uid,
        text: found.message,
        result: is_case
          ? { type: 'case_message', case_keys, ...found }
          : { type: 'chat_message', group_uid, ...found },
      }
    }

  for (const [team_uid, sent] of world.teamMessages) {
    // Access is settled once for the whole team, because its members may find all of its messages.
    if (!isTeamMember(world, team_uid, me)) continue
    for (const { msg_id, body, user_uid, timestamp } of sent) {
      const found = { msg_id, message: body.message ?? '', user_uid: user_uid ?? '', timestamp }
      yield { of: team_uid, text: found.message, result: { type: 'team_message', team_uid, ...found } }
    }
  }
}

function* names(world: World, me: string, exclude: string[]): Generator<Entry> {
  const isExcluded = ({ invite_only }: { invite_only?: boolean }) =>
    invite_only && exclude.includes('invite_only')
  for (const person of findPeople(world)) {
    // Positions are part of the text, so searching for a job title finds the people who hold it.
    const positions = person.org_positions.map((held) => held.org_position)
    yield {
      text: [knownWork(person), ...positions].join(' '),
      result: { type: 'user', user_uid: person.user_uid },
    }
  }
  for (const team of world.teams.values())
    if (mayFindTeam(world, team, me) && !isExcluded(team))
      yield {
        text: `${team.name} ${team.description ?? ''}`,
        result: { type: 'team', team_uid: team.team_uid },
      }
  for (const org of world.orgs.values())
    if (mayFindOrg(org, me) && !isExcluded(org.record)) {
      const { org_name, description } = org.record
      yield { text: `${org_name} ${description ?? ''}`, result: { type: 'org', org_uid: org.org_uid } }
    }
}

function* news(world: World, me: string): Generator<Entry> {
  for (const org of world.orgs.values()) {
    // Posts are for colleagues only, a separate test from the one by which `names` lets a user
    // find the organisation.
    if (!isColleague(org, me)) continue
    for (const { post_id, org_uid, subject, body, date_posted: timestamp, state } of org.posts) {
      // Any state that is set keeps the post out of the results.
      if (state) continue
      yield {
        text: `${subject} ${body?.content}`,
        result: { type: 'org_post', org_uid, post_id, subject: subject ?? '', timestamp },
      }
    }
  }
}

function* cases(world: World, me: string): Generator<Entry> {
  for (const one of world.cases.values()) {
    const { case_key, subject, message, date_created: timestamp } = one
    if (isGone(world, one) || !maySee(world, one, me)) continue
    yield { text: `${subject} ${message}`, result: { type: 'case', case_key, timestamp } }
  }
}

function* patients(world: World, me: string): Generator<Entry> {
  for (const patient of world.patients.values()) {
    const sub = subOf(patient, me)
    // Without an entry of their own on the patient, users find neither the card nor its notes.
    if (!sub) continue
    const { patient_uid, card, logs, date_created } = patient
    const patient_name = joinNames(card.first_name, card.last_name)
    const found = { patient_uid, patient_name }
    yield {
      of: patient_uid,
      text: [patient_name, card.clinical_info, ...sub.tags].join(' '),
      result: { type: 'patient_card', ...found, tags: sub.tags, timestamp: date_created },
    }
    for (const log of logs) {
      const { log_id, timestamp, user_uid = '' } = log
      const { note } = log.body
      if (!isNote(log) || !note) continue
      yield {
        of: patient_uid,
        text: note,
        result: { type: 'patient_card_note', ...found, user_uid, note, log_id, timestamp },
      }
    }
  }
}

/**
 * Whether the entry is in this part of the data: "chat_message::<uid>" is one conversation, "chat_message::"
 * all of them, "" everything.
 */
const isWithin = ({ result, of }: Entry, prefix: string) => {
  // "chat_message::" splits into the type and an empty uid, which the last line treats as no
  // restriction. An empty prefix leaves `index` empty and matches everything.
  const [index, uid] = prefix.split('::')
  // Queries use another name for patient notes than results do.
  const type = index === 'patient_card_log' ? 'patient_card_note' : index
  return !index || (type === result.type && (!uid || uid === of))
}

/**
 * Gives the rank of an entry: names come before texts, matches at the beginning of a word before those within
 * it.
 */
function relevance({ text, result }: Entry, words: string[]): number {
  // The added space lets the first word of the text count as the beginning of a word too.
  const known = ` ${searchable(text)}`
  const begins = words.filter((word) => known.includes(` ${word}`)).length
  // For the words "bed" and "side", the text "the bedside lamp" has one match at the beginning of
  // a word: rank 2 with a timestamp, 3 without. As each such match counts two, lacking a timestamp
  // only decides between equals.
  return begins * 2 + (result.timestamp ? 0 : 1)
}

export function search(world: World, query: SearchQuery, me: string): { data: SearchResult[] } {
  const { searchText, prefixes, page = 1, pageSize, order, exclude = [], filterDates } = query
  // Blank text leaves no words. `every` then holds for all entries, so the search lists everything
  // within the prefixes and dates.
  const words = searchable(searchText).split(/\s+/).filter(Boolean)
  // Both limits are inclusive, and a missing one leaves that side open.
  const { start, end } = { start: filterDates?.start ?? 0, end: filterDates?.end ?? Infinity }

  const entries = [
    names(world, me, exclude),
    ...[news, cases, patients, messages].map((of) => of(world, me)),
  ].flatMap((found) => [...found])
  // An entry needs one matching prefix but all of the words, in any order. An empty list of
  // prefixes finds nothing.
  const found = entries.filter((entry) => {
    // People, teams and organisations have no timestamp.
    const { timestamp } = entry.result
    if (timestamp && (timestamp < start || timestamp > end)) return false
    const text = searchable(entry.text)
    return prefixes.some((prefix) => isWithin(entry, prefix)) && words.every((word) => text.includes(word))
  })
  const newest = (a: Entry, b: Entry) => (b.result.timestamp ?? 0) - (a.result.timestamp ?? 0)
  // With 'DATE' the first part is 0, so time alone decides and entries without a timestamp come
  // last. Otherwise time only separates equal ranks.
  found.sort((a, b) => (order === 'DATE' ? 0 : relevance(b, words) - relevance(a, words)) || newest(a, b))

  // Pages count from 1: page 3 of 20 takes entries 40 to 59, and a page past the end is empty. The
  // `sid` is derived from the whole result, so it stays the same between searches until a field
  // changes.
  const data = found.slice((page - 1) * pageSize, page * pageSize).map(({ result }) => ({
    sid: uidOf(JSON.stringify(result)),
    result,
  }))
  return { data }
}
