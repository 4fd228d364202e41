import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { expect, rootOf, test } from './fixtures'

test('two people see each other’s changes to a message, a case and a patient', async ({
  openAs,
  sandbox,
}) => {
  const team_uid = uidOf('team:icu-outreach')
  const open = [...sandbox.world.cases.values()].find(
    (one) => one.team_uid === team_uid && one.state === 'OPEN' && !one.claimed_by,
  )!
  const { case_key, case_id } = open
  const group_uid = uidOf('group:ward-7b')
  const patient_uid = uidOf('patient:harold-finchley')

  const amelia = await rootOf(await openAs('amelia'))
  const priya = await rootOf(await openAs('priya'))
  const both = [amelia, priya]
  for (const root of both) {
    await expect.poll(() => root.evaluate((root) => root.wsReady('my-teams'))).toBe(true)
    await root.evaluate((root, uid) => void root.groupMessages(uid), group_uid)
    await root.evaluate((root, key) => void root.knownCase(key), case_key)
    await root.evaluate((root, uid) => void root.knownPatient(uid), patient_uid)
    await expect.poll(() => root.evaluate((root, key) => root.knownCase(key)._loadState, case_key)).toBe('OK')
    await expect
      .poll(() => root.evaluate((root, uid) => root.knownPatient(uid)._loadState, patient_uid))
      .toBe('OK')
  }

  await priya.evaluate((root, uid) => root.sendChat(uid, 'Dose is 0.5 mg'), group_uid)
  const lastSaid = (root: typeof amelia) =>
    root.evaluate((root, uid) => root.chatThreadMessageStore[uid]?.at(-1)?.body.message, group_uid)
  for (const root of both) await expect.poll(() => lastSaid(root)).toBe('Dose is 0.5 mg')

  await amelia.evaluate((root, [team, id]) => root.teamClaimCase(team, id), [team_uid, case_id!] as const)
  const claimer = (root: typeof amelia) =>
    root.evaluate((root, key) => root.knownUser(root.knownCase(key).claimed_by!).first_name, case_key)
  for (const root of both) await expect.poll(() => claimer(root)).toBe('Amelia')

  await amelia.evaluate((root, uid) => root.addPatientNote(uid, 'Keep upright'), patient_uid)
  const notes = (root: typeof amelia) =>
    root.evaluate(
      (root, uid) => root.knownPatient(uid).logs.filter((log) => log.body.note === 'Keep upright').length,
      patient_uid,
    )
  for (const root of both) await expect.poll(() => notes(root)).toBe(1)
})

test('an open page shows changes to a profile, a pinned file and the name of a patient', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', `/profile/${personUid('tom')}`)
  const { faults, world } = sandbox
  await expect(page.getByText('Medical Doctor').first()).toBeVisible()
  await faults.act({ as: personUid('tom'), requests: [['update-profile', { about: 'Now on 7B' }]] })
  await expect(page.getByText('Now on 7B')).toBeVisible()

  const context_id = uidOf('group:ward-7b')
  const sent = world.messages.get(context_id)!.flatMap(({ body }) => body.attachedMedia ?? [])
  await page.goto(`/messages/${context_id}/files`)
  const pinned = page.getByRole('button', { name: 'Pin', exact: true, pressed: true })
  await expect(page.getByRole('button', { name: 'Pin', exact: true, pressed: false }).first()).toBeVisible()
  const before = await pinned.count()
  const pin = { context_id, item_id: sent[0]!.file_uid!, item_type: 'file' as const }
  await faults.act({ as: personUid('tom'), requests: [['item-pin', pin]] })
  await expect(pinned).toHaveCount(before + 1)

  await page.goto(`/orgs/${uidOf('org:harbourside')}/patients`)
  const rows = page.getByTestId(/patient-item/)
  await expect(rows.first()).toBeVisible()
  const change = { patient_uid: uidOf('patient:percival-okonjo'), patientObj: { first_name: 'Percy' } }
  await faults.act({ as: personUid('amelia'), requests: [['update-patient', change]] })
  await expect(rows.first()).toContainText('Percy Okonjo')
})
