/*
 * Tests what a team offers its users: the buttons in its details, and the steps to leave it,
 * become inactive, change a role or invite people. The code runs mounted on a fake root, whose
 * commands are recorded and succeed unless a test replaces them. Amelia is the signed-in user, so
 * her entry among the members decides what she may do. Prompts are looked up in the document and
 * answered by clicks.
 */
import { expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import type { KnownTeam, TeamLevel, TeamMember } from '@/core/records/teams'
import { KnownTeams } from '@/core/records/teams'
import { lostReply } from '@/core/socket/messages'
import { Prompt } from '@/shared/dialogs/prompt'
import { mount, unguarded } from '@/shared/test-mount'
import { useTeamActions } from './actions'
import { useTeamMemberActions } from './member-actions'
import TeamDetails from './TeamDetails.vue'
import TeamInvitePicker from './TeamInvitePicker.vue'

// Whatever the components fetch gets an empty 404 reply, so the tests need no network.
vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }))

const member = (user_uid: string, level: TeamLevel): TeamMember => ({ user_uid, level })
/**
 * Takes the level of the user from Amelia's entry, or null if there is none. The record is spread
 * last, so a test can override each of these values.
 */
const teamOf = (members: TeamMember[], record: Partial<KnownTeam> = {}): KnownTeam => ({
  ...KnownTeams([]).get('icu', true),
  name: 'ICU Outreach',
  org_uid: 'harbourside',
  _loadState: 'OK',
  members,
  myLevel: members.find(({ user_uid }) => user_uid === 'amelia')?.level ?? null,
  ...record,
})

/** Makes a root in which Amelia is signed in. Its commands are recorded, and succeed. */
function rootWith(team: KnownTeam, org: object = {}) {
  // Holds the recorded calls in order, each as its name and arguments, such as ['remove', 'icu',
  // 'amelia']. Tests compare the whole list, so a surplus command fails them, too.
  const sent: unknown[][] = []
  const command =
    (name: string) =>
    async (...payload: unknown[]) => {
      sent.push([name, ...payload])
      return {}
    }
  const members = {
    $prompt: Prompt,
    $route: { path: '/messages', params: {} },
    $router: { push: vi.fn(), replace: vi.fn(), ...unguarded },
    userObj: { user_uid: 'amelia' },
    globalModals: {} as Record<string, unknown>,
    myTeams: [],
    myOrgs: [],
    chatThreadGroupsStore: [],
    isDesktop: true,
    // Ignores the uid and gives the very object of the test, so changes made to it during a test
    // are seen by the code.
    knownTeam: () => team,
    knownOrg: () => ({ org_name: 'Harbourside', approved: true, public: false, members: [], ...org }),
    knownUser: (user_uid: string) => ({
      user_uid,
      fullName: user_uid,
      first_name: user_uid,
      org_positions: [],
    }),
    hasFeatureAccess: () => false,
    loading: () => {},
    isLoading: () => false,
    // A reply fails if it has an `error`, so the empty replies of the recorded commands succeed.
    succeeded: (reply: { error?: string }) => !reply.error,
    getCaseObjs: async () => ({ data: [] as object[] }),
    teamGet: async (): Promise<{ data: Partial<KnownTeam> }> => ({ data: team }),
    // Writes into the same object that `knownTeam` gives.
    pushTeam: (news: object) => void Object.assign(team, news),
    teamRemoveMember: command('remove'),
    teamSendInvite: command('invite'),
    teamChangeLevel: command('level'),
    teamSetActive: command('active'),
  }
  return { members, sent }
}

/**
 * Ingrid is an active admin, so Amelia can leave these teams without being the last one. Tom has
 * merely asked to join.
 */
const others = [member('ingrid', 'ADMIN'), member('tom', 'PENDING_REQUEST')]
const me = (level: TeamLevel) => [...others, member('amelia', level)]

