import type { Page } from '@playwright/test'
import { addLog } from '../sandbox/patients/patient-records'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, holdLonger, test, watchMove } from './fixtures'

const card = (name: string) => `/patients/${uidOf(`patient:${name}`)}`

/** Picks a person in the open picker. */
async function pick(page: Page, name: string) {
  const picker = page.getByTestId('user-picker')
  await picker.getByPlaceholder('Find by Name').fill(name)
  await picker.getByTestId(`action:user-item|${name}`).click()
}

test('a new patient is sent to a team as a case, and after errors nothing is created twice', async ({
  openAs,
  sandbox,
}) => {
  const cardsOf = (lastName: string) =>
    [...sandbox.world.patients.values()].filter((patient) => patient.card.last_name === lastName)
  const page = await openAs('amelia', '/patients/new')
  await page.getByTestId('input:first_name').fill('Thelma')
  // Enter does not create the unfinished card.
  await page.keyboard.press('Enter')
  await page.getByTestId('input:last_name').fill('Carrow')
  await page.getByTestId('input:clinical_info').fill('eGFR <60, K >5.5. No allergies.')
  await page.getByTestId('action:toggle-expand(top)').click()
  await page.getByTestId('input:value').fill('7745218')
  await page.getByTestId('action:submit').click()
  await expect(page.getByText('Please fix errors')).toBeVisible()
  await page.getByTestId('input:label').fill('MRN')

  await page.getByTestId('input:createCase').check()
  await page.getByTestId('action:open-picker').last().click()
  const teams = page.getByTestId('team-picker')
  await teams.getByPlaceholder('Find by Team Name').fill('ICU Outreach')
  await teams.getByTestId('action:team-item|ICU Outreach').click()
  await teams.getByTestId('action:submit').click()
  await page.getByTestId('input:case-subject').fill('Bed 5: rib fractures')
  const chooser = page.waitForEvent('filechooser')
  await page.getByTestId('action:case-attach-media').click()
  await (await chooser).setFiles([{ name: 'gas.txt', mimeType: 'text/plain', buffer: Buffer.from('7.29') }])
  await page.route('**/api/upload', (route) => route.abort())

  sandbox.faults.rule({ name: 'create-patient', lose: 'reply', times: 1 })
  await page.getByTestId('action:submit').click()
  await expect.poll(() => cardsOf('Carrow')).toHaveLength(1)
  sandbox.faults.drop()
  sandbox.faults.rule({ name: 'team-create-case', error: 'The team is not reachable', times: 1 })
  await page.getByTestId('action:submit').click()
  await expect(page.getByText('The team is not reachable')).toBeVisible()
  await page.getByTestId('action:submit').click()
  await expect(page).toHaveURL(/\/cases\/[0-9a-f-]{36}/)
  await expect(page.getByText('1 upload failed')).toBeVisible()

  const made = cardsOf('Carrow')
  expect(made).toHaveLength(1)
  expect(made[0]!.card).toMatchObject({
    clinical_info: 'eGFR <60, K >5.5. No allergies.',
    identifiers: [{ label: 'MRN', value: '7745218' }],
  })
  const cases = [...sandbox.world.cases.values()].filter(({ subject }) => subject === 'Bed 5: rib fractures')
  expect(cases.map(({ patient_uid }) => patient_uid)).toEqual([made[0]!.patient_uid])

  // When no team has the case any more, the patient can be added to another case or referred.
  await page.goto(`/patients/${made[0]!.patient_uid}`)
  const refer = page.getByTestId('action:refer')
  await expect(refer).toHaveAttribute('aria-disabled', 'true')
  const { team_uid, group_uid } = cases[0]!
  await sandbox.faults.act({
    as: personUid('tom'),
    requests: [['team-remove-case', { team_uid, group_uid }]],
  })
  await expect(refer).toHaveAttribute('aria-disabled', 'false')
  await page.goto('/cases/new')
  const selector = page.getByTestId('patients-selector')
  await selector.getByTestId('action:open-picker').click()
  await page.getByTestId('patients-picker').getByText('Thelma Carrow').click()
  await expect(selector).toContainText('Thelma Carrow')
  await page.goto(`/patients/${made[0]!.patient_uid}`)
  await refer.click()
  await expect(page).toHaveURL(/\/refer\/new/)
})

