/*
 * Turns a search hit into a row with a label, texts, thumbnails and a link. `resultRow` picks the
 * function for the hit's type from `kinds`, and that function completes the hit with records
 * looked up through `root`. Cases and their messages both go through `viewCase`, so that their
 * status, place and path follow the same rules. `kindName` works apart from the rows and gives the
 * name of a type.
 */
import type { SearchResult } from '@/core/protocol/lookups'
import { useI18n } from '@/core/region'
import type { KnownOrg } from '@/core/records/orgs'
import type { Root } from '@/core/root'
import { patientLabel } from '@/core/store/patient-entry'
import { extendUser } from '@/shared/people/extended-user'
import { viewCase } from './case-view'

type Hit = SearchResult['result']
/**
 * Narrows the union to the hit with this `type`, so that a function can destructure the fields of
 * its own kind.
 */
type HitOf<Type extends Hit['type']> = Extract<Hit, { type: Type }>

/** The picture at the beginning of a row. */
export type Thumbnail =
  | { userUid: string }
  | { groupUid: string }
  | { teamUid: string }
  | { orgUid: string }
  /** The colour is derived from the text. */
  | { icon: string; colouredBy: string }

/** A search result as it is shown. Everything but `message` is plain text. */
export interface ResultRow {
  label?: string | null
  status?: { text: string; priority: string | null }
  /** The author, in front of the message. */
  lead?: string
  /** The stored text with its tokens. */
  message?: string | null
  meta?: string | null
  metaIcon?: string
  /** The large picture, then the small one at its edge. */
  thumbnails: Thumbnail[]
  path?: string
  /** Several links, if there is no single one. */
  links?: { text: string; path: string }[]
}

/**
 * 1 gives `1 Member`, while 0 and 2 give `0 Members` and `2 Members`.
 */
const counted = (members: number) => `${members} ${members === 1 ? 'Member' : 'Members'}`
/**
 * People with these levels are in an organisation's list but do not count as members: of three
 * entries, one of them `REMOVED`, two are counted.
 */
const outsiders = ['PENDING_REQUEST', 'PENDING_INVITE', 'REMOVED']
const countMembers = ({ members }: KnownOrg) =>
  members.filter(({ level }) => !outsiders.includes(level)).length

/**
 * `||` rather than `??`, so that an empty name is replaced by the dots as well.
 */
const nameOf = (root: Root, uid: string) => root.knownUser(uid).fullName || '...'
const firstName = (root: Root, uid: string) => `${root.knownUser(uid).first_name || '...'}: `

/**
 * `multi` is tested before `solo`, and what remains is a chat of two, labelled with the name of
 * the message's sender. The path ends in the message's id as its fragment in all three cases.
 */
function chatMessage(root: Root, hit: HitOf<'chat_message'>): ResultRow {
  const { group_uid, user_uid, message } = hit
  const { multi, solo, label, _members } = root.knownChatThreadGroup(group_uid)
  const row = { message, path: `/messages/${group_uid}#${hit.msg_id}` }
  const sender = { userUid: user_uid }
  // The count is one more than the entries in `_members`: three entries give `4 Members`.
  if (multi)
    return {
      ...row,
      label: label || 'Untitled Group',
      lead: firstName(root, user_uid),
      meta: counted(_members.length + 1),
      thumbnails: [{ groupUid: group_uid }, sender],
    }
  if (solo)
    return {
      ...row,
      label: 'Me',
      meta: 'private: notes',
      thumbnails: [sender, { icon: 'icon-notes', colouredBy: user_uid }],
    }
  return { ...row, label: nameOf(root, user_uid), meta: '1 on 1 chat', thumbnails: [sender] }
}

/**
 * There is a single key here, so `viewCase` finds at most one team of the user. Several links
 * cannot arise, and `teams` is left out.
 */
function foundCase(root: Root, { case_key }: HitOf<'case'>): ResultRow {
  const { record, status, place, path } = viewCase(root, [case_key])
  // The claimer gets a line of its own above the creator. The closing colon is added just when
  // both a creator and a message exist, so that the lead never ends in a colon with nothing after
  // it.
  const claimer = record.claimed_by ? `Claimer: ${nameOf(root, record.claimed_by)}\n` : ''
  const creator = record.user_uid ? `Creator: ${nameOf(root, record.user_uid)}` : ''
  return {
    label: record.subject,
    status,
    lead: `${claimer}${creator}${creator && record.message ? ': ' : ''}`,
    message: record.message,
    meta: place,
    thumbnails: [{ icon: 'icon-cases', colouredBy: case_key }],
    path,
  }
}

/**
 * The case may have been sent to several teams. If `viewCase` gives one path, the row links there
 * and `links` is empty; otherwise there is a link for each of the user's teams, which may be none.
 * The message id is added in both cases, but not to a missing path, which would become the text
 * `undefined#` and the id.
 */
