import { h } from 'vue'
import { expect, test } from 'vitest'
import ValidationErrorEmail from './ValidationErrorEmail.vue'
import ValidationErrorRequired from './ValidationErrorRequired.vue'
import { mount } from '../test-mount'
import { fieldClassName, fieldState, isEmail, isFilled } from './form'

test.each([
  [null, 'is-invalid is-null', 'Email is required'],
  ['', 'is-invalid', 'Email is required'],
  ['amelia.forde', 'is-invalid', 'Email must be a valid email'],
  ['amelia@zozi.example', '', ''],
  [' jörg@zozi.example ', '', ''],
])('a field with %s', (address, look, message) => {
  const model = fieldState(address, { required: isFilled(address), email: isEmail(address) })
  const { element } = mount(
    () => [ValidationErrorRequired, ValidationErrorEmail].map((error) => h(error, { model, label: 'Email' })),
    {},
  )
  expect([fieldClassName(model), element.textContent]).toEqual([look, message])
})