test('a card is created once when the answer was lost, and the next patient gets a separate card', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', '/patients/new')
  const write = async (first: string, last: string) => {
    await page.getByTestId('input:first_name').fill(first)
    await page.getByTestId('input:last_name').fill(last)
  }
  const create = () => page.getByTestId('action:submit').click()
  const made = () =>
    [...sandbox.world.patients.values()]
      .filter(({ card }) => ['Carrow', 'Bellamy'].includes(card.last_name!))
      .map(({ card }) => `${card.first_name} ${card.last_name}`)
  const loseAnswer = async () => {
    const before = made().length
    sandbox.faults.rule({ name: 'create-patient', lose: 'reply', times: 1 })
    await create()
    await expect.poll(made).toHaveLength(before + 1)
    sandbox.faults.drop()
    await expect(page.getByText('The connection was lost')).toBeVisible()
  }
  await write('Thelma', 'Carrow')
  await loseAnswer()
  await page.reload()
  await create()
  await expect(page).toHaveURL(/\/patients\/[0-9a-f-]{36}/)
  expect(made()).toEqual(['Thelma Carrow'])

  await page.goto('/patients/new')
  await write('Otto', 'Carrow')
  await loseAnswer()
  await write('Ivy', 'Bellamy')
  await create()
  await expect(page).toHaveURL(/\/patients\/[0-9a-f-]{36}/)
  expect(made()).toEqual(['Thelma Carrow', 'Otto Carrow', 'Ivy Bellamy'])
})

test('the draft of a patient is shown in full before the next one is created, and a date of birth can be removed', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', '/patients/new')
  const name = page.getByTestId('input:first_name')
  await name.fill('Vera')
  await page.getByTestId('action:toggle-expand(top)').click()
  await page.getByTestId('input:label').fill('MRN')
  await page.getByTestId('input:value').fill('7745218')
  await page.getByTestId('action:toggle-expand(top)').click()
  await page.getByTestId(/^item-msg-group\|.*7B/).click()
  await expect(name).toHaveCount(0)
  await page.goBack()
  await expect(name).toHaveValue('Vera')
  await expect(page.getByTestId('input:value')).toBeVisible()
  await page.getByTestId('action:reset').click()
  await answerPrompt(page, 'Discard')

  await name.fill('Otto')
  await page.getByLabel('day').fill('1')
  await page.getByTestId('action:submit').click()
  await expect(page.getByText('Invalid date of birth')).toBeVisible()
  await page.getByLabel('day').fill('')
  await page.getByTestId('action:submit').click()
  await expect(page).toHaveURL(/\/patients\/[0-9a-f-]{36}/)
  const otto = [...sandbox.world.patients.values()].find(({ card }) => card.first_name === 'Otto')!
  expect(otto.card).toMatchObject({ dob: null, identifiers: [] })
})

test('the draft of a case about one patient is never sent about another', async ({ openAs }) => {
  const page = await openAs('amelia', '/cases/new')
  const subject = page.getByTestId('input:subject')
  await page.getByTestId('patients-selector').getByTestId('action:open-picker').click()
  await page.getByTestId('patients-picker').getByText('Percival Okonjo').click()
  await subject.fill('Falls risk')
  await page.getByTestId('action:reset').click()
  await answerPrompt(page, 'No')

  const begin = async () => {
    await page.goto(card('marguerite-sallow'))
    await page.getByTestId('action:create-case').click()
    const question = page.getByRole('alertdialog')
    await expect(question).toContainText('Falls risk about Percival Okonjo has not been sent.')
  }
  await begin()
  await answerPrompt(page, 'Open It')
  await expect(subject).toHaveValue('Falls risk')
  await begin()
  await answerPrompt(page, 'Discard')
  await expect(page.getByTestId('patients-selector')).toContainText('Marguerite Sallow')
  await expect(subject).toHaveValue('')
})

