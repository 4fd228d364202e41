/*
 * Calls the handlers directly on a world whose clock and push the test controls, and follows two
 * overlapping calls that share one person. It checks who may join, when a call ends and what its
 * message records afterwards.
 */
import { expect, it } from 'vitest'
import type { BuildInfo } from '../../src/core/build-info'
import { callsHandlers } from './calls'
import { createWorld } from '../create-world'
import { openGroup } from '../messages/group-records'
import { personUid } from '../account/people'

it('a person is in one call at a time, and a call ends when its last participant leaves', async () => {
  let now = Date.now()
  const ended: unknown[] = []
  const world = createWorld({
    // Keeps only the payload of rtc-kill-call, the call uid, so ended lists finished calls in
    // order.
    push: (_, event, data) => void (event === 'rtc-kill-call' && ended.push(data)),
    endSessions: () => {},
    now: () => now,
    tell: () => {},
  })
  const handlers = callsHandlers(world)
  const as = (person: string) => ({ uid: personUid(person), token: '' })
  const join = ({ callUid }: { callUid: string }, person: string) =>
    handlers['rtc-join-call']({ callUid, buildInfo: {} as BuildInfo }, as(person))
  const start = async (...people: string[]) => {
    const { group_uid } = openGroup(world, { members: people.map((name) => ({ user_uid: personUid(name) })) })
    const { data } = await handlers['rtc-start-call'](
      { callType: 'msg_group', uid: group_uid },
      as(people[0]!),
    )
    return { group_uid, callUid: data!.callUid }
  }

  const ward = await start('amelia', 'tom')
  const renal = await start('amelia', 'leila')
  // leila is a member of the other conversation only.
  expect(await join(ward, 'leila')).toHaveProperty('error')
  await join(ward, 'amelia')
  await join(ward, 'tom')
  // Moves the clock while the ward call runs, which fixes its length at 60_000 ms.
  now += 60_000
  // This takes amelia out of the ward call, which goes on because tom is still in it.
  await join(renal, 'amelia')
  expect(ended).toEqual([])
  await handlers['rtc-leave-call'](ward, as('tom'))
  expect(ended).toEqual([ward.callUid])

  const { callObj } = world.messages.get(ward.group_uid)!.at(-1)!.body
  expect(callObj!.endTime! - callObj!.initTime!).toBe(60_000)
  // amelia stays listed although she left early.
  expect(callObj!.attended).toEqual(['amelia', 'tom'].map(personUid))
})
