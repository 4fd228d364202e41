/*
 * Tests what an organisation offers to different users and what its actions send and change.
 * `open` mounts the details page with a replaced connection, fills the store by a push and hands
 * back the actions, the membership values and the list of sent data. Most tests then start an
 * action, answer the prompt in the document and compare the sent data or the members. An action
 * that asks a question must not be awaited before `yes` is called, because it would wait for that
 * answer forever. The last test mounts the position form on its own.
 */
import { h, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import type { OrgRecord } from '@/core/protocol/orgs'
import type { KnownOrg, OrgLevel, OrgMember } from '@/core/records/orgs'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { _orgs } from '@/core/store/orgs'
import { Prompt } from '@/shared/dialogs/prompt'
import { mount, unguarded } from '@/shared/test-mount'
import { useOrgActions } from './actions'
import { useOrgMemberActions } from './member-actions'
import { useOrgMembership } from './membership'
import OrgDetails from './OrgDetails.vue'
import OrgPositionModal from './OrgPositionModal.vue'

// Answers every fetch with an empty 404, so that no test depends on the network.
vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }))

const member = (user_uid: string, level: OrgLevel): OrgMember => ({ user_uid, level })

/** Opens an organisation for the user Amelia. The server records every command and answers `reply`. */
function open(members: OrgMember[], record: Partial<OrgRecord> = {}, reply: object = {}) {
  // The same array is returned to the test, so entries added by later actions show up in it.
  const sent: unknown[] = []
  let org!: KnownOrg
  let actions!: ReturnType<typeof useOrgActions> & ReturnType<typeof useOrgMemberActions>
  let membership!: ReturnType<typeof useOrgMembership>
  const host = {
    setup() {
      const root = useRoot<MainRoot>()
      // The push comes before `knownOrg`, so the members are there when the actions and the page
      // are set up. Fields in `record` are spread last and win over the defaults.
      root['on-org-push']({ org_uid: 'harbourside', org_name: 'Harbourside', members, ...record })
      org = root.knownOrg('harbourside')
      actions = { ...useOrgActions(() => org), ...useOrgMemberActions(() => org) }
      membership = useOrgMembership(() => org)
      return () => h(OrgDetails, { orgObj: org })
    },
  }
  const { root, element } = mount(
    host,
    {},
    {
      $prompt: Prompt,
      $router: { push: vi.fn(), replace: vi.fn(), ...unguarded },
      $toaster: { success: vi.fn() },
      userSettings: {},
      userObj: { user_uid: 'amelia', email: 'amelia@ward.example' },
      globalModals: {},
      // The uid doubles as the full name, which gives prompts a predictable text.
      knownUser: (user_uid: string) => ({ user_uid, fullName: user_uid, org_positions: [] }),
      succeeded: ({ error }: { error?: string }) => !error,
      // Data is noted before the reply is given, so refused requests count as sent too. The
      // command's name is ignored.
      wsApi: async (_: string, data: unknown) => {
        sent.push(data)
        return reply
      },
    },
    undefined,
    [_orgs],
  )
  return { root, element, org, sent, ...actions, ...membership }
}

const others = [member('esther', 'ADMIN'), member('tom', 'MEMBER')]
/**
 * Amelia comes last, at index 2, after an admin and a member. Tests rely on these positions.
 */
const me = (level: OrgLevel) => [...others, member('amelia', level)]
const alone = [member('amelia', 'ADMIN')]

// Each case gives the members, further fields of the organisation and the buttons expected in
// document order.
test.each<[string, OrgMember[], Partial<OrgRecord>, string[]]>([
  ['an admin', me('ADMIN'), {}, ['invite-users', 'email-link', 'copy-link', 'edit-position', 'leave-org']],
  ['an admin, before approval', me('ADMIN'), { approved: false }, ['edit-position', 'leave-org']],
  [
    'a member who follows',
    me('MEMBER'),
    { isFollower: true },
    ['edit-position', 'unfollow-org', 'leave-org'],
  ],
  ['an invited user', me('PENDING_INVITE'), {}, ['decline-invite', 'accept-invite']],
  ['a user who has asked to join', me('PENDING_REQUEST'), {}, ['follow-org', 'cancel-join']],
  ['a stranger', others, {}, ['follow-org', 'join-org']],
  ['a user who has left', me('REMOVED'), {}, ['follow-org', 'join-org']],
  ['a stranger, by invitation only', others, { invite_only: true }, ['follow-org']],
  [
    'a stranger with an approved address, by invitation only',
    others,
    { invite_only: true, approve_domains: '@ward.example' },
    ['follow-org', 'join-org'],
  ],
])('what an organisation offers to %s', (_, members, record, expected) => {
  const { element } = open(members, record)
  const actions = [...element.querySelectorAll('button')].map((button) => button.dataset.qeNew!)
  // The toggle is left out of the comparison; the order of the other buttons matters.
  expect(actions.filter((action) => action !== 'action:toggle-show')).toEqual(
    expected.map((name) => `action:${name}`),
  )
})

/**
 * Looked up anew on each call, because every action opens its own prompt.
 */
const prompt = () => document.querySelector('.prompt-outer')!
const yes = () => prompt().querySelector<HTMLButtonElement>('[data-action="yes"]')!.click()
const removal = { org_uids: ['harbourside'], level: 'REMOVED' }