test('one of two colleagues accepts a referred patient, and a handover is declined', async ({
  openAs,
  sandbox,
}) => {
  const percival = sandbox.world.patients.get(uidOf('patient:percival-okonjo'))!
  const provider = { mloc_uid: 'earlier', provider_no: '1122334A', label: 'Chest Clinic' }
  percival.card.provider = provider
  const amelia = await openAs('amelia', card('percival-okonjo'))
  await amelia.getByTestId('action:refer').click()
  await amelia.getByTestId('action:open-picker').click()
  await pick(amelia, 'Joseph Mbeki')
  await pick(amelia, 'Priya Nair')
  await amelia.getByTestId('user-picker').getByTestId('action:submit').click()
  await amelia.getByTestId('input:notes').fill('7B needs the bed')
  await amelia.getByTestId('choose:HIGH').click()
  sandbox.faults.rule({ name: 'refer-patient', error: 'No connection to the registry', times: 1 })
  await amelia.getByTestId('patient-out').locator('[type=submit]').click()
  await expect(amelia.getByText('No connection to the registry')).toBeVisible()
  await expect(amelia.getByTestId('input:notes')).toHaveValue('7B needs the bed')
  await amelia.getByTestId('patient-out').locator('[type=submit]').click()
  await expect(amelia.getByTestId('outbbound-users')).toContainText('Outgoing referral pool')

  await amelia.getByRole('link', { name: 'Edit Referral' }).click()
  const referralObj = {
    user_uids: [personUid('mei')],
    notes: null,
    priority: 'HIGH' as const,
  }
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [['refer-patient', { patient_uid: percival.patient_uid, referralObj }]],
  })
  await expect(amelia.getByTestId('patient-out')).toContainText('Mei Tanaka')
  await amelia.getByTestId('patient-out').locator('[type=submit]').click()
  await expect(amelia.getByTestId('outbbound-users')).toBeVisible()
  const pending = percival.subs.filter(({ level }) => level === 'PENDING_REFERRAL')
  expect(pending.map(({ user_uid }) => user_uid)).toEqual(['mei', 'joseph', 'priya'].map(personUid))

  // The request that removes Mei is lost: the next attempt has to send it again.
  await amelia.getByRole('link', { name: 'Edit Referral' }).click()
  const chips = amelia.getByTestId('selected-display')
  await chips.getByTestId('item|Mei Tanaka').getByTestId('action:remove-item').click()
  let isSent = false
  sandbox.onRequest = (name) => (isSent ||= name === 'edit-refer-patient')
  sandbox.faults.rule({ name: 'edit-refer-patient', lose: 'request', times: 1 })
  await amelia.getByTestId('patient-out').locator('[type=submit]').click()
  await expect.poll(() => isSent).toBe(true)
  sandbox.faults.drop()
  await expect(amelia.getByText('The connection was lost')).toBeVisible()
  await amelia.getByTestId('patient-out').locator('[type=submit]').click()
  await expect(amelia.getByTestId('outbbound-users')).toBeVisible()
  expect(percival.subs.find(({ user_uid }) => user_uid === personUid('mei'))!.level).not.toBe(
    'PENDING_REFERRAL',
  )

  const priya = await openAs('priya', card('percival-okonjo'))
  await expect(priya.locator('.priority-msg-header')).toContainText('7B needs the bed')
  await priya.getByTestId('action:accept-referral').click()
  await priya.getByRole('alertdialog').getByText('Yes').click()
  await expect(priya.getByTestId('action:view-primary-carer')).toHaveText('Priya Nair')
  await expect(amelia.getByTestId('action:view-primary-carer')).toHaveText('Priya Nair')

  await priya.getByTestId('action:handover').click()
  await priya.getByTestId('action:open-picker').click()
  await pick(priya, 'Amelia Forde')
  await priya.getByTestId('patient-out').locator('[type=submit]').click()
  await amelia.getByTestId('action:decline-handover').click()
  await expect(priya.getByTestId('action:handover')).toBeVisible()
  expect(percival.subs.find(({ level }) => level === 'PRIMARY')!.user_uid).toBe(personUid('priya'))
  expect(percival.card.provider).toMatchObject(provider)
})

