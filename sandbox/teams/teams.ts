/*
 * Builds the teams of the sandbox world and answers requests about them. seedTeams has to run
 * before the handlers are used, because it creates the three maps that they read and write. An
 * update passes from the admin check in byAdmin to formErrors, then to applyForm, which edits the
 * stored team in place, and finally to pushTeam. Refusals are returned as objects with an error
 * rather than thrown. Mutes and notification settings belong to one user, so their handlers push
 * only to the asker.
 */
import { randomUUID } from 'node:crypto'
import type { TeamForm, TeamRequests } from '../../src/core/protocol/teams'
import type { CaseLabel } from '../../src/core/records/cases'
import type { CaseCategory, KnownTeam, TeamLevel, TeamNotifications } from '../../src/core/records/teams'
import { caseMetrics } from '../cases/case-lists'
import { storeDataUrl } from '../files/media'
import { identifierProblems } from '../cases/identifiers'
import { isColleague, pushOrg } from '../orgs/org-records'
import { personUid } from '../account/people'
import { changeTeamLevel } from './team-levels'
import {
  labelsOf,
  levelIn,
  newMember,
  newTeam,
  pushTeam,
  teamFor,
  teamMembers,
  teamsOf,
} from './team-records'
import { teams as seeds } from './team-seed'
import { uidOf } from '../uid'
import type { Asker, Handlers, World } from '../world'

export interface TeamsWorld {
  teams: Map<string, KnownTeam>
  teamLabels: Map<string, CaseLabel[]>
  /** By user uid and team uid, separated by a colon. */
  teamNotifications: Map<string, TeamNotifications>
}

/**
 * Takes the first letter of each word, so 'CT and MR booking' gives 'CAMB'. A space at either end
 * leaves an empty word, whose first letter is undefined and which join writes as nothing.
 */
const initials = (name: string) =>
  name
    .split(/\s+/)
    .map((word) => word[0])
    .join('')
    .toUpperCase()

/** Gives the team that stands for one person in cases, and creates it if necessary. */
export function individualTeam(world: World, user_uid: string): KnownTeam {
  // The uid follows from the user, so a second call finds the team that the first one made instead
  // of adding another.
  const team_uid = uidOf(`team:individual:${user_uid}`)
  const known = world.teams.get(team_uid)
  if (known) return known
  const { first_name, last_name, fullName } = world.people.get(user_uid)!
  const team = newTeam({
    team_uid,
    name: `Individual Team - ${fullName}`,
    case_prefix: initials(`${first_name} ${last_name}`),
    individual_uid: user_uid,
    date_created: world.at(13, '9:00'),
    members: [{ user_uid, level: 'ADMIN', last_read: 0, mute: false }],
  })
  world.teams.set(team_uid, team)
  const account = world.accounts.get(user_uid)
  if (account) account.own.individual_team_uid = team_uid
  return team
}

/**
 * Starts from empty maps, so earlier teams, labels and settings are dropped. People and accounts
 * must already be filled in, with an account for Amelia and a person for each account, or the
 * lookups below throw.
 */
export function seedTeams(world: World): void {
  world.teams = new Map()
  world.teamLabels = new Map()
  world.teamNotifications = new Map()

  const amelia = personUid('Amelia')
  const unpinnedTeams: string[] = []
  // Splitting an empty text still gives one empty name. The check on person drops it, so a team
  // without admins or members gets no nameless member.
  const named = (people: string, level: TeamLevel) =>
    people.split(' ').flatMap((person) => (person ? newMember(person, level) : []))
  for (const seed of seeds) {
    const { name, org, record, admins = '', members = '', levels = {}, unpinned, muted, labels } = seed
    const team_uid = uidOf(`team:${name}`)
    const team = newTeam({
      team_uid,
      org_uid: uidOf(`org:${org}`),
      date_created: world.at(13, '9:00'),
      include_in_integrations: true,
      public: true,
      ...record,
      members: [
        ...named(admins, 'ADMIN'),
        ...named(members, 'MEMBER'),
        ...Object.entries(levels).map(([person, level]) => newMember(person, level)),
      ],
    })
    if (muted) {
      team.members.find((member) => member.user_uid === amelia)!.mute = true
      world.teamNotifications.set(`${amelia}:${team_uid}`, { ...everything, silent: true })
    }
    if (unpinned) unpinnedTeams.push(team_uid)
    if (labels) world.teamLabels.set(team_uid, labels)
    world.teams.set(team_uid, team)
  }
  const { own } = world.accounts.get(amelia)!
  own.user_attr = { ...own.user_attr, unpinnedTeams }

  for (const uid of world.accounts.keys()) if (!world.people.get(uid)?.is_guest) individualTeam(world, uid)
}

