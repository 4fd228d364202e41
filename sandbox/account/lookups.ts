/*
 * Answers searches for places, kinds of work, people, teams and organisations. Entries with labels
 * go through `matching`, while the network search takes one of three branches by `only` and
 * replies with uids instead of whole records. The rules on who may find what come from the team,
 * organisation and people modules. World data is read at each request, so a place that one user
 * adds turns up in later searches by others.
 */
import type {
  EntityContext,
  FoundEntity,
  LookupRequests,
  MedicalLocation,
  NetworkQuery,
} from '../../src/core/protocol/lookups'
import type { ProfessionEntry } from '../../src/core/records/own-user'
import type { KnownUser } from '../../src/core/records/people'
import { searchable } from '../../src/core/text'
import { isColleague, mayFindOrg } from '../orgs/org-records'
import { findPeople } from './people'
import { harbourside, newPlace, places, suburbs } from '../places'
import { search } from '../search/search'
import { mayFindTeam, teamsOf } from '../teams/team-records'
import type { Handlers, World } from '../world'

export interface LookupsWorld {
  places: MedicalLocation[]
}

const otherProfessions = ['Dentist', 'Medical Student', 'Midwife', 'Optometrist', 'Paramedic', 'Psychologist']
const unlicensed = ['Administrative Staff', 'Medical Student', 'Social Worker']

/** Whether people in this profession must give a registration number. */
export const needsLicence = (profession?: string) => !!profession && !unlicensed.includes(profession)

export function seedLookups(world: World): void {
  // `Object.values` makes a new array, so locations added later do not change the shared `places`.
  world.places = Object.values(places)
}

/**
 * Every word must occur in the text, in any order and also inside longer words. Empty search text
 * splits into one empty word, which every text includes, so it matches all entries.
 */
const holds = (text: string, searchText: string | null) =>
  searchable(searchText ?? '')
    .split(/[\s,]+/)
    .every((word) => searchable(text).includes(word))

function matching<T extends { label?: string }>(
  entries: T[],
  searchText: string | null,
  limit = searchText ? 20 : 100,
): T[] {
  // The filter returns a new array, so sorting it leaves the order of `world.places` and `suburbs`
  // alone.
  return entries
    .filter(({ label = '' }) => holds(label, searchText))
    .sort((one, other) => (one.label ?? '').localeCompare(other.label ?? ''))
    .slice(0, limit)
}

/**
 * The work can be a plain string or missing; the empty object then stands in, so that reading `id`
 * gives undefined instead of failing.
 */
const workOf = (work: KnownUser['profession']) => (work && typeof work === 'object' ? work : {})

/** Gives the professions or specialties of the people in the seed data, together with `others`. */
function kindsOfWork(
  world: World,
  kind: 'profession' | 'specialty',
  others: string[] = [],
): ProfessionEntry[] {
  // Keyed by label, so a profession appears once even if many people share it. 'Medical Student'
  // gets the id 'medical-student' here, and a person with the same label replaces that id with
  // their own.
  const ids = new Map(others.map((label) => [label, label.toLowerCase().replace(' ', '-')]))
  for (const person of world.people.values()) {
    const { id, label } = workOf(person[kind])
    if (id && label) ids.set(label, id)
  }
  return [...ids].map(([label, id]) => ({ id, label, license_required: needsLicence(label) }))
}

function findInNetwork(world: World, query: NetworkQuery, me: string) {
  const { only, searchText, specialty, profession, org_uid, orgPool = [], exclude = [] } = query

  if (only === 'teams') {
    const found = [...world.teams.values()].filter(
      (team) =>
        mayFindTeam(world, team, me) &&
        holds(team.name ?? '', searchText) &&
        (!orgPool.length || orgPool.includes(team.org_uid ?? '')),
    )
    return { data: found.map(({ team_uid }) => ({ team_uid })) }
  }

  if (only === 'orgs') {
    const { page = 0, pageSize = 10 } = query
    const found = [...world.orgs.values()].filter(
      (org) =>
        mayFindOrg(org, me) &&
        holds(org.record.org_name ?? '', searchText) &&
        !(org.record.invite_only && exclude.includes('invite_only')),
    )
    // Page 1 with size 10 has `end` 20 and shows the matches 10 to 19, counted from 0; a next page
    // is reported only from 21 matches on.
    const end = (page + 1) * pageSize
    const data = found.slice(page * pageSize, end).map(({ org_uid: uid }) => ({ org_uid: uid }))
    return { data, nextPage: found.length > end }
  }

  const org = org_uid ? world.orgs.get(org_uid) : undefined
  // Missing filters must go, since people without a specialty have an undefined id and would match
  // an undefined entry. When both are given, a person needs to match only one of them.
  const works = [specialty, profession].filter(Boolean)
  const found = findPeople(world, searchText ?? '').filter(
    (person) =>
      !person.deactivated &&
      person.user_uid !== me &&
      (!org || isColleague(org, person.user_uid)) &&
      (!works.length ||
        works.includes(workOf(person.specialty).id) ||
        works.includes(workOf(person.profession).id)),
  )
  return { data: found.map(({ user_uid }) => ({ user_uid })) }
}

/** Gives suggestions from the user's own contacts, teams and organisations. */
const suggestions: Record<EntityContext['interactWith'], (world: World, me: string) => FoundEntity[]> = {
  user: (world, me) => [...(world.contacts.get(me) ?? [])].slice(0, 8).map((user_uid) => ({ user_uid })),
  // Teams with an `individual_uid` are left out: `flatMap` drops the empty arrays.
  team: (world, me) =>
    teamsOf(world, me).flatMap(({ team_uid, individual_uid }) => (individual_uid ? [] : { team_uid })),
  org: (world, me) =>
    [...world.orgs.values()].filter((org) => isColleague(org, me)).map(({ org_uid }) => ({ org_uid })),
}

export const lookupHandlers = (world: World): Handlers<LookupRequests> => {
  return {
    'find-suburb-postcode': ({ searchText, limit }) => ({ data: matching(suburbs, searchText, limit) }),
    'find-medical-location': ({ searchText, limit }) => ({ data: matching(world.places, searchText, limit) }),
    'find-medical-specialty': ({ searchText, limit }) => ({
      data: matching(kindsOfWork(world, 'specialty'), searchText, limit),
    }),
    'find-medical-profession': ({ searchText, limit }) => ({
      data: matching(kindsOfWork(world, 'profession', otherProfessions), searchText, limit),
    }),

    'add-medical-location': ({ label, suburbPostcode }) => {
      if (!label || !suburbPostcode) return { error: 'A location needs a title and a suburb.' }
      // An unknown suburb id falls back to `harbourside`, so the new place still has an address.
      const known = suburbs.find(({ id }) => id === suburbPostcode.id) ?? harbourside
      const location = newPlace(crypto.randomUUID(), label, known)
      world.places.push(location)
      return { data: location }
    },

    'search-network': (query, me) => findInNetwork(world, query, me.uid),
    'suggested-entities': ({ interactWith }, me) => ({ data: suggestions[interactWith](world, me.uid) }),
    search: (query, me) => search(world, query, me.uid),
    'feedback-form': (form) =>
      form.getBucket ? 'feedback' : { message: 'Thank you, your feedback has been sent.' },
  }
}