test('a second press on the button that cancels a handover does not cancel the referral', async ({
  openAs,
  sandbox,
}) => {
  const { patient_uid, subs } = sandbox.world.patients.get(uidOf('patient:percival-okonjo'))!
  const details = { notes: null, priority: 'NORMAL' as const }
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [
      ['handover-patient', { patient_uid, handoverObj: { user_uid: personUid('joseph'), ...details } }],
      ['refer-patient', { patient_uid, referralObj: { user_uids: [personUid('priya')], ...details } }],
    ],
  })
  const page = await openAs('amelia', card('percival-okonjo'))
  const cancel = page.getByTestId('action:cancel-handover')
  const { x, y } = (await cancel.boundingBox())!
  await holdLonger(page)
  await cancel.click()
  await expect(cancel).toHaveCount(0)
  await page.mouse.click(x + 9, y + 9)
  await page.getByTestId('action:cancel-referral').click({ trial: true })
  expect(subs.find(({ user_uid }) => user_uid === personUid('priya'))!.level).toBe('PENDING_REFERRAL')
})

test('a referral is sent once when the page is reloaded before the answer', async ({ openAs, sandbox }) => {
  const percival = sandbox.world.patients.get(uidOf('patient:percival-okonjo'))!
  const page = await openAs('amelia', `${card('percival-okonjo')}/refer/new`)
  await page.getByTestId('action:open-picker').click()
  await pick(page, 'Joseph Mbeki')
  await page.getByTestId('user-picker').getByTestId('action:submit').click()
  await page.getByTestId('input:notes').fill('7B needs the bed')
  sandbox.faults.rule({ name: 'refer-patient', lose: 'reply', times: 1 })
  const send = page.getByTestId('patient-out').locator('[type=submit]')
  await send.click()
  const notes = () => percival.logs.filter(({ body }) => body.note?.includes('7B needs the bed'))
  await expect.poll(notes).toHaveLength(1)
  await page.reload()
  await expect(page.getByTestId('input:notes')).toHaveValue('7B needs the bed')
  await send.click()
  await expect(page.getByTestId('outbbound-users')).toBeVisible()
  expect(notes()).toHaveLength(1)
})

test('a user who closed the page while offline is told that their handover was not sent', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', `${card('percival-okonjo')}/handover/new`)
  await page.getByTestId('action:open-picker').click()
  await pick(page, 'Joseph Mbeki')
  sandbox.faults.outage({ ms: 60_000 })
  await page.getByTestId('patient-out').locator('[type=submit]').click()
  await expect(page.getByTestId('patient-out').getByRole('button', { name: 'Sending…' })).toBeVisible()
  const later = await page.context().newPage()
  await page.close()
  sandbox.faults.clear()
  await later.goto('/messages')
  await expect(later.getByText('Your handover of Percival Okonjo was not sent.')).toBeVisible()
})

test('editing an outdated card after an outage does not overwrite newer changes', async ({
  openAs,
  sandbox,
}) => {
  const uid = uidOf('patient:edith-marlowe')
  const page = await openAs('amelia', `${card('edith-marlowe')}/edit`)
  await page.getByTestId('input:first_name').fill('Edie')
  await page.getByTestId('input:clinical_info').fill('Left hip, day 2')
  await page.getByTestId('action:toggle-expand(top)').click()
  await page.getByTestId('input:label').fill('Bed')
  await page.getByTestId('input:value').fill('7B 3')
  sandbox.faults.outage({ ms: 4000 })
  const patientObj = {
    clinical_info: 'ANAPHYLAXIS TO PENICILLIN',
    mobile_phone: '0491 570 999',
    identifiers: [{ label: 'MRN', value: '7741777' }],
  }
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [['update-patient', { patient_uid: uid, patientObj }]],
  })
  const save = () => page.getByTestId('patient-edit').locator('[type=submit]').click()
  const stored = sandbox.world.patients.get(uid)!.card
  await save()
  await expect(page.getByTestId('newer-clinical-info')).toContainText('ANAPHYLAXIS TO PENICILLIN')
  await expect(page.getByTestId('input:clinical_info')).toHaveValue('Left hip, day 2')
  expect(stored.first_name).toBe('Edith')
  await page.getByTestId('input:clinical_info').fill('ANAPHYLAXIS TO PENICILLIN. Left hip, day 2')
  await save()
  await expect(page.getByTestId('patient-card')).toContainText('Edie Marlowe')
  expect(stored).toMatchObject({
    first_name: 'Edie',
    clinical_info: 'ANAPHYLAXIS TO PENICILLIN. Left hip, day 2',
    mobile_phone: '0491 570 999',
    identifiers: expect.arrayContaining([
      { label: 'MRN', value: '7741777' },
      { label: 'Bed', value: '7B 3' },
    ]),
  })
})

