import { h, nextTick, reactive } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { modals } from '../store/modals'
import { Prompt } from './prompt'
import { mount } from '../test-mount'
import ModalLayout from './ModalLayout.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Opens these modals on a page, the last on top. Each closes on request. */
async function open(...names: string[]) {
  const page = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page', component: page }],
  })
  await router.push('/start')
  const shown = reactive(names)
  const ids: Record<string, string> = {}
  const close = (name: string) => shown.splice(shown.indexOf(name), 1)
  const stack = () =>
    shown.map((name) =>
      h(
        ModalLayout,
        {
          key: name,
          onEsc: () => close(name),
          onRequestClose: () => close(name),
          onMounted: (id: string) => (ids[name] = id),
        },
        () => h('input', { id: name }),
      ),
    )
  const routed = {
    beforeCreate(this: { $router: unknown }) {
      this.$router = router
    },
  }
  const { root } = mount(stack, {}, {}, undefined, [routed, modals])
  await nextTick()
  return { root, router, shown, ids }
}

const press = (key: string) => document.dispatchEvent(new KeyboardEvent('keydown', { key }))

test('Escape closes the topmost modal, but none below a question', async () => {
  const { shown } = await open('a', 'b')
  Prompt.yesNo('Sure?')
  press('Escape')
  expect(shown).toEqual(['a', 'b'])
  Prompt.dismiss()
  await vi.advanceTimersByTimeAsync(90)
  press('Escape')
  expect(shown).toEqual(['a'])
  await nextTick()
  press('Escape')
  expect(shown).toEqual([])
})

test('a change of page closes the modals, except those in `keepAliveModals`', async () => {
  const { root, router, shown, ids } = await open('a', 'kept', 'c')
  await router.push('/start?tab=2')
  await vi.advanceTimersByTimeAsync(0)
  expect(shown).toHaveLength(3)
  root.keepAliveModals.push(ids.kept!)
  await router.push('/next')
  await vi.advanceTimersByTimeAsync(0)
  expect(shown).toEqual(['kept'])
  await vi.advanceTimersByTimeAsync(300)
  await router.push('/after')
  await vi.advanceTimersByTimeAsync(0)
  expect(shown).toEqual([])
})

test('a press on the backdrop closes; one that began inside does not', async () => {
  const { shown } = await open('a')
  const dialog = document.querySelector('dialog:not(.--modal-clone)')!
  document.querySelector('#a')!.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  dialog.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  expect(shown).toEqual(['a'])
  dialog.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  expect(shown).toEqual([])
})
