import { expect, test } from 'vitest'
import type { CaseRecord } from '@/core/records/cases'
import { mount } from '@/shared/test-mount'
import { useCaseChatContext } from './case-context'

const names: Record<string, string> = { amelia: 'Amelia', tom: 'Tom' }

test.each([
  ['/cases/1', { teams_with_access: ['icu', 'ed'] }, false, 'Message Teams... use @ to mention'],
  ['/cases/1', { teams_with_access: ['icu'] }, 'icu', 'Message Team... use @ to mention'],
  ['/teams/icu', { teams_with_access: ['icu'] }, 'amelia', 'Message Yourself... use @ to mention'],
  ['/teams/icu', { case_type: 'GUEST_OUTBOUND' }, 'amelia', 'Message Guest... use @ to mention'],
  ['/cases/own', { teams_with_access: ['icu'], claimed_by: 'tom' }, 'tom', 'Message Tom...'],
  ['/cases/1', { user_uid: 'tom', claimed_by: 'amelia' }, 'tom', 'Message Tom... use @ to mention'],
])('at %s the user of a case with %j writes to %s', (path, caseObj, uid, placeholder) => {
  let context!: ReturnType<typeof useCaseChatContext>
  const Thread = {
    setup() {
      context = useCaseChatContext({ user_uid: 'amelia', ...caseObj } as CaseRecord)
      return () => null
    },
  }
  const knownUser = (user_uid: string) => ({ user_uid, first_name: names[user_uid] })
  mount(
    Thread,
    {},
    {
      $route: { path, name: path === '/cases/own' && 'Case-View' },
      userObj: { user_uid: 'amelia' },
      knownUser,
    },
  )
  const [found] = Object.values(context.chatWithEntity.value)
  expect([found, context.chatWithPlaceholder.value]).toEqual([uid, placeholder])
})
