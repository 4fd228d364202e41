import { uidOf } from '../sandbox/uid'
import type { World } from '../sandbox/world'
import { thread } from './fixtures'

/** A screen, and the first name of the user who opens it; undefined for screens without a session. */
export type Screen = [who: string | undefined, path: string]

const under = (base: string, ...paths: string[]) => paths.map((path) => base + path)
const as = (who: string | undefined, ...paths: string[]) => paths.map((path): Screen => [who, path])

const ward = thread('ward-7b')
const patient = `/patients/${uidOf('patient:harold-finchley')}`
const team = `/teams/${uidOf('team:respiratory')}`
const org = `/orgs/${uidOf('org:harbourside')}`
const guests = 'http://localhost:6011'
const guestChat = `${guests}/chat/${uidOf('team:respiratory')}`

/** The area of accounts whose set-up is not finished. It covers every screen that they open. */
export const unfinished = 'accounts that are not finished'

/** All screens by area. New screens have to be added here. */
export const screens: Record<string, Screen[]> = {
  messages: [
    ...as('amelia', '/messages', ...under(ward, '', '/manage', '/files', '/image'), thread('leila')),
    // This user belongs to no organisation yet.
    ...as('jonas', '/messages'),
  ],
  patients: as(
    'amelia',
    ...under('/patients', '', '/new'),
    ...under(patient, '', '/edit', '/refer/new', '/handover/new'),
  ),
  cases: [
    ...as(
      'amelia',
      '/cases',
      '/cases/new',
      '/teams/:team_uid/case/:case_id',
      '/cases/team/:team_uid/:case_id',
      '/cases/team/:team_uid/:case_id/files',
    ),
    ...as('priya', '/cases/:group_uid', '/cases/:group_uid/files'),
  ],
  teams: as(
    'amelia',
    '/teams',
    `/teams/new/${uidOf('org:harbourside')}`,
    ...under(team, '/chat', '/people', '/files', '/cases', '/preferences', '/settings', '/avatar'),
    '/teams/:team_uid/case/:case_id/files',
    `${team}${patient}`.replace('patients', 'patient'),
  ),
  organisations: as(
    'amelia',
    '/orgs',
    '/orgs/new',
    ...under(org, '/feed', '/people', '/teams', '/patients', patient, '/settings', '/avatar'),
  ),
  account: as(
    'amelia',
    '/contacts',
    `/profile/${uidOf('person:leila')}`,
    ...under(
      '/account',
      '/integrations',
      '/settings',
      '/profile',
      '/details',
      '/avatar',
      '/locations',
      '/email',
      '/password',
    ),
  ),
  'the staff console': [
    ...as(
      'petra',
      ...under('/zozi-admin', '', '/manage-users', '/manage-orgs', '/integrations', '/billing-support'),
    ),
    ...as('sally', ...under('/zozi-admin', '/miscellaneous', '/growth-chart')),
    ...as('zozi', '/zozi-admin/zozi-help-message'),
    ...as('dev', '/zozi-admin/developer-tools'),
  ],
  [unfinished]: ['anh', 'callum', 'imogen', 'zainab'].map((who) => [who, '/']),
  'public pages': as(
    undefined,
    ...['/', '/register', '/register/unknown', `${org}/register`, '/reset-password/unknown'],
    ...['/confirm-email/unknown', '/confirm-change-email/unknown', '/external-login', '/app-store'],
    '/wi/nilread?pn=Harriet^Quill&urn=U77',
  ),
  guests: [
    ...as(undefined, guests, `${guestChat}/new`, `${guests}/chat/${uidOf('team:ct-and-mr-booking')}/patient`),
    ...as('ruth', guests, `${guestChat}/new`, `${guestChat}/:guest_chat`),
  ],
}

/** Gives the address of a screen. Its parameters are filled in from two cases of the test data. */
export function addressOf({ cases }: World, path: string): string {
  const about = (start: string) => [...cases.values()].find(({ subject }) => subject.startsWith(start))!
  const one = about('Bed 12: hypercapnic failure')
  return path
    .replace(':guest_chat', about('Marion Tate').group_uid)
    .replace(/:(group_uid|team_uid|case_id)/g, (_, name: 'group_uid') => String(one[name]))
}