test('a failed note stays on the card and is sent once', async ({ openAs, sandbox }) => {
  const amelia = await openAs('amelia', card('harold-finchley'))
  const notes = amelia.getByTestId('note')
  sandbox.faults.rule({ name: 'add-patient-note', lose: 'request', times: 1 })
  const field = amelia.getByTestId('chat-input').locator('[contenteditable]').first()
  await field.fill('Wife rang, she comes at 10.')
  await field.press('Enter')
  sandbox.faults.drop()
  await expect(notes.first()).toContainText('Failed')
  await amelia.reload()
  await amelia.getByTestId('action:resend').click()
  await expect(amelia.getByText('Failed,')).toBeHidden()
  const written = sandbox.world.patients.get(uidOf('patient:harold-finchley'))!.logs
  expect(written.filter(({ body }) => body.note === 'Wife rang, she comes at 10.')).toHaveLength(1)
})

test('changes from another tab are shown before they are overwritten, and the cursor stays in its identifier', async ({
  openAs,
  sandbox,
}) => {
  const patient_uid = uidOf('patient:edith-marlowe')
  const record = sandbox.world.patients.get(patient_uid)!
  const one = await openAs('amelia', card('edith-marlowe'))
  const other = await one.context().newPage()
  await other.goto(card('edith-marlowe'))
  const info = (page: Page) => page.getByTestId('input:clinical_info')
  for (const page of [one, other]) await page.getByTestId('action:toggle-edit-clinical').click()
  await info(one).fill('Metoprolol 25 mg')
  await info(other).fill('Metoprolol 100 mg')
  await other.getByTestId('action:save-clinical').click()
  await expect(info(other)).toHaveCount(0)
  await one.getByTestId('action:save-clinical').click()
  await expect(one.getByTestId('newer-clinical-info')).toContainText('Metoprolol 100 mg')
  await expect(info(one)).toHaveValue('Metoprolol 25 mg')
  expect(record.card.clinical_info).toBe('Metoprolol 100 mg')
  await info(one).fill('Metoprolol 50 mg')
  await one.getByTestId('action:save-clinical').click()
  await expect(info(one)).toHaveCount(0)
  expect(record.card.clinical_info).toBe('Metoprolol 50 mg')

  const [mrn, bed, bag] = ['MRN', 'Bed', 'Bag'].map((label, index) => ({ label, value: `${index}` }))
  const change = (...identifiers: unknown[]) =>
    sandbox.faults.act({
      as: personUid('amelia'),
      requests: [['update-patient', { patient_uid, patientObj: { identifiers } as never }]],
    })
  await change(mrn, bed, bag)
  await one.goto(`${card('edith-marlowe')}/edit`)
  await one.getByTestId('action:toggle-expand(top)').click()
  await one.getByTestId('input:value').nth(1).press('End')
  await one.keyboard.type('7')
  await change(bed, bag)
  await expect(other.locator('.identifier')).toHaveCount(2)
  await one.keyboard.type('8')
  await one.getByTestId('patient-edit').locator('[type=submit]').click()
  await expect.poll(() => record.card.identifiers).toEqual([{ label: 'Bed', value: '178' }, bag])

  await other.getByTestId('action:toggle-edit-clinical').click()
  await other.getByTestId('input:clinical_info').fill('Has a pacemaker')
  sandbox.faults.push({ pushes: [['patient-push', [{ patient_uid, level: 'REMOVED' }]]] })
  const told = other.getByText('What you wrote about Edith Marlowe was not saved')
  await expect(told).toContainText('Has a pacemaker')
})

