import { h, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { mount } from '@/shared/test-mount'
import type { SearchCriteria } from './search-form'
import SearchInputForm from './SearchInputForm.vue'

type Guard = (to: object, from: object) => unknown

/** A screen with the form; it opens and closes as its route does. */
function setUp(modelValue: SearchCriteria) {
  const guards: Guard[] = []
  const $router = {
    replace: vi.fn(),
    beforeEach: (guard: Guard) => guards.push(guard) && (() => guards.pop()),
  }
  const $route = { path: '/contacts', query: {} as object }
  const updates: SearchCriteria[] = []
  const Screen = ({ isOpen }: { isOpen: boolean }) =>
    isOpen
      ? h(SearchInputForm, {
          modelValue,
          restoreValues: true,
          'onUpdate:modelValue': (form: SearchCriteria) => updates.push(form),
        })
      : null
  Screen.props = ['isOpen']
  const { element, props } = mount(Screen, { isOpen: false }, { $router, $route })
  const text = () => element.querySelector('input')!

  return {
    updates,
    text,
    replaced: $router.replace,
    async open(query: object) {
      $route.query = query
      props.isOpen = true
      await nextTick()
    },
    async type(value: string) {
      text().value = value
      text().dispatchEvent(new Event('input'))
      await nextTick()
    },
    async leaveFor(path: string) {
      const answer = guards.at(-1)!({ path }, { path: '/contacts', query: { s: null } })
      if (answer === false) return false
      props.isOpen = false
      await nextTick()
    },
  }
}

test('who comes back finds what was searched for, who opens the screen afresh starts with nothing', async () => {
  const { open, type, leaveFor, text, updates, replaced } = setUp({ searchText: '' })
  await open({})
  expect(replaced).toHaveBeenCalledWith({ path: '/contacts', query: { s: null } })
  await type('Tom')
  expect(await leaveFor('/contacts')).toBe(false)
  await leaveFor('/messages')

  updates.length = 0
  await open({ s: null })
  expect([text().value, updates]).toEqual(['Tom', [{ searchText: 'Tom' }]])
  await leaveFor('/messages')

  await open({})
  expect(text().value).toBe('')
})