function caseMessage(root: Root, { case_keys, msg_id, user_uid, message }: HitOf<'case_message'>): ResultRow {
  const { record, status, place, path, teams } = viewCase(root, case_keys)
  return {
    label: record.subject,
    status,
    lead: firstName(root, user_uid),
    message,
    meta: place,
    thumbnails: [{ icon: 'icon-cases', colouredBy: record.case_key }, { userUid: user_uid }],
    path: path && `${path}#${msg_id}`,
    links: path ? [] : teams.map((team) => ({ text: team.number, path: `${team.path}#${msg_id}` })),
  }
}

/**
 * The mapped type demands an entry for each type of hit and gives it the matching hit, so a type
 * added to the protocol does not compile until it has a row here.
 */
const kinds: { [Type in Hit['type']]: (root: Root, hit: HitOf<Type>) => ResultRow } = {
  chat_message: chatMessage,
  case: foundCase,
  case_message: caseMessage,
  team_message: (root, { team_uid, msg_id, user_uid, message }) => ({
    label: nameOf(root, user_uid),
    message,
    meta: root.knownTeam(team_uid).name,
    thumbnails: [{ teamUid: team_uid }, { userUid: user_uid }],
    path: `/teams/${team_uid}/chat#${msg_id}`,
  }),
  user: (root, { user_uid }) => ({
    label: nameOf(root, user_uid),
    lead: extendUser(root, root.knownUser(user_uid), { field: 'profession', noName: '', noLocation: '' })
      .profession,
    thumbnails: [{ userUid: user_uid }],
    path: `/profile/${user_uid}`,
  }),
  org: (root, { org_uid }) => {
    const org = root.knownOrg(org_uid)
    return {
      label: org.org_name,
      lead: org.description ?? '',
      // The members are unknown until the organisation has loaded.
      meta: org.org_name && counted(countMembers(org)),
      thumbnails: [{ orgUid: org_uid }],
      path: `/orgs/${org_uid}`,
    }
  },
  // The count comes ready from the record, unlike that of an organisation, and is left out as long
  // as the team has no name.
  team: (root, { team_uid }) => {
    const { name, description, members_count } = root.knownTeam(team_uid)
    return {
      label: name,
      lead: description ?? '',
      meta: name && counted(members_count),
      thumbnails: [{ teamUid: team_uid }],
      path: `/teams/${team_uid}`,
    }
  },
  org_post: (root, { org_uid, post_id, subject }) => ({
    label: subject,
    meta: root.knownOrg(org_uid).org_name,
    thumbnails: [{ orgUid: org_uid }],
    path: `/orgs/${org_uid}/feed#${post_id}`,
  }),
  // Spreading `undefined` or 0 adds no fields, so a patient without tags gets neither `meta` nor
  // its icon.
  patient_card: (root, { patient_uid, patient_name, tags }) => {
    // The first entry with the level `PRIMARY` counts; without one the lead stays empty.
    const carer = root.knownPatient(patient_uid).subs.find(({ level }) => level === 'PRIMARY')?.user_uid
    return {
      label: patientLabel(root, patient_uid, patient_name),
      lead: carer ? `Primary Carer: ${nameOf(root, carer)}` : '',
      ...(tags?.length && { meta: tags.join(', '), metaIcon: 'icon-tags' }),
      thumbnails: [{ icon: 'icon-patient', colouredBy: patient_uid }],
      path: `/patients/${patient_uid}`,
    }
  },
  patient_card_note: (root, { patient_uid, patient_name, user_uid, note, log_id }) => ({
    label: patientLabel(root, patient_uid, patient_name),
    lead: firstName(root, user_uid),
    message: note,
    thumbnails: [{ icon: 'icon-notes', colouredBy: patient_uid }, { userUid: user_uid }],
    path: `/patients/${patient_uid}#${log_id}`,
  }),
}

/** Gives the row of a search result. A kind that this client does not know has only its name and time. */
export const resultRow = (root: Root, hit: Hit): ResultRow =>
  (kinds[hit.type] as ((root: Root, hit: Hit) => ResultRow) | undefined)?.(root, hit) ?? { thumbnails: [] }

/**
 * `org` is left out because its name depends on the region and is looked up in `kindName`. Any
 * other type missing here is a compile error.
 */
const names: Record<Exclude<Hit['type'], 'org'>, string> = {
  chat_message: 'Message',
  case_message: 'Case Message',
  team_message: 'Team Message',
  patient_card: 'Patient',
  patient_card_note: 'Patient Note',
  org_post: 'Post',
  user: 'Person',
  case: 'Case',
  team: 'Team',
}
/**
 * A type that is not in the table, which can arrive at run time despite the types, is shown by its
 * raw identifier.
 */
export const kindName = (type: Hit['type']): string =>
  type === 'org' ? useI18n().i18n.value.Org : (names[type] ?? type)
