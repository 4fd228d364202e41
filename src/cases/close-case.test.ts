import { reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { persist } from '@/core/persist'
import { Cases } from '@/core/records/cases'
import { lostReply } from '@/core/socket/messages'
import { loader } from '@/shared/store/loader'
import { modals } from '@/shared/store/modals'
import { mount, unguarded } from '@/shared/test-mount'
import CloseCase from './CloseCase.vue'

beforeEach(() => {
  localStorage.clear()
  persist.user = 'amelia'
})

function write(note: string) {
  const field = document.querySelector<HTMLTextAreaElement>('#closing-note')!
  field.value = note
  field.dispatchEvent(new Event('input'))
}

/** Opens the dialog for a case and writes a note. `onServer` has changes that the page does not know yet. */
async function open(
  members: object,
  props: { send(): Promise<boolean>; onClose?(): void },
  more: object = {},
  onServer: object = {},
) {
  const caseObj = reactive({ ...Cases([]).get('icu:1', true), team_uid: 'icu', case_id: 1, ...more })
  mount(
    CloseCase,
    { caseObj, ...props },
    {
      userObj: { user_uid: 'amelia' },
      knownTeam: () => ({}),
      knownCase: () => caseObj,
      getKnownCase: async () => !!Object.assign(caseObj, onServer),
      hasFeatureAccess: () => false,
      succeeded: ({ error }: { error?: string }) => !error,
      $route: { params: {} },
      $router: unguarded,
      ...members,
    },
    undefined,
    [modals, loader],
  )
  await vi.waitFor(() => expect(document.querySelector('#closing-note')).toBeTruthy())
  write('NIV started')
  return document.querySelector<HTMLButtonElement>('[data-qe-new="action:confirm-close"]')!
}

test.each([
  ['was posted is not repeated', true, 1],
  ['failed is sent again', false, 2],
])('when a case is closed at the second attempt, a note that %s', async (_, isPosted, posts) => {
  const send = vi.fn(async () => isPosted)
  const teamCloseCase = vi.fn(async () => ({
    error: teamCloseCase.mock.calls.length < 2 ? 'Busy' : undefined,
  }))
  const onClose = vi.fn()
  const button = await open({ teamCloseCase }, { send, onClose })
  button.click()
  await vi.waitFor(() => expect(teamCloseCase).toHaveBeenCalledOnce())
  await vi.waitFor(() => expect(button.disabled).toBe(false))
  expect(onClose).not.toHaveBeenCalled()

  button.click()
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  expect(send).toHaveBeenCalledTimes(posts)
  const meta = { closing_note: 'NIV started', closing_note_type: 'CASE_CLOSING_NOTE' }
  expect(teamCloseCase).toHaveBeenLastCalledWith('icu', 1, meta)
})

test('no closing note is posted in a case that a colleague has taken over', async () => {
  const send = vi.fn(async () => true)
  const succeeded = vi.fn(() => false)
  const members = { succeeded, getCaseConditions: () => ({ canClose: false }) }
  const button = await open(members, { send }, { state: 'OPEN', date_created: 1 })
  button.click()
  await vi.waitFor(() => expect(succeeded).toHaveBeenCalled())
  expect(send).not.toHaveBeenCalled()
})

test('a case that a colleague takes over while its closing note is being posted stays open', async () => {
  const send = vi.fn(async () => !(conditions.canClose = false))
  const teamCloseCase = vi.fn(async () => ({}))
  const succeeded = vi.fn(() => false)
  const conditions = reactive({ canClose: true })
  const members = { succeeded, teamCloseCase, getCaseConditions: () => ({ ...conditions }) }
  const button = await open(members, { send }, { state: 'OPEN', date_created: 1 })
  button.click()
  await vi.waitFor(() => expect(succeeded).toHaveBeenCalled())
  expect([send.mock.calls.length, teamCloseCase.mock.calls]).toEqual([1, []])
})

test('a case that a colleague has just closed gets no second closing note', async () => {
  const [send, teamCloseCase] = [vi.fn(async () => true), vi.fn(async () => ({}))]
  const succeeded = vi.fn(() => false)
  const button = await open({ succeeded, teamCloseCase }, { send }, { state: 'OPEN' }, { state: 'CLOSED' })
  button.click()
  await vi.waitFor(() => expect(succeeded).toHaveBeenCalled())
  expect([send.mock.calls, teamCloseCase.mock.calls]).toEqual([[], []])
})

test('closing a case succeeds although the answer was lost', async () => {
  const onServer = { state: 'OPEN' }
  const teamCloseCase = async () => {
    onServer.state = 'CLOSED'
    return lostReply()
  }
  const succeeded = vi.fn(({ error }: { error?: string }) => !error)
  const onClose = vi.fn()
  const members = { teamCloseCase, succeeded, getCaseConditions: () => ({ canClose: true }) }
  const more = { state: 'OPEN', date_created: 1 }
  const button = await open(members, { send: async () => true, onClose }, more, onServer)
  button.click()
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled())
  await vi.waitFor(() => expect(succeeded.mock.calls).toEqual([[{}]]))
})
