import { expect, test, vi } from 'vitest'
import { Cases } from '@/core/records/cases'
import { modals } from '@/shared/store/modals'
import { mount } from '@/shared/test-mount'
import CloseCase from './CloseCase.vue'

test.each([
  ['stands in the conversation is not repeated', true, 1],
  ['has failed goes out again', false, 2],
])('when a case is closed at the second try, a note that %s', async (_, isPosted, posts) => {
  const send = vi.fn(async () => isPosted)
  const teamCloseCase = vi.fn(async () => ({
    error: teamCloseCase.mock.calls.length < 2 ? 'Busy' : undefined,
  }))
  const onClose = vi.fn()
  mount(
    CloseCase,
    { caseObj: { ...Cases([]).get('icu:1', true), team_uid: 'icu', case_id: 1 }, send, onClose },
    {
      userObj: { user_uid: 'amelia' },
      knownTeam: () => ({}),
      hasFeatureAccess: () => false,
      succeeded: ({ error }: { error?: string }) => !error,
      teamCloseCase,
      $router: { beforeEach: () => () => {} },
    },
    undefined,
    [modals],
  )
  await vi.waitFor(() => expect(document.querySelector('#closing-note')).toBeTruthy())
  const field = document.querySelector<HTMLTextAreaElement>('#closing-note')!
  field.value = 'NIV started'
  field.dispatchEvent(new Event('input'))
  const button = document.querySelector<HTMLButtonElement>('[data-qe-new="action:confirm-close"]')!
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
