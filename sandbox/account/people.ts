/*
 * Holds what users see of each other: public profiles, contacts and contact groups, all in maps by
 * user uid. `seedPeople` creates the maps and must run before the accounts are seeded, because
 * those are built from `world.people`. Handlers change the stored objects in place and push most
 * changes, to everybody for a profile but only to the owner for a contact group. `findPeople` is
 * the common search, so its limits on region and guests also apply to suggestions and contact
 * searches.
 */
import type { PeopleRequests } from '../../src/core/protocol/people'
import type { UserLocation } from '../../src/core/records/own-user'
import type { ContactGroup, KnownUser } from '../../src/core/records/people'
import { joinNames } from '../../src/core/records/people'
import { searchable } from '../../src/core/text'
import { hereIs, places } from '../places'
import { staff } from './staff'
import { uidOf } from '../uid'
import type { Handlers, World } from '../world'

/** The part of a person's data that only the profile page shows. */
export interface PersonDetails {
  about: string
  country: string
  locations: UserLocation[]
}

export interface PeopleWorld {
  people: Map<string, KnownUser>
  personDetails: Map<string, PersonDetails>
  /** Uids by user uid. Contacts are mutual. */
  contacts: Map<string, Set<string>>
  teamContacts: Map<string, string[]>
  contactGroups: Map<string, ContactGroup[]>
}

/** Gives a person's uid by first name, in any case. */
export const personUid = (firstName: string) => uidOf(`person:${firstName.toLowerCase()}`)

/** Gives the placeholder for a person's name in a text. */
export const userToken = (uid: string) => `{user_uid:${uid}}`

/**
 * Each run of characters other than a to z becomes one hyphen, so 'Respiratory Medicine' gives
 * 'respiratory-medicine'. The network search compares these ids.
 */
const idOf = (label: string) => label.toLowerCase().replace(/[^a-z]+/g, '-')
const labelled = (label?: string) => (label ? { id: idOf(label), label } : null)

/** Gives the number under which a doctor bills. */
function providerNo(person: string): string {
  // Reads the first eight characters of the uid as a hexadecimal number, so the same name gives
  // the same result at each start. For example, 1,234,567 leaves 434,567 after the division by
  // 800,000, which gives 2434567, and its last digit 7 picks the letter W: '2434567W'. The digits
  // stay between 2,000,000 and 2,799,999.
  const number = parseInt(uidOf(`provider:${person}`).slice(0, 8), 16)
  return `${2_000_000 + (number % 800_000)}${'ABFHJLTWXY'[number % 10]}`
}

export function seedPeople(world: World): void {
  world.people = new Map()
  world.personDetails = new Map()
  world.contacts = new Map()
  world.teamContacts = new Map()
  world.contactGroups = new Map()

  // The fields named here are turned into other values below and stay out of `state`, which
  // carries the rest, such as `is_guest`, straight into the person. The default for `provider_no`
  // applies only if the entry has none, and only doctors get a number.
  for (const {
    first,
    last,
    title,
    profession,
    specialty,
    position,
    org,
    about,
    snoozed,
    provider_no = profession === 'Medical Doctor' ? providerNo(first) : null,
    ...state
  } of staff) {
    const user_uid = personUid(first)
    const place = org && places[org]
    // `state` is spread last so that an entry's own flags replace the defaults. The place is
    // copied, so changing one person's location leaves the shared place alone. A snoozed person's
    // pause ends eight hours after the start, as 8 * 3600_000 milliseconds.
    world.people.set(user_uid, {
      user_uid,
      title_name: title ?? '',
      first_name: first,
      last_name: last,
      fullName: joinNames(title, first, last),
      profession: labelled(profession),
      specialty: labelled(specialty),
      deactivated: false,
      status: null,
      location: place ? { ...place } : {},
      image_hash: null,
      org_positions: org
        ? [{ org_uid: uidOf(`org:${org}`), org_position: position, org_position_primary: true }]
        : [],
      online: false,
      online_status: {},
      is_guest: false,
      is_patient: false,
      pause_notifications_timestamp: snoozed ? world.now() + 8 * 3600_000 : 0,
      flags: [],
      ...state,
    })
    world.personDetails.set(user_uid, {
      about: about ?? '',
      country: place?.country_code ?? 'AU',
      locations: place
        ? [
            {
              mloc_uid: place.mloc_uid,
              label: place.label,
              provider_no,
              primary: true,
              date_added: world.at(30, '9:00'),
            },
          ]
        : [],
    })
    // Everybody gets a set, even an empty one, because the circle below adds to sets without
    // checking that they exist.
    world.contacts.set(user_uid, new Set())
  }

  const circle = 'Amelia Tom Priya Mei Samir Grace Leila Owen Hana Joseph'.split(' ').map(personUid)
  // Visits each pair in both directions, which keeps contacts mutual: each of the ten people gets
  // the other nine.
  for (const one of circle) for (const other of circle) if (one !== other) world.contacts.get(one)!.add(other)

  const amelia = personUid('Amelia')
  world.personDetails.get(amelia)!.locations.push({
    mloc_uid: places['chest-clinic'].mloc_uid,
    label: places['chest-clinic'].label,
    provider_no: '2847194X',
    primary: false,
    date_added: world.at(12, '9:00'),
  })
  world.teamContacts.set(amelia, [uidOf('team:renal')])
  world.contactGroups.set(amelia, [
    {
      contact_group_uid: uidOf('contact-group:respiratory-on-call'),
      contact_group_name: 'Respiratory on call',
      contact_uids: ['Tom', 'Priya', 'Mei'].map(personUid),
    },
  ])
}