/**
 * The settings of a user who has saved none. notificationsOf hands out this very object, and
 * copies made by spreading still share its inner groups, so never change it in place.
 */
const everything: TeamNotifications = {
  notify: 'YES',
  silent: false,
  team_chat: { notify: 'YES', silent: false },
  team_cases: { notify: 'YES', silent: false, sms: false, email: false },
}

/** Applies a form to a team. Missing fields keep their values; texts that are switched off are removed. */
function applyForm(team: KnownTeam, form: TeamForm, categories?: CaseCategory[]) {
  const { hasAvailability, hasAutoReply, hasDisclaimer, ...fields } = form
  // Each field present in the form overwrites the team's value, null included. The texts are
  // removed only afterwards, so switching one off wins over a text sent in the same form. A
  // missing switch is undefined, not false, and leaves its text alone.
  Object.assign(team, fields)
  if (hasAvailability === false) team.availability = null
  if (hasAutoReply === false) team.auto_reply_message = null
  if (hasDisclaimer === false) team.disclaimer = null
  if (!categories) return
  const kept = new Set(categories.map((category) => category.category_uid))
  const gone = team.case_categories.filter((category) => !kept.has(category.category_uid))
  // Categories that the form leaves out stay stored, marked as deleted. If a team has
  // resp-referral, resp-oxygen and resp-other, and the form brings resp-other and one without a
  // uid, the result is resp-other, the new one with a random uid, then resp-referral and
  // resp-oxygen as deleted. An empty list thus marks them all.
  team.case_categories = [
    ...categories.map((category) => ({ ...category, category_uid: category.category_uid ?? randomUUID() })),
    ...gone.map((category) => ({ ...category, deleted: true })),
  ]
}

/** The feature that the organisation needs for each setting of a team. */
const featureOf = {
  allow_guest_cases: 'GUEST_TEAMS',
  allow_patient_cases: 'PATIENT_CASES',
  allow_outbound_cases: 'OUTBOUND_CASES',
  powerlist_enabled: 'TEAM_POWERLIST',
} as const

function formErrors(world: World, form: TeamForm, team?: KnownTeam) {
  const { name, org_uid, case_identifiers } = form
  // An organisation named in the form goes before the team's present one. If neither is known,
  // there are no features, and no setting can be switched on.
  const features = world.orgs.get(org_uid ?? team?.org_uid ?? '')?.record.org_features ?? []
  const switches = Object.entries(featureOf) as [keyof typeof featureOf, string][]
  // Only switching on needs the feature: a setting that the team already has may be sent again
  // even if the organisation lacks it. Inside this function the name hides the reply called
  // missing further down.
  const missing = switches.filter(
    ([field, feature]) => form[field] && !team?.[field] && !features.includes(feature),
  )
  // Each list is checked by itself, and positions count from zero within it: the labels MRN, empty
  // and Bed give [1] in the test. An identifier without a uid is matched by its label.
  const idsErrors = Object.values(case_identifiers ?? {}).flatMap((identifiers) => {
    const wrong = identifierProblems(identifiers, { required: 'off' }).map(({ uid }) => uid)
    return identifiers.flatMap(({ uid, label }, position) =>
      wrong.includes(uid ?? label ?? '') ? [position] : [],
    )
  })
  const errors = {
    ...(name === null || name === '' ? { name: 'Please enter a name' } : {}),
    ...(org_uid === null ? { org_uid: 'Please choose an organisation' } : {}),
    ...Object.fromEntries(missing.map(([field]) => [field, 'Not switched on for your organisation'])),
    ...(idsErrors.length ? { case_identifiers: 'Please correct the identifiers', idsErrors } : {}),
  }
  return Object.keys(errors).length ? { error: 'Please fix errors', errors } : undefined
}

const missing = { error: 'Team not found' }
const forbidden = { error: 'Only admins of the team can do this' }

