import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { KnownUser } from './records/people'
import { forgetUser } from './root-mixin'
import { askFor } from './pushed'
import { testRoot } from './store/test-root'
import { _users } from './store/users'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const person = (uid: number, first_name?: string): Partial<KnownUser> => ({ user_uid: `${uid}`, first_name })

/** Requests 700 people, whom the server names "answered". */
async function ask(meanwhile: (page: ReturnType<typeof testRoot>) => void) {
  const page = testRoot({ slices: [_users], members: { myTeams: [] } })
  page.push('update-contact', person(600, 'pushed'))
  let answer = (_reply: { data: Partial<KnownUser>[] }) => {}
  const asking = askFor(
    page.root,
    'user',
    () => new Promise<{ data: Partial<KnownUser>[] }>((go) => (answer = go)),
  )
  meanwhile(page)
  answer({ data: Array.from({ length: 700 }, (_, uid) => person(uid, 'answered')) })
  const stored: Partial<KnownUser>[] = []
  const late = await asking
  const storing = late.store((people) => stored.push(...people))
  return { ...page, ...late, stored, storing }
}

it('skips records that were pushed since the request, also while the answer is stored, and lists those to request again', async () => {
  const { push, stored, storing, isOvertaken, partly } = await ask(({ push }) => {
    push('update-contact', person(10, 'pushed'))
    push('update-contact', person(11))
    push('update-contact', person(12, 'pushed'))
    push('update-contact', person(12))
  })
  push('update-contact', person(650))
  await vi.runAllTimersAsync()
  await storing
  const left = Array.from({ length: 700 }, (_, uid) => `${uid}`).filter(
    (uid) => !stored.some(({ user_uid }) => user_uid === uid),
  )
  expect(left).toEqual(['10', '11', '12', '650'])
  expect(left.every(isOvertaken)).toBe(true)
  expect(partly()).toEqual(['11', '650'])
})

it('stores nothing for the next user, also between two pieces', async () => {
  const gone = await ask(({ root }) => forgetUser(root))
  expect([gone.reply.data, gone.stored]).toEqual([undefined, []])
  const { root, stored, storing } = await ask(() => {})
  forgetUser(root)
  await vi.runAllTimersAsync()
  await storing
  expect(stored).toHaveLength(500)
})

it('ignores a push without the data that its handler needs', () => {
  const { push } = testRoot({ slices: [_users], members: { myTeams: [] } })
  expect(() => push('update-contact', null as never)).not.toThrow()
})