/** Name, profession and specialty in one text. */
export function knownWork({ fullName, profession, specialty }: KnownUser): string {
  // An entry can be a plain string, an object with a label, or missing.
  const labelOf = (entry: KnownUser['profession']) => (typeof entry === 'string' ? entry : entry?.label)
  return joinNames(fullName, labelOf(profession), labelOf(specialty))
}

/** Gives the region of a person's account, which has the code of the country. */
export const regionOf = (world: World, uid: string): string =>
  world.people.get(uid)?.location.country_code ?? hereIs(world)

/** Gives the people of this region whose name or work contains every word. */
export function findPeople(world: World, text = ''): KnownUser[] {
  // Empty text gives one empty word, which every name includes, so a call without text finds
  // everybody here except guests. 'people-i-may-know' relies on this.
  const words = searchable(text).split(/\s+/)
  return [...world.people.values()].filter((person) => {
    const known = searchable(knownWork(person))
    const isHere = regionOf(world, person.user_uid) === hereIs(world)
    return !person.is_guest && isHere && words.every((word) => known.includes(word))
  })
}

/** Changes the part of a profile that everybody sees, and pushes it to everybody. */
export function changePerson(world: World, uid: string, changes: Partial<KnownUser>): void {
  const person = world.people.get(uid)
  if (!person) return
  // The full name is derived, so it has to be joined again after the merge; otherwise
  // `findPeople`, which searches the full name, would still go by the old one. A `fullName` among
  // the changes is overwritten for the same reason.
  Object.assign(person, changes)
  person.fullName = joinNames(person.title_name, person.first_name, person.last_name)
  world.push(world.people.keys(), 'update-contact', person)
}

const unknownGroup = { error: 'Contact group not found' }

