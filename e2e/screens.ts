import { uidOf } from '../sandbox/uid'
import type { World } from '../sandbox/world'
import { thread } from './fixtures'

/** A screen, and the first name of who looks at it; nobody for those that need no session. */
export type Screen = [who: string | undefined, path: string]

const under = (base: string, ...paths: string[]) => paths.map((path) => base + path)
const as = (who: string | undefined, ...paths: string[]) => paths.map((path): Screen => [who, path])

const ward = thread('ward-7b')
const patient = `/patients/${uidOf('patient:harold-finchley')}`
const team = `/teams/${uidOf('team:respiratory')}`
const org = `/orgs/${uidOf('org:harbourside')}`
const guests = 'http://localhost:6011/chat/'

/** Every screen, by area. Whatever is built joins here. */
export const screens: Record<string, Screen[]> = {
  messages: as('amelia', '/messages', ...under(ward, '', '/manage', '/files', '/image'), thread('leila')),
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
    ),
    ...as('priya', '/cases/:group_uid', '/cases/:group_uid/files'),
  ],
  teams: as(
    'amelia',
    '/teams',
    `/teams/new/${uidOf('org:harbourside')}`,
    ...under(team, '/chat', '/people', '/files', '/cases', '/preferences', '/settings', '/avatar'),
  ),
  organisations: as(
    'amelia',
    '/orgs',
    '/orgs/new',
    ...under(org, '/feed', '/people', '/teams', '/patients', '/settings', '/avatar'),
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
  ],
  'accounts that are not finished': ['anh', 'callum', 'imogen', 'zainab', 'jonas'].map((who) => [who, '/']),
  'public pages': as(
    undefined,
    ...['/', '/register', '/reset-password/unknown', '/confirm-email/unknown', '/app-store'],
  ),
  guests: as(
    undefined,
    ...under(guests, `${uidOf('team:respiratory')}/new`, `${uidOf('team:ct-and-mr-booking')}/patient`),
  ),
}

/** The address of a screen; its parameters are those of a case of this hospital. */
export function addressOf({ cases }: World, path: string): string {
  const one = [...cases.values()].find(
    ({ subject }) => subject === 'Bed 12: hypercapnic failure, ICU review',
  )!
  return path.replace(/:(group_uid|team_uid|case_id)/g, (_, name: 'group_uid') => String(one[name]))
}
