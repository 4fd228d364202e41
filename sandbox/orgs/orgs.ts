/*
 * Builds the organisations from the seeds and answers the requests about them: finding, creating,
 * following and editing them, and managing their teams, patients and sign-on. State lives in
 * world.orgs, and handlers change those records in place and then call pushOrg, so that members
 * and followers see the new state. Requests that need an admin are wrapped in byAdmin, while the
 * others check the asker themselves where they need to. Posts and level changes are handled by
 * neighbouring modules. People must be seeded before seedOrgs runs, since memberships are read
 * from their profiles.
 */
import { randomUUID } from 'node:crypto'
import type { OrgForm, OrgRequests } from '../../src/core/protocol/orgs'
import { storeDataUrl } from '../files/media'
import { changeOrgLevel } from './org-levels'
import { addPost, orgPostsHandlers } from './org-posts'
import type { SandboxOrg } from './org-records'
import {
  byAdmin,
  hasNoAdmin,
  isAdmin,
  isColleague,
  mayFindOrg,
  memberOf,
  orgFor,
  orgPatients,
  orgPeople,
  orgTeams,
  pushOrg,
  showPositions,
} from './org-records'
import { orgs as seeds } from './org-seed'
import { subOf } from '../patients/patient-records'
import { personUid } from '../account/people'
import { setTeamDeleted } from '../teams/team-levels'
import { pushTeam } from '../teams/team-records'
import { hereIs } from '../places'
import { uidOf } from '../uid'
import type { Asker, Handlers, World } from '../world'

export interface OrgsWorld {
  /**
   * The key is the org_uid, and the order of insertion is the order in which lists come out unless
   * a handler sorts them.
   */
  orgs: Map<string, SandboxOrg>
}

/** Creates the organisations. People are members where they work. */
export function seedOrgs(world: World): void {
  // Starts from an empty map, so that seeding again leaves nothing of the earlier state.
  world.orgs = new Map()
  for (const { name, record, levels, followers = [], posts = [] } of seeds) {
    const org_uid = uidOf(`org:${name}`)
    // The seeds use first names, but people are looked up by uid below.
    const levelOf = new Map(Object.entries(levels).map(([person, level]) => [personUid(person), level]))
    // The seed's record is spread last and can override the defaults. It is copied into a new
    // object, so a later org-update does not write into the seed.
    const org: SandboxOrg = {
      org_uid,
      // Organisations of another region are not public, so searches do not find them.
      record: {
        approved: true,
        deleted: false,
        public: record.locations?.[0]?.country_code === hereIs(world),
        ...record,
      },
      members: [],
      followers: new Set(followers.map(personUid)),
      posts: [],
    }
    for (const person of world.people.values()) {
      const position = person.org_positions.find((known) => known.org_uid === org_uid)
      // An explicit level wins, then a position here makes an ordinary member, and with neither
      // the person is skipped. Somebody seeded as REMOVED therefore keeps that level even with a
      // position on the profile.
      const level = levelOf.get(person.user_uid) ?? (position && 'MEMBER')
      if (!level) continue
      const { org_position, org_position_primary } = position ?? {}
      const date_joined = world.at(30, '9:00')
      org.members.push({ user_uid: person.user_uid, level, org_position, org_position_primary, date_joined })
    }
    // Taken after the loop has filled the members. It contains pending and removed people too.
    const everybody = org.members.map((member) => member.user_uid)
    if (record.org_features?.includes('SINGLE_SIGN_ON'))
      org.members.forEach((member, index) => {
        // Varies the flags by place in the list: index 0 gets only no_mfa_enabled, index 1 gets
        // sso_login and mfa_enabled, and index 4 gets sso_login and no_mfa_enabled.
        member.flags = [...(index ? ['sso_login'] : []), index % 4 ? 'mfa_enabled' : 'no_mfa_enabled']
      })
    for (const { daysAgo, time, by, own, likes = [], ...form } of posts) {
      const post = addPost(org, personUid(by), world.at(daysAgo, time), {
        ...form,
        post_type: own ? 'user' : null,
      })
      post.likes = likes.map(personUid)
      // Replaces the readers that addPost set. With daysAgo 0 the condition is false, so today's
      // post can still show up as unread.
      if (daysAgo) post.readers = new Set(everybody)
    }
    world.orgs.set(org_uid, org)
  }
}

/**
 * Also the answer to somebody who asks for the patients of an organisation without being a
 * colleague there, so the two cases look the same.
 */
const missing = { error: 'Organisation not found' }

