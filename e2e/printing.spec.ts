import type { Page } from '@playwright/test'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { personUid } from '../sandbox/account/people'
import { addMessage } from '../sandbox/messages/message-records'
import { uidOf } from '../sandbox/uid'
import { expect, test } from './fixtures'

/** Gives the text of the PDF when the page asks the browser to print. */
async function printed(page: Page): Promise<string> {
  const frame = page.locator('iframe.print-iframe')
  await expect(frame).toBeAttached()
  const markup = await frame.evaluate(
    (element: HTMLIFrameElement) => element.contentDocument!.documentElement.outerHTML,
  )
  const paper = await page.context().newPage()
  await paper.setContent(markup)
  const data = new Uint8Array(await paper.pdf({ preferCSSPageSize: true }))
  await paper.close()
  const pdf = await getDocument({ data }).promise
  const pages = Array.from({ length: pdf.numPages }, async (_, index) => {
    const { items } = await (await pdf.getPage(index + 1)).getTextContent()
    return items.map((item) => ('str' in item ? item.str : '')).join(' ')
  })
  return (await Promise.all(pages)).join(' ').replace(/\s+/g, ' ')
}

/** Expects this text at the top of each page, because printed pages can get separated. */
function expectHeads(text: string, head: string) {
  const pages = Number(/Page 1 of (\d+)/.exec(text)![1])
  expect(pages).toBeGreaterThan(1)
  expect(text.split(head)).toHaveLength(pages + 1)
}

test('a summary prints the right patient, with all notes or not at all', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', `/patients/${uidOf('patient:harold-finchley')}`)
  const ask = async () => {
    await page.getByTestId('back-header').getByTestId('action:options-button').click()
    await page.getByTestId('action:Print').click()
    await page.getByTestId('input:notes').check()
    await page.getByTestId('print-options').getByTestId('action:print').click()
  }

  sandbox.faults.rule({ name: 'get-patient-logs', error: 'The archive is closed' })
  await ask()
  await expect(page.getByText('The archive is closed').first()).toBeVisible()
  await expect(page.locator('iframe.print-iframe')).toHaveCount(0)
  await page.getByTestId('print-options').getByTestId('action:cancel').click()

  sandbox.faults.clear()
  const long = Array.from({ length: 90 }, (_, line) => `Line ${line}`).join('\n')
  const as = personUid('amelia')
  const patient_uid = uidOf('patient:harold-finchley')
  await sandbox.faults.act({ as, requests: [['add-patient-note', { patient_uid, note: long, key: 1 }]] })
  // Changes that are made while the notes are loading are printed, too.
  let isAsked = false
  sandbox.onRequest = (name) => (isAsked ||= name === 'get-patient-logs')
  sandbox.faults.rule({ name: 'get-patient-logs', delay: 1000 })
  await ask()
  await expect.poll(() => isAsked).toBe(true)
  const doses = 'Drug\tMorning\tNight\nAmoxicillin clavulanate\t\t875 mg'
  const patientObj = { clinical_info: `Penicillin: anaphylaxis. LATEX\n${doses}` }
  await sandbox.faults.act({ as, requests: [['update-patient', { patient_uid, patientObj }]] })
  await expect(page.getByTestId('print-options')).toBeHidden()
  const text = await printed(page)
  expectHeads(text, 'Harold Finchley, Aug 09 1951, MRN: 7741902')
  const left = (cell: string) =>
    page
      .frameLocator('iframe.print-iframe')
      .getByText(cell, { exact: true })
      .evaluate((element) => element.getBoundingClientRect().x)
  expect(await left('875 mg')).toBe(await left('Night'))
  for (const part of [
    'Harold Finchley',
    'Aug 09 1951',
    '7741902',
    'Penicillin: anaphylaxis. LATEX',
    'Line 89',
    'Priya Nair',
    'ICU asked for NIV',
  ])
    expect(text).toContain(part)
  expect(text).not.toContain('...')
})

test('a case prints with its conversation and its patient', async ({ openAs, sandbox }) => {
  const one = [...sandbox.world.cases.values()].find(({ subject }) => subject?.startsWith('Home oxygen'))!
  // More identifiers than fit at the top of a page.
  const details = Array.from({ length: 12 }, (_, index) => ({
    label: `Detail ${index}`,
    value: 'as last week',
  }))
  one.identifiers = [...details, { label: 'Allergy', value: 'Latex' }]
  // The patient also has a case that this user cannot see.
  sandbox.world.patients.get(one.patient_uid!)!.case_keys.push('elsewhere:1')
  addMessage(sandbox.world, one.group_uid, one.user_uid, { message: 'Arrived', logs: null as never })
  const page = await openAs('amelia', `/cases/team/${one.team_uid}/${one.case_id}`)
  await page.getByTestId('action:options-button').last().click()
  await page.getByTestId('action:Print Case').click()
  await page.getByTestId('input:caseThread').check()
  await page.getByTestId('print-options').getByTestId('action:print').click()
  await expect(page.getByTestId('print-options')).toBeHidden()
  const text = await printed(page)
  expectHeads(text, `#RESP${String(one.case_id).padStart(4, '0')}, ${one.subject}`)
  for (const part of ['Consultation Details', 'Rate 24, alert', 'Arrived', 'Edith Marlowe', 'Allergy: Latex'])
    expect(text).toContain(part)
  expect(text).not.toContain('...')
})
