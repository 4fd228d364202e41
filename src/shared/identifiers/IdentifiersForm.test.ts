/*
 * Mounts the identifiers form and uses it as a person would, by typing into its fields and
 * submitting it. The helper setUp plays the parent: it passes each emitted list back as the model
 * value and records what the form saves. The tests cover the timing of validation, errors from the
 * server and the uids that the form hands out.
 */
import { nextTick } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Identifier } from '@/core/records/identifiers'
import { mount } from '../test-mount'
import IdentifiersForm from './IdentifiersForm.vue'
import type { RefusedIdentifier } from './identifier-errors'

beforeEach(() => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  // Vitest runs the function returned here after each test, so the stub does not leak into the
  // next one.
  return () => vi.unstubAllGlobals()
})

function setUp(identifiers: Identifier[], extErrors: RefusedIdentifier[] = []) {
  const saved = vi.fn()
  const { element, props } = mount(IdentifiersForm, {
    modelValue: identifiers,
    extErrors,
    'onUpdate:modelValue': (list: Identifier[]) => queueMicrotask(() => (props.modelValue = list)),
    onSave: saved,
  })
  // Counts the fields of all identifiers in document order and looks them up anew each time, as a
  // render may replace an element.
  const field = (at = 0) => element.querySelectorAll<HTMLInputElement>('.content .field')[at]!
  return {
    saved,
    element,
    props,
    field,
    async write(text: string, at = 0) {
      field(at).value = text
      // A select reports a choice with a change event, a text field each edit with an input event.
      field(at).dispatchEvent(new Event(field(at).tagName === 'SELECT' ? 'change' : 'input'))
      await nextTick()
    },
    async save() {
      element.querySelector('form')!.dispatchEvent(new Event('submit'))
      // A timeout runs after the waiting microtasks, among them the one that passes the list back,
      // so the outcome of the submit can be checked.
      await new Promise((resolve) => setTimeout(resolve))
    },
  }
}

const medicare = {
  uid: '1',
  label: 'Medicare',
  adv: { pattern: String.raw`^\d{10}$`, validationDesc: 'Requires 10 digits' },
}

test('Enter right after the last letter checks the current text', async () => {
  const { write, save, saved, element } = setUp([{ ...medicare, value: '2951456789' }])
  await write('29514')
  await save()
  expect(saved).not.toHaveBeenCalled()
  expect(element.textContent).toContain('Requires 10 digits')
  await write('2951400000')
  await save()
  // Compares all calls, so it also proves that the refused submit saved nothing later.
  expect(saved.mock.calls).toEqual([[[{ ...medicare, value: '2951400000' }]]])
})

test('a value that the server refused can be corrected with the mouse alone', async () => {
  const oxygen = {
    uid: '2',
    label: 'Oxygen',
    type: 'select',
    adv: { options: ['None', '2 L'] },
    value: 'None',
  }
  const { write, save, saved, element } = setUp(
    [medicare, oxygen],
    [{ uid: '2', message: 'Not as prescribed' }],
  )
  expect(element.textContent).toContain('Not as prescribed')
  // Field 1 is the select, after the Medicare field. That one is empty but not required, so it
  // does not hold up the save.
  await write('2 L', 1)
  await save()
  expect(saved).toHaveBeenCalledOnce()
})

test('an identifier without a uid gets one and keeps it', async () => {
  const { props, write } = setUp([{ label: 'MRN' }])
  await nextTick()
  const [{ uid }] = props.modelValue as [Identifier]
  expect(uid).toMatch(/^[\da-f]{8}$/)
  await write('7745218')
  expect(props.modelValue).toEqual([{ uid, label: 'MRN', value: '7745218' }])
})
