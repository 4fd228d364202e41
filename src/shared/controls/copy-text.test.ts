import { expect, test, vi } from 'vitest'
import { ToasterAPI } from '../frame/notifications/toaster'
import { copyText } from './copy-text'

test.each([true, false])(
  'without access to the clipboard the old copy command (works: %s) is tried',
  async (works) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const complained = vi.spyOn(ToasterAPI, 'error')
    const writeText = () => Promise.reject(new DOMException('Barred', 'NotAllowedError'))
    vi.stubGlobal('navigator', { clipboard: { writeText } })
    const clipboard: string[] = []
    const clipboardData = { setData: (_: string, text: string) => clipboard.push(text) }
    document.execCommand = () =>
      works && document.dispatchEvent(Object.assign(new Event('copy'), { clipboardData }))

    const succeeded = vi.fn()
    expect(await copyText(' MRN 7741902 ', succeeded)).toBe(works)
    expect(clipboard).toEqual(works ? ['MRN 7741902'] : [])
    expect(succeeded).toHaveBeenCalledTimes(works ? 1 : 0)
    expect(complained).toHaveBeenCalledTimes(works ? 0 : 1)
  },
)
