import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { fillTemplate } from './print-template'

it('prints what people wrote as it stands, and leaves out what has no value', () => {
  const template = readFileSync('public/print/old-patient.htm', 'utf8')
  const notes = "Paid $& $1 $'"
  const paper = new DOMParser().parseFromString(
    fillTemplate(template, { name: 'Harold Finchley', notes, gender: null, printBaseCss: '.hidden {}' }),
    'text/html',
  )
  const shown = [...paper.body.querySelectorAll('section, dl')].filter((one) => !one.matches('.hidden'))
  expect(shown.map((one) => one.textContent!.replace(/\s+/g, ' ').trim())).toEqual([
    'Patient Name Harold Finchley',
    `Patient notes ${notes}`,
  ])
  expect(paper.querySelector('link')).toBeNull()
  expect(paper.documentElement.textContent).not.toMatch(/\{\{|HIDDEN_IF/)
})