export const orgsHandlers = (world: World): Handlers<OrgRequests> => {
  const setDeleted = (deleted: boolean) =>
    byAdmin(world, (org, payload: { org_uid: string; team_uid: string; remove_members?: boolean }) => {
      const team = world.teams.get(payload.team_uid)
      // Covers an unknown team as well, whose org_uid is undefined here. Without the comparison,
      // an admin of one organisation could delete the teams of another.
      if (team?.org_uid !== org.org_uid) return { error: 'Team not found' }
      setTeamDeleted(world, team, deleted)
      // Empties the list in place and keeps the removed entries, as pushTeam can no longer find
      // these people in the team and gets their uids separately.
      const former = payload.remove_members ? team.members.splice(0) : []
      pushTeam(
        world,
        team,
        former.map((member) => member.user_uid),
      )
      // The lists and counts of teams in orgFor have changed.
      pushOrg(world, org.org_uid)
    })

  const create = (form: OrgForm, me: Asker) => {
    const { agree: _, ...record } = form
    // The position of the spread matters: the form may override public, but approved and deleted
    // come after it and cannot be set by the person who creates the organisation.
    const org: SandboxOrg = {
      org_uid: randomUUID(),
      record: { public: true, ...record, approved: false, deleted: false },
      members: [{ user_uid: me.uid, level: 'ADMIN', date_joined: world.now() }],
      followers: new Set([me.uid]),
      posts: [],
    }
    // Has to come before pushOrg, which looks the organisation up by its uid.
    world.orgs.set(org.org_uid, org)
    pushOrg(world, org.org_uid)
    return org.org_uid
  }

  return {
    ...orgPostsHandlers(world),

    'my-orgs': (_, me) => ({
      data: [...world.orgs.values()]
        .filter((org) => !org.record.deleted && orgPeople(org).has(me.uid))
        .map((org) => orgFor(world, org, me.uid)),
    }),

    'org-get': ({ org_uid }, me) => {
      // Accepts one uid or a list. Unknown uids are left out, so a list of three with one unknown
      // gives two results.
      const data = [org_uid].flat().flatMap((uid) => {
        const org = world.orgs.get(uid)
        return org ? [orgFor(world, org, me.uid)] : []
      })
      // A list is answered with a list, even an empty one. Only a request for a single
      // organisation can fail as not found.
      if (Array.isArray(org_uid)) return { data }
      return data[0] ? { data: data[0] } : missing
    },

    // Organisations that expect people with the user's e-mail domain come first.
    'suggested-orgs': (_, me) => {
      const domain = `@${world.accounts.get(me.uid)?.email.split('@')[1]}`
      const expects = ({ record }: SandboxOrg) => String(record.approve_domains ?? '').includes(domain)
      // People with a pending request or invitation are left out like members, while somebody who
      // was removed can get the suggestion again.
      const found = [...world.orgs.values()].filter(
        (org) => mayFindOrg(org, me.uid) && !memberOf(org, me.uid),
      )
      // Organisations with a matching domain count 1 and the others 0, so the matches move to the
      // front. The sort is stable and keeps the order within both groups.
      found.sort((a, b) => Number(expects(b)) - Number(expects(a)))
      return { data: found.slice(0, 8).map((org) => org.org_uid) }
    },

    'org-create': (form, me) => {
      // Spaces at the ends do not count: "A " has length 1 and is refused, as is a missing name.
      if ((form.org_name ?? '').trim().length < 2)
        return { error: 'Please fix error', errors: { org_name: 'Use at least 2 characters' } }
      return { org_uid: create(form, me) }
    },
    'org-update': byAdmin(world, (org, { org_uid, agree: _, ...form }) => {
      // Fields that the form does not contain keep their value. The uid and the consent are taken
      // out first, as they are not part of the record.
      Object.assign(org.record, form)
      pushOrg(world, org_uid)
    }),
    'org-save-image': byAdmin(world, (org, { org_uid, imageURI }) => {
      // Stops before the hash changes, so a refused upload leaves the record as it was.
      if (!storeDataUrl(world, `org_image/${org_uid}`, imageURI)) return { error: 'This is no picture' }
      // The file path depends only on the organisation, so the new hash is what shows in the
      // record that the picture was replaced.
      org.record.image_hash = randomUUID()
      pushOrg(world, org_uid)
    }),

    'org-follow': ({ org_uid, follow }, me) => {
      const org = world.orgs.get(org_uid)
      if (!org) return missing
      if (follow) org.followers.add(me.uid)
      else org.followers.delete(me.uid)
      pushOrg(world, org_uid)
      // Somebody who is not a member has just dropped out of orgPeople and would miss the push
      // above, so the new isFollower is sent to them directly.
      if (!follow) world.push([me.uid], 'org-push', orgFor(world, org, me.uid))
      return {}
    },

    'org-change-level': (change, me) => changeOrgLevel(world, change, me.uid),
    'org-update-member-position': (position, me) => {
      const { org_uid, user_uid, org_position, org_position_primary } = position
      const org = world.orgs.get(org_uid)
      const member = org && memberOf(org, user_uid)
      // People may edit their own position, and admins that of any member. An unknown
      // organisation, a removed member and a missing right all get the same error.
      if (!member || (user_uid !== me.uid && !isAdmin(org, me.uid))) return { error: 'Member not found' }
      for (const other of world.orgs.values()) {
        const known = memberOf(other, user_uid)
        // Acts only if the new position is to be the primary one, and then clears the mark in each
        // other organisation that has it. This keeps at most one primary position per person.
        if (!org_position_primary || !known?.org_position_primary || other === org) continue
        known.org_position_primary = false
        pushOrg(world, other.org_uid)
      }
      // Must come before showPositions, which reads the memberships again. An empty position makes
      // this organisation disappear from the profile.
      Object.assign(member, { org_position, org_position_primary })
      showPositions(world, user_uid)
      pushOrg(world, org_uid)
      return {}
    },

    'org-remove-team': setDeleted(true),
    'org-reactivate-team': setDeleted(false),
    'org-teams': ({ org_uid, params: { filters = {}, paging = { limit: 20, offset: 0 } } = {} }) => {
      const { state = 'ACTIVE', searchString = '' } = filters
      // ACTIVE gives the teams that are not deleted, DELETED only the deleted ones, and NO_ADMIN
      // those active teams that have no admin. A team without a name is dropped by the search,
      // even when the search text is empty.
      const found = orgTeams(world, org_uid)
        .filter(
          (team) => team.deleted === (state === 'DELETED') && (state !== 'NO_ADMIN' || hasNoAdmin(team)),
        )
        .filter((team) => team.name?.toLowerCase().includes(searchString.toLowerCase()))
        .sort((a, b) => (a.name ?? '').localeCompare(b.name ?? ''))
      // An offset of 20 with a limit of 20 gives the teams at index 20 to 39. The count below is
      // that of all matches, so the client can work out the number of pages.
      const page = found.slice(paging.offset, paging.offset + paging.limit)
      return { data: { team_uids: page.map((team) => team.team_uid), count: found.length } }
    },

    'org-patients': ({ org_uid, opts: { offset = 0, limit = 5, filters = {} } }, me) => {
      const org = world.orgs.get(org_uid)
      if (!org || !isColleague(org, me.uid)) return missing
      // Patients who are not shared are listed only for users who have their card.
      const rows = orgPatients(world, org_uid)
        .filter((patient) => patient.card.org_available || subOf(patient, me.uid))
        .map(({ patient_uid, card, subs, logs }) => ({
          patient_uid,
          first_name: card.first_name ?? null,
          last_name: card.last_name ?? null,
          date_edited: logs.at(-1)?.timestamp ?? null,
          primary_carer: { user_uid: subs.find((sub) => sub.level === 'PRIMARY')?.user_uid },
          shared_with_org: !!card.org_available,
        }))
        .filter((row) =>
          `${row.first_name} ${row.last_name}`.toLowerCase().includes((filters.name ?? '').toLowerCase()),
        )
        .sort((a, b) => (b.date_edited ?? 0) - (a.date_edited ?? 0))
      // Rows are sorted by latest edit before the cut, with patients without a log at the end. The
      // total counts the rows this user may see after the name filter, not the patients of the
      // organisation.
      return { data: rows.slice(offset, offset + limit), total: rows.length }
    },

    'org-member-metrics': byAdmin(world, (org) => ({
      data: org.members.flatMap(({ user_uid }, index) => {
        const person = world.people.get(user_uid)
        // Pending and removed people get no row, but they still use up an index, so the made-up
        // figures below may skip a value.
        if (!person || !isColleague(org, user_uid)) return []
        const teams = orgTeams(world, org.org_uid).filter((team) =>
          team.members.some((member) => member.user_uid === user_uid),
        )
        // Logins are derived from the index: index 2 was last here two days ago and is active this
        // week, index 7 was here seven days ago and is not, and index 9 starts again with today.
        return [
          {
            name: person.fullName,
            first_name: person.first_name,
            last_name: person.last_name,
            last_login: world.at(index % 9, '8:10'),
            week_active: index % 9 < 7,
            month_active: true,
            deactivated: !!person.deactivated,
            teams: teams.map((team) => team.name ?? ''),
          },
        ]
      }),
    })),

    'org-get-sso-metadata-xml': byAdmin(world, ({ org_uid }) => ({
      data: `<EntityDescriptor xmlns="urn:oasis:names:tc:SAML:2.0:metadata" entityID="zozi:${org_uid}"/>`,
    })),
    'org-get-ad-provisioning-token': byAdmin(world, (org) => ({
      sso_provisioning_token: org.provisioningToken,
    })),
    'org-generate-provisioning-token': byAdmin(world, (org) => {
      // Gives 32 hexadecimal digits and replaces an earlier token, which is not kept.
      org.provisioningToken = randomUUID().replaceAll('-', '')
      // Tells the clients that a token now exists. The token itself goes only to the admin who
      // asked, in the answer below.
      pushOrg(world, org.org_uid)
      return { token: org.provisioningToken }
    }),
  }
}
