import { expect, it } from 'vitest'
import { fillTemplate } from './print-template'

it('prints user texts unchanged, and hides elements without a value', () => {
  const template =
    '<p class="HIDDEN_IF_NULL(gender)">{{gender}}</p><p class="HIDDEN_IF_NULL(notes)">{{notes}} {{unknown}}</p>'
  expect(fillTemplate(template, { gender: null, notes: "Paid $& $1 $' HIDDEN_IF_NULL(x)" })).toBe(
    `<p class="hidden"></p><p class="">Paid $& $1 $' HIDDEN_IF_NULL(x) </p>`,
  )
})