export const teamsHandlers = (world: World): Handlers<TeamRequests> => {
  const notificationsOf = (uid: string) =>
    [...world.teams.values()]
      .filter((team) => levelIn(team, uid))
      .map(({ team_uid }) => ({
        team_uid,
        notifications: world.teamNotifications.get(`${uid}:${team_uid}`) ?? everything,
      }))

  /** Wraps a handler so that it refuses users who are not admins of the team. */
  const byAdmin =
    <P extends { team_uid: string }, R extends object>(act: (team: KnownTeam, payload: P) => R | void) =>
    (payload: P, me: Asker) => {
      // A deleted team gets the same answer as an unknown one. Only the level ADMIN passes, so
      // ADMIN_INACTIVE is refused too. A handler that returns nothing yields an empty reply.
      const team = world.teams.get(payload.team_uid)
      if (!team || team.deleted) return missing
      if (levelIn(team, me.uid) !== 'ADMIN') return forbidden
      return act(team, payload) ?? {}
    }

  return {
    'my-teams': (_, me) => ({
      data: [...world.teams.values()]
        .filter((team) => !team.deleted && levelIn(team, me.uid))
        .map((team) => teamFor(world, team, me.uid)),
    }),
    'get-team-objs': (uids, me) => ({
      data: uids.flatMap((uid) => {
        const team = world.teams.get(uid)
        return team ? [teamFor(world, team, me.uid)] : []
      }),
    }),
    'team-get': ({ team_uid }, me) => {
      const team = world.teams.get(team_uid)
      return team ? { data: teamFor(world, team, me.uid) } : missing
    },
    'my-teams-members': (_, me) => ({
      data: [...new Set(teamsOf(world, me.uid).flatMap((team) => teamMembers(world, team.team_uid)))],
    }),

    'team-labels': (_, me) => ({
      data: teamsOf(world, me.uid).map(({ team_uid }) => ({
        team_uid,
        labels: labelsOf(world, team_uid),
      })),
    }),
    'team-user-settings': (_, me) => {
      world.push([me.uid], 'team-user-settings', notificationsOf(me.uid))
      return {}
    },
    'update-team-user-settings': ({ team_uid, settings }, me) => {
      if (!levelIn(world.teams.get(team_uid), me.uid)) return missing
      // Built from the defaults, not from the stored settings, and merged only one level deep. A
      // request must therefore carry every setting that differs from the defaults, and a group
      // such as team_cases as a whole.
      const notifications = { ...everything, ...settings.notifications }
      world.teamNotifications.set(`${me.uid}:${team_uid}`, notifications)
      world.push([me.uid], 'team-user-settings', [{ team_uid, notifications }])
      return {}
    },
    'team-set-mute': ({ team_uid, mute }, me) => {
      const member = world.teams.get(team_uid)?.members.find((known) => known.user_uid === me.uid)
      if (!member) return missing
      member.mute = mute
      world.push([me.uid], 'team-user-context-push', { team_uid, myMute: mute })
      return {}
    },

    'team-create': ({ case_categories, ...form }, me) => {
      // The nulls make formErrors report a name or organisation that the form lacks. An update
      // passes its form without them, because there a missing field means no change.
      const refused = formErrors(world, { name: null, org_uid: null, ...form })
      if (refused) return refused
      const org = world.orgs.get(form.org_uid ?? '')
      if (!org || !isColleague(org, me.uid)) return { error: 'You are not part of this organisation' }
      const team = newTeam({
        team_uid: randomUUID(),
        case_prefix: initials(form.name!),
        date_created: world.now(),
        members: [{ user_uid: me.uid, level: 'ADMIN', last_read: 0, mute: false }],
      })
      applyForm(team, form, Object.values(case_categories ?? {}).flat())
      world.teams.set(team.team_uid, team)
      pushTeam(world, team)
      pushOrg(world, team.org_uid)
      return { team_uid: team.team_uid }
    },
    'team-update': byAdmin((team, { case_categories, case_identifiers_config: _, ...form }) => {
      // The categories and case_identifiers_config have been taken out of the form by now, so
      // Object.assign in applyForm writes neither of them straight to the team.
      const refused = formErrors(world, form, team)
      if (refused) return refused
      applyForm(team, form, case_categories)
      pushTeam(world, team)
      return undefined
    }),
    'team-save-image': byAdmin((team, { team_uid, dataURI }) => {
      if (!storeDataUrl(world, `team_image/${team_uid}`, dataURI)) return { error: 'This is no picture' }
      // The picture keeps its storage name from one upload to the next, so this fresh value is
      // what changes in the team.
      team.image_hash = randomUUID()
      pushTeam(world, team)
      return undefined
    }),
    'team-change-level': (change, me) => changeTeamLevel(world, change, me.uid),
    'report-team': () => ({ message: 'Thank you, your report has been sent.' }),

    'team-case-metrics': byAdmin((team, { filters }) => ({
      data: caseMetrics(world, team.team_uid, filters),
    })),
  }
}
