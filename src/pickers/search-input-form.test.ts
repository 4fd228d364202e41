import { h, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { mount } from '@/shared/test-mount'
import type { SearchCriteria } from './search-form'
import SearchInputForm from './SearchInputForm.vue'

type Guard = (to: object, from: object) => unknown

/** Mounts a screen with the form, and simulates its route. */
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

test('the search is restored on return to the screen, but not when it is opened again', async () => {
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
