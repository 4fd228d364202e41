/*
 * Drives the mention list without a composer: each test places the caret in a real field, calls
 * `follow` as after an input, and reads the resulting list.
 */
import { expect, it } from 'vitest'
import { nextTick, ref, shallowRef } from 'vue'
import type { KnownUser } from '@/core/records/people'
import { useMentionList } from './mention-list'

it('selects the name that starts with the query, not one that contains it', () => {
  const field = document.body.appendChild(document.createElement('div'))
  field.textContent = '@owen'
  getSelection()!.collapse(field.firstChild, 5)
  const people = ['Gareth Bowen', 'Owen Pritchard'].map((fullName) => ({ fullName }) as KnownUser)
  const list = useMentionList(ref(field), () => people)
  list.follow()
  expect(list.mentions.value.map(({ fullName }) => fullName)).toEqual(['Owen Pritchard', 'Gareth Bowen'])
})

it('always selects a mention, even when members leave the conversation', async () => {
  const field = document.body.appendChild(document.createElement('div'))
  field.textContent = '@'
  getSelection()!.collapse(field.firstChild, 1)
  const people = ['Amelia', 'Tom'].map((fullName) => ({ user_uid: fullName, fullName }) as KnownUser)
  const pool = shallowRef(people)

  const list = useMentionList(ref(field), () => pool.value)
  list.follow()
  // The list is Amelia, Tom, all, online, so going up from 0 wraps to (0 + 4 - 1) % 4 = 3.
  list.press(new KeyboardEvent('keydown', { key: 'ArrowUp' }))
  expect(list.mentions.value[list.current.value]).toMatchObject({ fullName: 'online' })

  // Three mentions are left, so index 3 lies past the end, and the watcher sets it to 0 before
  // `nextTick` resolves.
  pool.value = people.slice(1)
  await nextTick()
  expect(list.mentions.value[list.current.value]).toMatchObject({ fullName: 'Tom' })
})