// Each row holds the user, the team, changes to the organisation and the expected actions. Their
// order counts, because the lists are compared as arrays.
test.each<[string, KnownTeam, object, string[]]>([
  ['an admin', teamOf(me('ADMIN')), {}, ['invite-users', 'new-case', 'set-inactive', 'leave-team']],
  ['a member', teamOf(me('MEMBER')), {}, ['new-case', 'set-inactive', 'leave-team']],
  [
    'an inactive member',
    teamOf(me('MEMBER_INACTIVE')),
    {},
    ['set-active', 'new-case', 'set-active(link)', 'leave-team'],
  ],
  ['an invited user', teamOf(me('PENDING_INVITE')), {}, ['decline-invite', 'accept-invite', 'new-case']],
  ['a user who has asked to join', teamOf(me('PENDING_REQUEST')), {}, ['cancel-join', 'new-case']],
  ['a stranger', teamOf(others), {}, ['join-team', 'new-case']],
  ['a stranger, before approval of the organisation', teamOf(others), { approved: false }, ['join-team']],
  ['a stranger to a closed team', teamOf(others, { invite_only: true }), {}, ['new-case']],
  [
    'a colleague of a closed team',
    teamOf(others, { invite_only: true, approve_org_members: true }),
    { level: 'MEMBER' },
    ['join-team', 'new-case'],
  ],
  ['an admin of the organisation', teamOf([], { deleted: true }), { level: 'ADMIN' }, ['manage']],
])('the actions that a team offers to %s', (_, team, org, expected) => {
  const { element } = mount(TeamDetails, { teamObj: team }, rootWith(team, org).members)
  const actions = [...element.querySelectorAll('button')].map((button) => button.dataset.qeNew!)
  // These are taken out before the comparison, so the rows need not repeat them.
  const usual = ['goto:org', 'action:copy-team-uri', 'action:toggle-show']
  expect(actions.filter((action) => !usual.includes(action))).toEqual(
    expected.map((name) => `action:${name}`),
  )
})

/**
 * Looked up anew at each call, because prompts open, change and close between the steps of a test.
 */
const prompt = () => document.querySelector('.prompt-outer')
/**
 * Waits for a prompt whose heading contains the title, or has at least one character if no title
 * is given. While there is no prompt the match throws, and `waitFor` tries again.
 */
const asked = (title?: string) =>
  vi.waitFor(() => expect(prompt()?.querySelector('h2')?.textContent).toMatch(title ?? /./))
const yes = () => prompt()!.querySelector<HTMLButtonElement>('[data-action="yes"]')!

/**
 * Runs the composables in the setup of a component that renders nothing, and hands out their
 * functions. `changes` replace members of the root; a command replaced in this way is no longer
 * recorded in `sent`.
 */
function actionsOf(team: KnownTeam, changes: object = {}) {
  const { members, sent } = rootWith(team)
  // Set by `setup`, which `mount` runs before it returns.
  let actions!: ReturnType<typeof useTeamActions> & ReturnType<typeof useTeamMemberActions>
  const host = {
    setup() {
      actions = { ...useTeamActions(() => team), ...useTeamMemberActions(() => team) }
      return () => null
    },
  }
  const { root } = mount(host, {}, { ...members, ...changes })
  return { root, sent, ...actions }
}

const alone = [member('amelia', 'ADMIN')]

test.each<[string, KnownTeam, string]>([
  ['a member', teamOf(me('MEMBER')), 'Leave Team?'],
  ['the only admin', teamOf([...alone, member('tom', 'MEMBER')]), 'Unable to leave'],
  [
    'the last one of a team with guests',
    teamOf(alone, { guest_case_counts: { OPEN: 2 } }),
    'Unable to leave & delete',
  ],
])('what is asked when %s wants to leave', async (_, team, title) => {
  const { requestLeaveTeam, sent } = actionsOf(team)
  // Not awaited, because the lines below have to answer the prompt first.
  void requestLeaveTeam()
  await asked(title)
  // The prompts that refuse have this button as well, but there it must not send anything.
  yes().click()
  await vi.waitFor(() => expect(sent).toEqual(title === 'Leave Team?' ? [['remove', 'icu', 'amelia']] : []))
})

test('the last member types the name of the team to leave, if it has no open guest cases', async () => {
  // The record has two open guest cases, while the server's answer has none. The dialog for
  // deletion opens, which shows that the answer counts.
  const { requestLeaveTeam, root, sent } = actionsOf(teamOf(alone, { guest_case_counts: { OPEN: 2 } }), {
    teamGet: async () => ({ data: { guest_case_counts: { OPEN: 0 } } }),
  })
  await requestLeaveTeam()
  expect(root.globalModals.deleteEntityModalData?.validate?.expected).toBe('ICU Outreach')
  expect(sent).toEqual([])
})

test('a user with claimed cases has to tick that they will lose them', async () => {
  const getCaseObjs = async () => ({ data: [{ case_id: 7 }] })
  const { requestSetInactive, sent } = actionsOf(teamOf(me('MEMBER')), { getCaseObjs })
  void requestSetInactive()
  await asked()
  // Without the tick this click must have no effect. The same button works once the box is ticked.
  yes().click()
  expect(sent).toEqual([])
  prompt()!.querySelector<HTMLInputElement>('input')!.click()
  yes().click()
  await vi.waitFor(() => expect(sent).toEqual([['active', 'icu', false]]))
})

test('the user is not asked to confirm if their claimed cases could not be loaded', async () => {
  const { requestLeaveTeam } = actionsOf(teamOf(me('MEMBER')), { getCaseObjs: async () => ({ error: 'No' }) })
  await requestLeaveTeam()
  expect(prompt()).toBeNull()
})