test('unsaved changes of a card are kept when the page closes, and do not overwrite newer ones', async ({
  openAs,
  sandbox,
}) => {
  const patient_uid = uidOf('patient:edith-marlowe')
  const stored = sandbox.world.patients.get(patient_uid)!.card
  const page = await openAs('amelia', `${card('edith-marlowe')}/edit`)
  const name = (tab: Page) => tab.getByTestId('input:first_name')
  const write = async (tab: Page, line: string) => {
    await tab.getByTestId('input:clinical_info').press('End')
    await tab.getByTestId('input:clinical_info').pressSequentially(`\n${line}`)
    await tab.waitForTimeout(600)
  }
  await name(page).fill('Edie')
  // An incomplete date of birth does not delete the stored one.
  await page.getByTestId('input:day').fill('')
  await write(page, 'No sulfonamides')
  // Other tabs do not show unsaved changes while their tab is open.
  const other = await page.context().newPage()
  await other.goto(`${card('edith-marlowe')}/edit`)
  await expect(name(other)).toHaveValue('Edith')
  await page.close()
  const patientObj = { clinical_info: `${stored.clinical_info}\nPenicillin: anaphylaxis` }
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [['update-patient', { patient_uid, patientObj }]],
  })
  await other.reload()
  await expect(name(other)).toHaveValue('Edie')
  const save = () => other.getByTestId('patient-edit').locator('[type=submit]').click()
  await save()
  await expect(other.getByTestId('newer-clinical-info')).toContainText('Penicillin: anaphylaxis')
  await write(other, 'Penicillin: anaphylaxis')
  await save()
  await expect(other.getByTestId('patient-card')).toContainText('Edie Marlowe')
  expect(stored.clinical_info).toMatch(/No sulfonamides\nPenicillin: anaphylaxis$/)
  expect(stored.dob).toBe('1948-02-03')

  await other.getByTestId('action:toggle-edit-clinical').click()
  await write(other, 'Warfarin 5 mg')
  await other.reload()
  await expect(other.getByTestId('input:clinical_info')).toHaveValue(/\nWarfarin 5 mg$/)
  await other.getByTestId('action:save-clinical').click()
  await expect(other.getByTestId('input:clinical_info')).toHaveCount(0)
  await other.reload()
  await expect(other.getByTestId('patient-card')).toContainText('Warfarin 5 mg')
  await expect(other.getByTestId('input:clinical_info')).toHaveCount(0)
})

test('a user is told that their note was not added, also when they lose access to the card', async ({
  openAs,
  sandbox,
}) => {
  const patient_uid = uidOf('patient:mabel-thistlewood')
  const page = await openAs('dmitri', card('mabel-thistlewood'))
  const field = page.getByTestId('chat-input').locator('[contenteditable]').first()
  const told = page.getByText('What you wrote about Mabel Thistlewood was not saved')
  sandbox.faults.rule({ name: 'add-patient-note', error: 'The archive is closed', times: 1 })
  await field.fill('Potassium 6.9')
  await field.press('Enter')
  await expect(page.getByLabel('A note was not added')).toBeVisible()

  await field.fill('Still short of breath')
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [['patient-unsubscribe-kick', { patient_uid, user_uid: personUid('dmitri') }]],
  })
  await expect(told).toContainText('Still short of breath')
})

