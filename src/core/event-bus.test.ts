/*
 * Checks the event bus on small mounted components that take it in as a mixin. One component acts
 * as the root, which holds the registrations and triggers events, while owners may be the root
 * itself or a second app that can be unmounted. Handlers write to a list, so its content shows
 * both who was called and in which order.
 */
import type { ComponentPublicInstance } from 'vue'
import { createApp } from 'vue'
import { expect, it, vi } from 'vitest'
import { whenTrigger } from './event-bus'
import type { Root } from './root'

const mount = (methods = {}) => {
  const app = createApp({ mixins: [whenTrigger], methods, render: () => null })
  const component = app.mount(document.createElement('div')) as ComponentPublicInstance & Root
  return { component, unmount: () => app.unmount() }
}

it('calls the listeners in order, each handler once, until their owner is unmounted', () => {
  const { component: root } = mount()
  const screen = mount()
  const heard: string[] = []
  const onScreen = () => heard.push('screen')
  root.when(screen.component, 'resume', onScreen)
  root.when(screen.component, 'resume', onScreen)
  root.when(root, 'resume', () => heard.push('root'))
  root.trigger('resume')
  expect(heard).toEqual(['screen', 'root'])

  screen.unmount()
  root.trigger('resume')
  // An unmounted owner is turned away at registration too, so only the root's own handler remains.
  root.when(screen.component, 'resume', onScreen)
  expect(heard).toEqual(['screen', 'root', 'root'])
  expect(root.registeredWhens).toHaveLength(1)
})

it('calls the listeners that were registered when the event was triggered', () => {
  const { component: root } = mount()
  const heard: string[] = []
  const second = () => heard.push('second')
  // The trigger loops over a copy, so `second` still runs in this round although it has just been
  // removed, and `late` has to wait for the next one.
  root.when(root, 'resume', () => {
    root.whenOff(root, 'resume', second)
    root.when(root, 'resume', () => heard.push('late'))
  })
  root.when(root, 'resume', second)
  root.trigger('resume')
  expect(heard).toEqual(['second'])
  root.trigger('resume')
  expect(heard).toEqual(['second', 'late'])

  root.whenOff(root, 'resume')
  root.trigger('resume')
  expect(heard).toHaveLength(2)
})

it('spreads the payload over the arguments of a named method, and accepts only components as owners', () => {
  const follow = vi.fn()
  const { component: root } = mount({ follow })
  root.when(root, 'incoming-notification', 'follow')
  // A name without a method is registered all the same and skipped when the event is triggered,
  // hence the two registrations at the end.
  root.when(root, 'incoming-notification', 'missing')
  root.trigger('incoming-notification', ['a', 'b'])
  expect(follow).toHaveBeenCalledExactlyOnceWith('a', 'b')

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  root.when({}, 'resume', follow)
  expect(warn).toHaveBeenCalled()
  expect(root.registeredWhens).toHaveLength(2)
})
