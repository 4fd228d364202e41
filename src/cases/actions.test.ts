import { nextTick, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import type { CaseRecord } from '@/core/records/cases'
import { Cases } from '@/core/records/cases'
import { Prompt } from '@/shared/dialogs/prompt'
import { mount } from '@/shared/test-mount'
import { useCaseActions } from './actions'

/** Gives the actions of a case on amelia's screen. */
function open(members: object, more: Partial<CaseRecord> = {}) {
  const caseObj = reactive({ ...Cases([]).get('icu:1', true), team_uid: 'icu', case_id: 1, ...more })
  let actions!: ReturnType<typeof useCaseActions>
  const host = {
    setup() {
      actions = useCaseActions(() => caseObj)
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
      $route: { params: {}, path: '/cases' },
      ...members,
    },
  )
  return { caseObj, actions }
}
const question = () => document.querySelector('.prompt-outer')?.textContent ?? ''

test.each([
  ['free', { data: [{ claimed_by: null }] }, 1, ''],
  [
    'claimed by a colleague while the connection was lost',
    { data: [{ claimed_by: 'mei' }] },
    0,
    'mei has claimed this case',
  ],
  [
    'claimed already by an earlier press',
    { data: [{ claimed_by: 'amelia', claimed_from_team: 'icu' }] },
    0,
    '',
  ],
  [
    'claimed by the user in another team',
    { data: [{ claimed_by: 'amelia', claimed_from_team: 'ward' }] },
    1,
    '',
  ],
  ['impossible to load', { error: 'Lost' }, 0, ''],
])('a press on "Claim" for a case that is %s', async (_, answer, claims, text) => {
  const teamClaimCase = vi.fn(async () => ({}))
  const { actions } = open({ getCaseObjs: async () => answer, teamClaimCase })
  await actions.claimCase()
  expect(teamClaimCase).toHaveBeenCalledTimes(claims)
  expect(question()).toContain(text)
  Prompt.dismiss()
})

test('a user who has left the page is told that a colleague has claimed the case', async () => {
  const $route = reactive({ params: {}, path: '/cases' })
  const warn = vi.fn()
  const getCaseObjs = async () => {
    $route.path = '/messages'
    return { data: [{ claimed_by: 'mei' }] }
  }
  const { actions } = open({ $route, getCaseObjs, $toaster: { warn } }, { subject: 'Bed 12' })
  await actions.claimCase()
  expect(question()).toBe('')
  expect(warn.mock.lastCall![0]).toBe('Bed 12: <strong>mei</strong> has claimed this case.')
})

test.each<[string, Partial<CaseRecord>]>([
  ['has claimed the case', { claimed_from_team: 'ward' }],
  ['has become the last one with access', { teams_with_access: ['ward'] }],
])('the question about removing a team is withdrawn when the team %s', async (_, change) => {
  const { caseObj, actions } = open({}, { teams_with_access: ['icu', 'ward'] })
  actions.removeTeamCase({ team_uid: 'ward', name: 'Ward 5' })
  expect(question()).toContain('Remove access?')
  Object.assign(caseObj, change)
  await nextTick()
  expect(question()).toContain('This case has changed meanwhile')
  Prompt.dismiss()
})