// `done` lists the ticks of the explanation in order: another admin, nobody else left, no teams.
// With Tom still there and no teams it is false, false, true. An empty list means that a plain yes
// or no question is expected.
test.each<[string, OrgMember[], string[], title: string, done: boolean[]]>([
  ['a member', me('MEMBER'), ['icu'], 'Leave Organisation?', []],
  ['one of two admins', me('ADMIN'), ['icu'], 'Leave Organisation?', []],
  ['the only admin', [...alone, member('tom', 'MEMBER')], [], 'Unable to leave', [false, false, true]],
  ['the last one, with teams', alone, ['icu'], 'Unable to leave', [false, true, false]],
])('%s who wants to leave', async (_, members, org_teams, title, done) => {
  const { leaveOrg, sent, org } = open(members, { org_teams })
  void leaveOrg()
  expect(prompt().querySelector('h2')?.textContent).toBe(title)
  const marks = [...prompt().querySelectorAll('li > i')]
  expect(marks.map((mark) => mark.getAttribute('aria-label') === 'Done')).toEqual(done)
  yes()
  // After an explanation nothing may be sent, even when its button is pressed.
  if (done.length) return expect(sent).toEqual([])
  // Leaving was not awaited, so this waits until `settle` has taken Amelia out of the list.
  await vi.waitFor(() => expect(org.members).toEqual(others))
  expect(sent).toEqual([{ ...removal, user_uids: ['amelia'] }])
})

// The refused case still sends one request, but `deleteFn` stops before the success message, hence
// 0.
test.each([
  ['deletes', {}, 1],
  ['keeps, when the server refuses,', { error: 'Not now' }, 0],
])('the last one to leave types the name and %s the organisation', async (_, reply, times) => {
  const { leaveOrg, root, sent } = open(alone, {}, reply)
  void leaveOrg()
  const { validate, deleteFn } = root.globalModals.deleteEntityModalData!
  expect(validate?.expected).toBe('Harbourside')
  // Opening the dialog alone must not send anything; the request belongs to `deleteFn`.
  expect(sent).toEqual([])
  await deleteFn()
  expect(sent).toHaveLength(1)
  expect(root.$toaster.success).toHaveBeenCalledTimes(times)
})

test.each([true, false])('removes a member, also from the teams: %s', async (removeFromOrgTeams) => {
  const { requestRemoveOrgMember, sent } = open(me('ADMIN'))
  const removed = requestRemoveOrgMember(others[1]!)
  // The checkbox starts checked, so only the false case has to click it.
  if (!removeFromOrgTeams) prompt().querySelector('input')!.click()
  yes()
  await removed
  expect(sent).toEqual([{ ...removal, user_uids: ['tom'], opts: { removeFromOrgTeams } }])
})

test('an admin who steps down no longer manages', async () => {
  const { requestChangeOrgMemberRole, org } = open(me('ADMIN'))
  // Esther is an admin as well, so Amelia is not the only one when she steps down.
  void requestChangeOrgMemberRole(org.members[2]!, 'MEMBER')
  expect(prompt().textContent).toContain('You will no longer be able to manage the organisation')
  yes()
  // The level of the organisation itself must follow the changed entry in its members.
  await vi.waitFor(() => expect(org.level).toBe('MEMBER'))
})

test('a late answer does not undo what another admin has done since', async () => {
  const { acceptOrgMember, root, org } = open([...me('ADMIN'), member('ada', 'PENDING_REQUEST')])
  // `settle` has already noted PENDING_REQUEST when this call returns, because it runs up to its
  // first await at once. The push below makes Ada an admin, so the levels differ when the reply
  // arrives and MEMBER is not written over ADMIN.
  const accepted = acceptOrgMember(org.members[3]!)
  const members = [...me('ADMIN'), member('ada', 'ADMIN')]
  root['on-org-push']({ org_uid: 'harbourside', members })
  await accepted
  expect(org.members).toEqual(members)
})

// Counts are cut, not rounded: 1999 / 100 gives 19 after `Math.floor`, and 19 / 10 gives 1.9. For
// 1000 the result is 1, without a decimal.
test.each([
  [999, '999'],
  [1000, '1k'],
  [1999, '1.9k'],
])('%i followers are %s', (followers, shown) => {
  expect(open(others, { followers }).followerCount.value).toBe(shown)
})

test('the position form follows the organisation that is chosen', async () => {
  const position = { org_uid: 'harbourside', org_name: 'Harbourside', org_position: 'Registrar' }
  const { app } = mount(
    OrgPositionModal,
    {
      memberObj: { user_uid: 'amelia' },
      headerText: 'Position',
      orgOptions: [
        { text: 'Choose Organisation' },
        { text: 'Registrar at Harbourside', value: { ...position, org_position_primary: true } },
      ],
    },
    { $router: unguarded, openModals: [], isLoading: () => false },
  )
  await nextTick()
  const modal = document.querySelector('dialog')!
  const save = modal.querySelector<HTMLButtonElement>('[type="submit"]')!
  // The first option has no `value`, so there is no organisation to save a position for yet.
  expect(save.disabled).toBe(true)
  const select = modal.querySelector('select')!
  select.selectedIndex = 1
  // Setting `selectedIndex` from a script fires no event, so the change has to be announced by
  // hand.
  select.dispatchEvent(new Event('change'))
  // Vue updates the document later, so the button and the fields are checked only after the next
  // tick.
  await nextTick()
  expect(save.disabled).toBe(false)
  expect(modal.querySelector<HTMLInputElement>('[type="text"]')!.value).toBe('Registrar')
  // The chosen position is already the primary one, and no checkbox is expected for it.
  expect(modal.querySelector('[type="checkbox"]')).toBeNull()
  // Takes the dialog out of the document again, so that it does not outlive the test.
  app.unmount()
})
