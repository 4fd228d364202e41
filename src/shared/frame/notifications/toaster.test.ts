import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ToasterAPI } from './toaster'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  ToasterAPI.customClear(true)
  vi.runAllTimers()
  vi.useRealTimers()
})

const toasts = () => [...document.querySelectorAll('.toast')]
const texts = () => toasts().map((toast) => toast.textContent)

test.each([
  [{ error: 'Wrong password' }, 'error', 'Wrong password'],
  [{ message: 'Saved', level: 'success' }, 'success', 'Saved'],
  [{ message: 'Saved', level: 'shout' }, 'default', 'Saved'],
  [{ errors: { name: 'taken' } }, 'default', 'Please fix error'],
  [{ error: 'Invalid', errors: { name: 'taken', email: 'taken' } }, 'error', 'Please fix errors'],
  [new TypeError('Failed to fetch'), 'error', 'Failed to fetch'],
  [undefined, 'default', 'Something went wrong.'],
])('the toast for %o', (reply, kind, text) => {
  ToasterAPI.response(reply)
  expect(texts()).toEqual([text])
  expect(toasts()[0]!.classList).toContain(`toast--${kind}`)
})

test('a change of screen leaves only toasts with keepAlive, until their time is over', async () => {
  ToasterAPI.show('Sent')
  ToasterAPI.show('Please login', { keepAlive: true })
  ToasterAPI.customClear()
  await vi.advanceTimersByTimeAsync(0)
  expect(texts()).toEqual(['Please login'])
  await vi.advanceTimersByTimeAsync(ToasterAPI.NORMAL_SPEED + 500)
  expect(texts()).toEqual([])
})

test('markup in a message cannot trigger actions of the client', () => {
  ToasterAPI.show('<b data-join-call="1">Join</b>', {
    action: { text: 'View', onClick: (_, toast) => toast.goAway(0) },
  })
  expect(toasts()[0]!.querySelector('b')!.attributes).toHaveLength(0)
  toasts()[0]!.querySelector('button')!.click()
  vi.advanceTimersByTime(0)
  expect(toasts()).toEqual([])
})

test('each call of show opens a toast, and close removes the first one with the key', () => {
  for (const text of ['Tom calls', 'Tom calls again']) ToasterAPI.show(text, { key: 'call' })
  expect(texts()).toEqual(['Tom calls', 'Tom calls again'])
  ToasterAPI.close('call')
  vi.advanceTimersByTime(300)
  expect(texts()).toEqual(['Tom calls again'])
})

test('a new toast replaces news, but neither answers nor toasts that stay until they are closed', () => {
  const told: ['show' | 'error' | 'success', string][] = [
    ['show', 'News'],
    ['error', 'Not sent'],
    ['show', 'Later news'],
    ['success', 'Saved'],
    ['show', 'Latest news'],
  ]
  ToasterAPI.warn('Given back', { duration: null })
  const seen = told.map(([kind, text]) => {
    ToasterAPI[kind](text)
    return texts().slice(1).join()
  })
  expect(texts()[0]).toBe('Given back')
  expect(seen).toEqual([
    'News',
    'News,Not sent',
    'Not sent,Later news',
    'Not sent,Saved',
    'Not sent,Saved,Latest news',
  ])
})

test('a toast that stays replaces an equal one', () => {
  for (const text of ['Not sent to Tom', 'Not sent to Priya', 'Not sent to Tom'])
    ToasterAPI.error(text, { duration: null })
  expect(texts()).toEqual(['Not sent to Priya', 'Not sent to Tom'])
})
