import { h, withDirectives } from 'vue'
import { expect, test, vi } from 'vitest'
import { mount } from '../test-mount'
import { TooltipPlugin } from './tooltip'
import { vTooltip } from './tooltip-popper'

vi.mock('./tooltip-popper', () => ({ vTooltip: { updated: vi.fn(), beforeUnmount: vi.fn() } }))

test.each([true, false])('the first tooltip, with the pointer still there: %s', async (isThere) => {
  vi.mocked(vTooltip.updated).mockClear()
  let directive = {}
  TooltipPlugin.install({ directive: (_: string, given: object) => (directive = given) } as never, {
    ENABLED: true,
  })
  const { element } = mount(() => withDirectives(h('button'), [[directive, { content: 'unpin' }]]), {})
  const button = element.querySelector('button')!
  vi.spyOn(button, 'matches').mockReturnValue(isThere)
  button.dispatchEvent(new Event('pointerenter'))
  await vi.waitFor(() => expect(vTooltip.updated).toHaveBeenCalled())
  const [, { value }] = vi.mocked(vTooltip.updated).mock.lastCall as unknown as [unknown, { value: object }]
  expect('shown' in value).toBe(isThere)
})