// Each row holds the reply to the removal, the path when it arrives, and the expected calls of
// `push`.
test.each([
  ['goes to the list', {}, '/teams/icu/chat', [['/teams']]],
  ['goes to the list, also if a push has changed the page', {}, '/teams/icu/people', [['/teams']]],
  ['goes to the list, also if the answer was lost', lostReply(), '/teams/icu/people', [['/teams']]],
  ['stays on the page if the server refuses', { error: 'Not now' }, '/teams/icu/chat', []],
  ['stays on the page if the request was lost', lostReply(), '/teams/icu/chat', []],
  ['stays on another page opened meanwhile', {}, '/messages', []],
])('a user who leaves a team %s', async (_, reply, path, pushed) => {
  const $route = { path: '/teams/icu/chat', params: {} }
  const teamRemoveMember = vi.fn(async () => {
    // Moves to the path of the row before the reply arrives, as if the page had changed meanwhile.
    $route.path = path
    return reply
  })
  const team = teamOf(me('MEMBER'))
  // The path also decides what the reloaded teams say: if it ends in 'people' the removal has
  // worked, otherwise Amelia is still a member. A lost reply therefore leads to the list with
  // '/teams/icu/people', and to no move with '/teams/icu/chat'.
  const getMyTeams = async () => void (team.myLevel = $route.path.endsWith('people') ? 'REMOVED' : 'MEMBER')
  const { requestLeaveTeam, root } = actionsOf(team, { teamRemoveMember, getMyTeams, $route })
  void requestLeaveTeam()
  await asked()
  yes().click()
  await vi.waitFor(() => expect(teamRemoveMember).toHaveBeenCalled())
  // Gives the promises that follow the reply a turn to settle. Without it, the rows that expect no
  // `push` would be checked too early.
  await new Promise((resolve) => setTimeout(resolve))
  expect(vi.mocked(root.$router.push).mock.calls).toEqual(pushed)
})

test('a team keeps an active admin', async () => {
  // Tom is an admin but inactive, so Amelia is the only active one.
  const team = teamOf([...alone, member('tom', 'ADMIN_INACTIVE')])
  const { requestSetInactive } = actionsOf(team)
  await requestSetInactive()
  expect(prompt()?.textContent).toContain('Please add another Admin')

  const { requestChangeTeamMemberRole, sent } = actionsOf(teamOf(alone))
  requestChangeTeamMemberRole(alone[0]!, 'MEMBER')
  expect(prompt()?.textContent).toContain('Unable to change role')
  yes().click()
  expect(sent).toEqual([])
})

test('a prompt about a member closes when the member has left', async () => {
  // Reactive, so that the open prompt can notice the new list of members.
  const team = reactive(teamOf(me('ADMIN')))
  const { requestChangeTeamMemberRole, sent } = actionsOf(team)
  const answer = requestChangeTeamMemberRole(team.members[0]!, 'MEMBER')
  await asked('Change role to Member?')
  // Ingrid is the first of `others`, so this removes the member whom the prompt is about.
  team.members = team.members.slice(1)
  await asked("ingrid's membership has changed meanwhile")
  expect([await answer, sent]).toEqual([false, []])
})

test('colleagues are added, others are invited, and users who have joined since are left out', async () => {
  // Copies the list, because the test adds a member to it, and `alone` is shared with other tests.
  const team = teamOf([...alone])
  // Victor is not among them, so he is the one to be invited, while colleagues get a level
  // directly.
  const colleagues = ['mei', 'grace', 'ingrid'].map((user_uid) => ({ user_uid, level: 'MEMBER' }))
  const { members, sent } = rootWith(team, { members: colleagues })
  const people = ['mei', 'grace', 'ingrid', 'victor'].map((user_uid) => ({ user_uid }))
  const { app } = mount(
    TeamInvitePicker,
    { modelValue: 'icu' },
    {
      ...members,
      openModals: [],
      getKnownUsers: async () => true,
      suggestedEntities: async () => ({}),
      searchNetwork: async () => ({ data: people }),
    },
  )
  const press = (name: string) =>
    document.querySelector<HTMLElement>(`[data-qe-new="action:${name}"]`)!.click()
  // Pressing a missing entry throws, so this is repeated until the people are listed.
  await vi.waitFor(() => people.forEach(({ user_uid }) => press(`user-item|${user_uid}`)))
  // Ingrid joins after she was chosen and before the choice is sent, so neither command may name
  // her.
  team.members.push(member('ingrid', 'ADMIN'))
  await vi.waitFor(() => press('submit'))
  await vi.waitFor(() =>
    expect(sent).toEqual([
      ['invite', 'icu', ['victor']],
      ['level', { team_uid: 'icu', user_uids: ['mei', 'grace'], level: 'MEMBER' }],
    ]),
  )
  app.unmount()
})
