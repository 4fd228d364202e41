import { uidOf } from '../sandbox/uid'
import type { World } from '../sandbox/world'
import { thread } from './fixtures'

const ward = thread('ward-7b')
const harold = uidOf('patient:harold-finchley')
const team = (path: string) => `/teams/${uidOf('team:respiratory')}${path}`
const org = (path: string) => `/orgs/${uidOf('org:harbourside')}${path}`
const { group_uid, team_uid, case_id } = {
  group_uid: ':group_uid',
  team_uid: ':team_uid',
  case_id: ':case_id',
}

/** Every screen, by the first name of who looks at it. Those of "nobody" need no session. A new screen joins here. */
export const screens: Record<string, string[]> = {
  amelia: [
    '/messages',
    ward,
    `${ward}/manage`,
    `${ward}/files`,
    `${ward}/image`,
    thread('leila'),
    '/patients',
    '/patients/new',
    `/patients/${harold}`,
    `/patients/${harold}/edit`,
    `/patients/${harold}/refer/new`,
    '/cases',
    '/cases/new',
    `/cases/${group_uid}`,
    `/cases/${group_uid}/files`,
    '/teams',
    `/teams/new/${uidOf('org:harbourside')}`,
    team(''),
    ...['/chat', '/people', '/files', '/cases', '/preferences', '/settings', '/avatar'].map(team),
    `/teams/${team_uid}/case/${case_id}`,
    '/orgs',
    '/orgs/new',
    org(''),
    ...['/feed', '/people', '/teams', '/patients', '/settings', '/avatar'].map(org),
    '/search',
    ...['settings', 'profile', 'details', 'avatar', 'locations', 'email', 'password'].map(
      (page) => `/account/${page}`,
    ),
  ],
  petra: ['', '/manage-users', '/manage-orgs', '/billing-support', '/miscellaneous', '/growth-chart'].map(
    (page) => `/zozi-admin${page}`,
  ),
  zozi: ['/zozi-admin/zozi-help-message'],
  // They have not finished their registration, each at another step.
  anh: ['/'],
  callum: ['/'],
  imogen: ['/'],
  zainab: ['/'],
  jonas: ['/'],
  nobody: [
    '/',
    '/register',
    '/reset-password/unknown',
    '/confirm-email/unknown',
    '/app-store',
    `http://localhost:6011/chat/${uidOf('team:respiratory')}/new`,
    `http://localhost:6011/chat/${uidOf('team:ct-and-mr-booking')}/patient`,
  ],
}

/** The address of a screen, with a case that this hospital has in place of the parameters. */
export function addressOf({ cases }: World, path: string): string {
  const one = [...cases.values()].find(
    ({ subject }) => subject === 'Bed 12: hypercapnic failure, ICU review',
  )!
  return path.replace(/:(group_uid|team_uid|case_id)/g, (_, key: keyof typeof one) => String(one[key]))
}