test('a voice note that is refused after its dialog was closed can be sent again', async ({
  openAs,
  sandbox,
}) => {
  const { logs } = sandbox.world.patients.get(uidOf('patient:harold-finchley'))!
  const page = await openAs('amelia', card('harold-finchley'))
  await page.context().grantPermissions(['microphone'])
  await page.getByTestId('action:record-audio').click()
  const record = page.getByTestId('action:record')
  await record.click()
  await expect(record).toHaveAccessibleName('Stop recording')
  await record.click()
  const upload = page.getByTestId('record-audio').getByTestId('action:upload')
  // The recording is also kept when a colleague locks the card for a while.
  const patient_uid = uidOf('patient:harold-finchley')
  const lock = (locked: boolean) => {
    sandbox.world.patients.get(patient_uid)!.card.locked = locked
    const requests = [['patient-add-tag', { patient_uid, tag: `${locked}` }]] as [never]
    return sandbox.faults.act({ as: personUid('amelia'), requests })
  }
  await lock(true)
  await expect(page.getByTestId('chat-input')).toHaveCount(0)
  await upload.click()
  await expect(page.getByText('This patient card takes no more notes')).toBeVisible()
  await lock(false)
  await expect(page.getByTestId('chat-input')).toHaveCount(1)

  const name = 'add-patient-voice-note'
  let isAsked = false
  sandbox.onRequest = (asked) => (isAsked ||= asked === name)
  sandbox.faults.rule({ name, delay: 1000, error: 'The archive is closed', times: 1 })
  await upload.click()
  await expect.poll(() => isAsked).toBe(true)
  await page.keyboard.press('Escape')
  await page.getByTestId('patient-list-item|Edith Marlowe').click()
  await expect(page.getByText('The voice note about Harold Finchley was not sent')).toBeVisible()
  await page.getByRole('button', { name: 'Send Again' }).click()
  await expect.poll(() => logs.filter(({ body }) => body.voiceNote)).toHaveLength(1)
})

test('two presses on a cross remove only one colleague from a card', async ({ openAs }) => {
  const page = await openAs('amelia', card('harold-finchley'))
  const cross = (name: string) => page.getByRole('button', { name: `Remove ${name}` })
  // The entries take no press for a moment after they have come.
  await expect(async () => {
    if (await cross('Tom Aldridge').count()) await cross('Tom Aldridge').dblclick({ delay: 50 })
    await expect(cross('Tom Aldridge')).toHaveCount(0, { timeout: 1000 })
  }).toPass()
  await expect(cross('Priya Nair')).toBeEnabled()
})

test('a second file can be removed before the answer for the first arrives', async ({ openAs, sandbox }) => {
  const { media } = sandbox.world.patients.get(uidOf('patient:harold-finchley'))!
  const page = await openAs('amelia', card('harold-finchley'))
  sandbox.faults.rule({ name: 'remove-patient-media', delay: 2000 })
  // The next file must not move under a second press, because the question does not name the file.
  const isNextHeld = await watchMove(page.locator('.patient-media ul'))
  for (const name of ['Chest film.jpg', 'ECG 0750.jpg']) {
    await page
      .locator('.patient-media')
      .getByRole('button', { name: `Remove ${name}` })
      .click()
    await answerPrompt(page, 'Yes')
  }
  await expect
    .poll(() => media.filter(({ removed }) => removed).map(({ name }) => name))
    .toEqual(['ECG 0750.jpg', 'Chest film.jpg'])
  expect(await isNextHeld()).toBe(true)
})

test('a locked card keeps its contents when its provider number changes', async ({ openAs, sandbox }) => {
  const ephraim = sandbox.world.patients.get(uidOf('patient:ephraim-costa-lindqvist'))!
  const page = await openAs('amelia', card('ephraim-costa-lindqvist'))
  await page.getByTestId('input:provider').selectOption('default')
  await expect.poll(() => ephraim.card.provider).toBeNull()
  expect(ephraim.card.clinical_info).toContain('Apixaban')
  await expect(page.getByText('Patient is locked')).toBeVisible()
  for (const id of ['action:edit-patient', 'action:toggle-edit-clinical', 'action:upload', 'chat-input'])
    await expect(page.getByTestId(id)).toHaveCount(0)
})

