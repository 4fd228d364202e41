import { h, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { persist } from '@/core/persist'
import { mount } from '../test-mount'
import { useFormDraft } from './draft'

const makeBlank = () => ({ subject: null as string | null, teams: [] as string[], sender: { note: '' } })

function open() {
  const form = reactive({ ...makeBlank(), secret: '' })
  const Form = {
    setup() {
      Object.assign(form, useFormDraft('caseDraft', form, makeBlank).restore())
      return () => h('form')
    },
  }
  return { form, ...mount(Form, {}) }
}
const stored = () => persist.user.obfuscation.getItem('caseDraft')

beforeEach(() => {
  vi.useFakeTimers()
  persist.user = 'amelia'
})
afterEach(() => {
  persist.user.clearItems()
  vi.useRealTimers()
})

test('a draft is kept, and deleted when the form is blank again', async () => {
  const first = open()
  await vi.advanceTimersByTimeAsync(600)
  expect(stored()).toBeNull()
  first.form.subject = 'Chest pain'
  first.form.secret = 'not kept'
  await vi.advanceTimersByTimeAsync(499)
  expect(stored()).toBeNull()
  await vi.advanceTimersByTimeAsync(1)
  expect(stored()).toEqual({ draftTimestamp: Date.now(), ...makeBlank(), subject: 'Chest pain' })
  expect(JSON.stringify({ ...localStorage })).not.toContain('Chest')
  first.form.teams.push('icu')
  await vi.advanceTimersByTimeAsync(0)
  first.app.unmount()

  const second = open()
  expect(second.form).toMatchObject({ subject: 'Chest pain', teams: ['icu'] })
  await vi.advanceTimersByTimeAsync(0)
  Object.assign(second.form, { subject: ' \n', teams: [] })
  await vi.advanceTimersByTimeAsync(500)
  expect(stored()).toBeNull()
})

test('a draft is also saved while the user types without a pause', async () => {
  const { form, app } = open()
  await vi.advanceTimersByTimeAsync(0)
  for (const letter of 'No penicillin') {
    form.subject = (form.subject ?? '') + letter
    await vi.advanceTimersByTimeAsync(200)
  }
  expect(stored()).toMatchObject({ subject: expect.stringMatching(/^No penicil/) })
  app.unmount()
})

test('nothing is written after signing out, also when another user signs in', async () => {
  const { form, app } = open()
  await vi.advanceTimersByTimeAsync(0)
  form.subject = 'Chest pain'
  await vi.advanceTimersByTimeAsync(0)
  persist.user = 'tom'
  app.unmount()
  await vi.advanceTimersByTimeAsync(500)
  expect(stored()).toBeNull()
  persist.user = 'amelia'
  expect(stored()).toBeNull()
})

test("the user's input stays when another tab has sent its draft", async () => {
  const { form, app } = open()
  await vi.advanceTimersByTimeAsync(0)
  form.subject = 'Chest pain'
  await vi.advanceTimersByTimeAsync(500)
  persist.user.removeItem('caseDraft')
  window.dispatchEvent(new StorageEvent('storage', { key: persist.user.fullKey('caseDraft') }))
  await vi.advanceTimersByTimeAsync(500)
  expect(stored()).toMatchObject({ subject: 'Chest pain' })
  app.unmount()
})
