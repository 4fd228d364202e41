import { useRegle } from '@regle/core'
import { email, required } from '@regle/rules'
import { h } from 'vue'
import { expect, test } from 'vitest'
import ValidationErrorEmail from './ValidationErrorEmail.vue'
import ValidationErrorRequired from './ValidationErrorRequired.vue'
import { mount } from '../test-mount'
import { fieldClassName } from './form'

test.each([
  [null, 'is-invalid is-null', 'Email is required'],
  ['', 'is-invalid', 'Email is required'],
  ['amelia.forde', 'is-invalid', 'Email must be a valid email'],
  ['amelia@zozi.example', '', ''],
])('a field with %s', (address, look, message) => {
  let classes = ''
  const Form = {
    setup() {
      const { r$ } = useRegle({ address: address as string | null }, { address: { required, email } })
      classes = fieldClassName(r$.address)
      return () =>
        [ValidationErrorRequired, ValidationErrorEmail].map((error) =>
          h(error, { model: r$.address, label: 'Email' }),
        )
    },
  }
  const { element } = mount(Form, {})
  expect([classes, element.textContent]).toEqual([look, message])
})
