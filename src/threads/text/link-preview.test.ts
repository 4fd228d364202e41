import { expect, test, vi } from 'vitest'
import { mount } from '@/shared/test-mount'
import LinkPreview from './LinkPreview.vue'

const anchor = (href: string) => `<a href="${href}">link</a>`

test('each external page is requested once, and only web addresses are shown', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const answers: Record<string, object> = {
    'https://a.test': { description: 'About A', url: 'javascript:x()', image: 'data:image/png,x' },
    'https://b.test': { title: 'Only a title' },
  }
  const urlPreview = vi.fn(async (key: string) => answers[key] ?? Promise.reject(new Error('refused')))
  const { element } = mount(
    LinkPreview,
    {
      text: [
        'https://a.test',
        'https://a.test',
        'https://b.test',
        'https://c.test',
        'mailto:a@b.test',
        '#/teams',
      ]
        .concat('http://app.test/cases')
        .map(anchor)
        .join(''),
    },
    { wsConnected: true, config: { host: 'http://app.test' }, urlPreview },
  )
  await vi.waitFor(() => expect(urlPreview).toHaveBeenCalledTimes(3))
  await vi.waitFor(() => expect(element.querySelectorAll('.card')).toHaveLength(1))
  expect(element.querySelector('a')!.getAttribute('href')).toBe('https://a.test')
  expect(element.querySelector('img')).toBeNull()
})
