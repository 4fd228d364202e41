import { expect, it } from 'vitest'
import { nextTick, ref, shallowRef } from 'vue'
import type { KnownUser } from '@/core/records/people'
import { useMentionList } from './mention-list'

it('stands on the name that was begun, not on one that holds it', () => {
  const field = document.body.appendChild(document.createElement('div'))
  field.textContent = '@owen'
  getSelection()!.collapse(field.firstChild, 5)
  const people = ['Gareth Bowen', 'Owen Pritchard'].map((fullName) => ({ fullName }) as KnownUser)
  const list = useMentionList(ref(field), () => people)
  list.follow()
  expect(list.mentions.value.map(({ fullName }) => fullName)).toEqual(['Owen Pritchard', 'Gareth Bowen'])
})

it('always stands on a mention, also when people leave the conversation meanwhile', async () => {
  const field = document.body.appendChild(document.createElement('div'))
  field.textContent = '@'
  getSelection()!.collapse(field.firstChild, 1)
  const people = ['Amelia', 'Tom'].map((fullName) => ({ user_uid: fullName, fullName }) as KnownUser)
  const pool = shallowRef(people)

  const list = useMentionList(ref(field), () => pool.value)
  list.follow()
  list.press(new KeyboardEvent('keydown', { key: 'ArrowUp' }))
  expect(list.mentions.value[list.current.value]).toMatchObject({ fullName: 'online' })

  pool.value = people.slice(1)
  await nextTick()
  expect(list.mentions.value[list.current.value]).toMatchObject({ fullName: 'Tom' })
})