test('a mention gives a colleague access to the card, once the author has confirmed', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', card('edith-marlowe'))
  await page.getByTestId('action:toggle-edit-clinical').click()
  await page.getByTestId('input:clinical_info').fill('Half a sentence')
  const field = page.getByTestId('chat-input').locator('[contenteditable]').first()
  await field.click()
  await page.keyboard.type('Please look @Joseph')
  await page.getByTestId('action:mention|Joseph Mbeki').click()
  await field.press('Enter')
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText('Joseph Mbeki will have access to this card')
  // A second Enter or a held one does not confirm the question.
  await page.waitForTimeout(600)
  await page.keyboard.down('Enter')
  for (const key of ['Tab', 'Tab']) await page.keyboard.press(key)
  await expect(question.getByRole('button', { name: 'Yes' })).toBeFocused()
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await question.getByText('No').click()
  await expect(question).toHaveCount(0)
  await expect(field).toContainText('Please look')
  expect(sandbox.world.patients.get(uidOf('patient:edith-marlowe'))!.subs).toHaveLength(1)

  await field.press('Enter')
  await question.getByText('Yes').click()
  await expect(page.getByTestId('action:save-clinical')).toBeDisabled()
  await expect(page.getByTestId('input:clinical_info')).toHaveValue('Half a sentence')
  const joseph = await openAs('joseph', card('edith-marlowe'))
  await expect(joseph.getByTestId('note').first()).toContainText('Please look')
})

test('a user who opens another patient stays there, and errors about the first one have its name', async ({
  openAs,
  sandbox,
}) => {
  const percival = sandbox.world.patients.get(uidOf('patient:percival-okonjo'))!
  percival.case_keys = [`${uidOf('team:icu')}:9999`]
  sandbox.faults.rule({ name: 'get-case-objs', delay: 1500 })
  const page = await openAs('amelia', card('percival-okonjo'))
  const goOn = async () => {
    await page.getByTestId('patient-list-item|Harold Finchley').click()
    await expect(page.getByTestId('patient-card')).toContainText('Harold Finchley')
    await page.waitForTimeout(1700)
    await expect(page.getByTestId('patient-card')).toContainText('Harold Finchley')
  }
  await page.getByTestId('action:refer').click()
  await goOn()
  // A patient with an open case cannot be handed over, and the page says why.
  await page.getByTestId('action:handover').press('Enter')
  await expect(page.getByRole('alertdialog')).toContainText('You have a case open for this patient')
  await answerPrompt(page, 'OK')

  sandbox.faults.clear()
  await page.getByTestId('patient-list-item|Percival Okonjo').click()
  await page.getByTestId('action:refer').click()
  await page.getByTestId('action:open-picker').click()
  await pick(page, 'Joseph Mbeki')
  await page.getByTestId('user-picker').getByTestId('action:submit').click()
  sandbox.faults.rule({ name: 'refer-patient', delay: 1500, error: 'The registry is closed' })
  await page.getByTestId('patient-out').locator('[type=submit]').click()
  await goOn()
  await expect(page.getByText('Percival Okonjo: The registry is closed')).toBeVisible()
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

  test('a link to an old note finds it among many', async ({ openAs, sandbox }) => {
    const patient = sandbox.world.patients.get(uidOf('patient:harold-finchley'))!
    const wanted = patient.logs.find(({ user_uid }) => user_uid)!
    const user_uid = personUid('mei')
    for (let n = 0; n < 250; n++)
      addLog(sandbox.world, patient, user_uid, {
        log_level: 'is-note',
        user_uid,
        body: { note: `Round ${n}` },
      })
    const page = await openAs('amelia', `${card('harold-finchley')}#${wanted.log_id}`)
    const note = page.locator(`#note-${wanted.log_id}`)
    await expect(note).toBeInViewport()
    await page.getByTestId('action:tab:CARD').click()
    await expect(page.getByText('Patient Information')).toBeVisible()
  })
})

test('a shared card closes for colleagues when the organisation no longer shares it', async ({
  openAs,
  sandbox,
}) => {
  const patient_uid = uidOf('patient:harold-finchley')
  const org_uid = uidOf('org:harbourside')
  const share = (org_available: boolean) =>
    sandbox.faults.act({
      as: personUid('amelia'),
      requests: [['update-patient-org', { patient_uid, org_available }]],
    })
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [['update-patient-org', { patient_uid, org_uid }]],
  })
  await share(true)
  const page = await openAs('hana', `/orgs/${org_uid}/patients/${patient_uid}`)
  await expect(page.getByText('Finchley').first()).toBeVisible()
  sandbox.faults.rule({ name: 'get-patient', error: 'Busy', times: 1 })
  await share(false)
  await expect(page.getByTestId('patient-not-available')).toBeVisible()
  await expect(page.getByText('Finchley')).toHaveCount(0)
})
