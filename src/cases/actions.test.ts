import { expect, test, vi } from 'vitest'
import { Cases } from '@/core/records/cases'
import { Prompt } from '@/shared/dialogs/prompt'
import { mount } from '@/shared/test-mount'
import { useCaseActions } from './actions'

test.each([
  ['free', { data: [{ claimed_by: null }] }, 1, ''],
  ['taken while the connection was away', { data: [{ claimed_by: 'mei' }] }, 0, 'mei has claimed this case'],
  ['not to be had', { error: 'Lost' }, 0, ''],
])('a case that looks free and is %s', async (_, answer, claims, question) => {
  const teamClaimCase = vi.fn(async () => ({}))
  let actions!: ReturnType<typeof useCaseActions>
  const host = {
    setup() {
      actions = useCaseActions()
      return () => null
    },
  }
  mount(
    host,
    {},
    {
      $prompt: Prompt,
      userObj: { user_uid: 'amelia' },
      knownUser: (fullName: string) => ({ fullName }),
      succeeded: ({ error }: { error?: string }) => !error,
      getCaseObjs: async () => answer,
      teamClaimCase,
    },
  )
  await actions.claimCase({ ...Cases([]).get('icu:1', true), team_uid: 'icu', case_id: 1 })
  expect(teamClaimCase).toHaveBeenCalledTimes(claims)
  expect(document.querySelector('.prompt-outer')?.textContent ?? '').toContain(question)
})
