import { h, withDirectives } from 'vue'
import { expect, test, vi } from 'vitest'
import type { FastclickEvent } from './fastclick'
import { vFastclick } from './fastclick'
import { mount } from '../test-mount'

test('a press reaches the "fastclick" listener and no other of the element', () => {
  const heard = vi.fn<(event: FastclickEvent) => void>()
  const onClick = vi.fn()
  const row = () =>
    withDirectives(h('li', { onFastclick: heard, onClick }, [h('b', 'Leila')]), [[vFastclick]])
  const { element } = mount(row, {})
  element.querySelector('b')!.click()
  expect(heard.mock.calls.map(([event]) => (event.target as Element).tagName)).toEqual(['LI'])
  expect(onClick).not.toHaveBeenCalled()
})