export const peopleHandlers = (world: World): Handlers<PeopleRequests> => {
  const groupsOf = (uid: string) => {
    const groups = world.contactGroups.get(uid) ?? []
    // Stores the list even when it is new and empty, because callers push into the returned array
    // and the group would otherwise be lost.
    world.contactGroups.set(uid, groups)
    return groups
  }

  const changeGroup = (
    owner: string,
    groupUid: string,
    change: (group: ContactGroup) => Partial<ContactGroup>,
  ) => {
    const group = groupsOf(owner).find((known) => known.contact_group_uid === groupUid)
    if (!group) return unknownGroup
    // `change` sees the group as it is and returns only the fields to replace. Adding 'b' and 'c'
    // to a group of 'a' and 'b' gives 'a', 'b', 'c', because the handler merges them through a
    // `Set`.
    Object.assign(group, change(group))
    world.push([owner], 'push-contact-group', group)
    return { data: group }
  }

  return {
    'get-contact-objs': (uids) => ({
      data: uids.map((uid) => world.people.get(uid)).filter((person) => person !== undefined),
    }),
    'my-contacts-array': (_, me) => ({ data: [...(world.contacts.get(me.uid) ?? [])] }),
    'my-team-contacts-array': (_, me) => ({ data: world.teamContacts.get(me.uid) ?? [] }),

    'people-i-may-know': (_, me) => {
      const contacts = world.contacts.get(me.uid)
      const colleagues = findPeople(world).filter(
        (person) => !person.deactivated && person.user_uid !== me.uid,
      )
      // Contacts are removed before the cut to eight, so that people already known do not use up
      // places in the list.
      return {
        data: colleagues
          .map((person) => person.user_uid)
          .filter((uid) => !contacts?.has(uid))
          .slice(0, 8),
      }
    },

    'contact-profile': ({ contact_uid }) => {
      const person = world.people.get(contact_uid)
      if (!person) return { error: 'Profile not found' }
      // The order of the spreads matters: `location` is blanked after the person is copied, and
      // the details then add the country and the list of `locations` for the profile page.
      return {
        data: {
          ...person,
          location: undefined,
          ...world.personDetails.get(contact_uid),
          org_positions: person.org_positions.map((held) => ({
            ...held,
            org_name: world.orgs.get(held.org_uid)?.record.org_name ?? '',
          })),
          contacts: [...(world.contacts.get(contact_uid) ?? [])].map((user_uid) => ({ user_uid })),
        },
      }
    },

    'remove-contact': ({ contact_uid }, me) => {
      // `delete` returns false when the uid was not in the set, so one call both checks and
      // removes. The other side is removed too, to keep contacts mutual, and each user is sent the
      // uid of the other.
      if (!world.contacts.get(me.uid)?.delete(contact_uid)) return { error: 'You are not connected' }
      world.contacts.get(contact_uid)?.delete(me.uid)
      world.push([me.uid], 'remove-contact', contact_uid)
      world.push([contact_uid], 'remove-contact', me.uid)
      return {}
    },

    'find-contacts': ({ searchText }, me) => {
      const contacts = world.contacts.get(me.uid)
      // Contacts who are guests or belong to another region are not found, because `findPeople`
      // has already left them out.
      return { data: findPeople(world, searchText).filter((person) => contacts?.has(person.user_uid)) }
    },

    'report-user': () => ({ message: 'Thank you, your report has been sent.' }),

    'set-user-online-status': (status, me) => {
      // A missing status clears the old one, since the empty object replaces it.
      changePerson(world, me.uid, { online_status: status ?? {} })
      return {}
    },

    'my-contact-groups': (_, me) => ({ data: groupsOf(me.uid) }),

    'contact-group-create': ({ contact_uids }, me) => {
      const groups = groupsOf(me.uid)
      const group = { contact_group_uid: crypto.randomUUID(), contact_group_name: null, contact_uids }
      groups.push(group)
      world.push([me.uid], 'push-contact-group', group)
      return { data: group }
    },
    'contact-group-add-user': ({ contact_group_uid, contact_uids }, me) =>
      changeGroup(me.uid, contact_group_uid, (group) => ({
        contact_uids: [...new Set([...(group.contact_uids ?? []), ...contact_uids])],
      })),
    'contact-group-remove-user': ({ contact_group_uid, contact_uids }, me) =>
      changeGroup(me.uid, contact_group_uid, (group) => ({
        contact_uids: group.contact_uids?.filter((uid) => !contact_uids.includes(uid)),
      })),
    'contact-group-save-meta': ({ contact_group_uid, contact_group_name }, me) =>
      changeGroup(me.uid, contact_group_uid, () => ({ contact_group_name })),
    'contact-group-save-image': ({ contact_group_uid, image }, me) =>
      changeGroup(me.uid, contact_group_uid, () => ({ image_hash: image && String(world.now()) })),
    'contact-group-delete': (groupUid, me) => {
      const groups = groupsOf(me.uid)
      const index = groups.findIndex((group) => group.contact_group_uid === groupUid)
      // Without this check, an index of -1 would make `splice` remove the last group.
      if (index < 0) return unknownGroup
      groups.splice(index, 1)
      world.push([me.uid], 'remove-contact-group', groupUid)
      return { data: groupUid }
    },
  }
}
