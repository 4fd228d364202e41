import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { mount } from '../../test-mount'
import SecureImg from './SecureImg.vue'

const settle = () => new Promise((resolve) => setTimeout(resolve))

/** Mounts a picture; the test answers its requests through `answers`. */
function draw(src: string) {
  const answers = new Map<string, { resolve(file: Blob): void; reject(failure: Error): void }>()
  const authFetchBlob = vi.fn(
    (path: string) => new Promise<Blob>((resolve, reject) => answers.set(path, { resolve, reject })),
  )
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => `blob:${(file as Blob).type}`)
  const onLoaded = vi.fn()
  const mounted = mount(SecureImg, { src, options: { width: 640, height: 480 }, onLoaded }, { authFetchBlob })
  const shown = () => mounted.element.querySelector('img')!.getAttribute('src')
  return { ...mounted, answers, authFetchBlob, onLoaded, shown }
}

test('a late answer is ignored, and a failed picture loads after a reconnect', async () => {
  const { root, props, answers, onLoaded, shown } = draw('ward/first')
  expect(shown()).toContain('0 0 640 480')
  props.src = 'ward/second'
  await nextTick()
  answers.get('ward/second')!.resolve(new Blob([], { type: 'image/second' }))
  answers.get('ward/first')!.resolve(new Blob([], { type: 'image/first' }))
  await settle()
  expect(shown()).toBe('blob:image/second')

  props.src = 'ward/third'
  await nextTick()
  const failure = new Error('offline')
  answers.get('ward/third')!.reject(failure)
  await settle()
  expect(decodeURIComponent(shown()!)).toContain('0 0 640 480')
  expect(onLoaded.mock.calls).toEqual([['blob:image/second'], [undefined, failure]])

  root.trigger('connected')
  answers.get('ward/third')!.resolve(new Blob([], { type: 'image/third' }))
  await settle()
  expect(shown()).toBe('blob:image/third')
})

test('a file type is shown by its icon, without a request', () => {
  const { authFetchBlob, shown } = draw('pdf')
  expect(shown()).toBe('/fileTypeIcons/pdf.png')
  expect(authFetchBlob).not.toHaveBeenCalled()
})
