// @vitest-environment node
import { afterEach, beforeEach, expect, test } from 'vitest'
import { outboundTokenOf } from './guests'
import { personUid } from '../account/people'
import type { Sandbox } from '../server'
import { startSandbox } from '../server'
import { uidOf } from '../uid'

const respiratory = uidOf('team:respiratory')

let sandbox: Sandbox

beforeEach(async () => {
  sandbox = await startSandbox({ port: 0, quiet: true })
})
afterEach(() => sandbox.close())

async function call(path: string, body?: object, token = '') {
  const answer = await fetch(`http://localhost:${sandbox.port}/api/${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'x-auth-token': token },
    body: body && JSON.stringify(body),
  })
  return { status: answer.status, ...(await answer.json()) }
}
const asGuest = (email: string, more = {}) =>
  call('register-guest', {
    auth: { type: 'email_password', email },
    meta: {},
    from: { team_uid: respiratory },
    ...more,
  })
const enter = (user_uid: string, otp: string) => call('guest-login-validate-otp', { user_uid, otp })

test('a new guest signs in with the code and writes to a team, which replies and asks for details', async () => {
  const { data: sent } = await asGuest('joan@burnside.example', { first_name: 'Joan' })
  expect(await enter(sent.user_uid, '111111')).toMatchObject({
    status: 400,
    errors: { otp: expect.any(String) },
  })
  const { data: session } = await enter(sent.user_uid, '123456')
  expect(session).toMatchObject({ is_guest: true, first_name: 'Joan', token: expect.any(String) })

  const form = {
    subject: 'Oxygen for a flight',
    team_uids: [respiratory],
    case_type: 'GUEST_INBOUND' as const,
  }
  const [reply] = await sandbox.faults.act({ as: session.user_uid, requests: [['team-create-case', form]] })
  const { group_uid, case_id } = (reply as { data: { group_uid: string; case_id: number }[] }).data[0]!
  expect(sandbox.world.messages.get(group_uid)!.at(-1)!.body).toMatchObject({ fromTeam: respiratory })
  const { actionables } = sandbox.world.cases.get(`${respiratory}:${case_id}`)!
  expect(actionables).toMatchObject([{ user_uid: session.user_uid, label: 'ASK_IDENTIFIERS' }])
})

test('a code expires, and the number of attempts is limited', async () => {
  const ruth = personUid('ruth')
  await asGuest('ruth.ellery@eastgate.example')
  sandbox.world.passcodes.get(ruth)!.sentAt = 0
  expect((await enter(ruth, '123456')).errors.otp).toContain('code has expired')
  await asGuest('ruth.ellery@eastgate.example')
  for (let attempt = 0; attempt < 5; attempt++) await enter(ruth, '000000')
  expect(await enter(ruth, '000000')).toMatchObject({ status: 429, errors: { attemptLimit: true } })
})

test('the link to a sent case shows a masked address and opens for its guest only', async () => {
  const one = [...sandbox.world.cases.values()].find(({ guest_uid }) => guest_uid === personUid('neil'))!
  const { data: team } = await call(`guest-team-public/${one.team_uid}/${one.group_uid}`)
  expect(team).toMatchObject({
    _caseType: 'GUEST_OUTBOUND',
    caseContact: { email: expect.stringContaining('•') },
  })

  const guest_outbound_token = outboundTokenOf(one)
  await asGuest(team.caseContact.email, { guest_outbound_token })
  const { data } = await enter(personUid('neil'), '123456')
  const check = (token?: string) =>
    call(`guest-validate-outbound-token/${guest_outbound_token}`, undefined, token)
  expect(await check(data.token)).toMatchObject({ guest_case_link: `/chat/${one.team_uid}/${one.group_uid}` })
  expect(await check()).toMatchObject({ status: 403 })
})

test('each region has its own accounts', async () => {
  const american = await startSandbox({ port: 0, quiet: true, region: 'US' })
  const { data } = await call(`guest-team-public/${uidOf('team:pulmonary-clinic')}/new`)
  expect(data).toMatchObject({ region: 'US', name: 'Pulmonary Clinic' })
  expect(await asGuest('a@b.example', { from: { team_uid: data.team_uid } })).toMatchObject({ status: 400 })
  const signIn = async ({ port }: Sandbox) => {
    const form = { email: 'dana@zozi.example', password: 'harbourside' }
    return (await fetch(`http://localhost:${port}/api/login`, { method: 'POST', body: JSON.stringify(form) }))
      .status
  }
  expect([await signIn(sandbox), await signIn(american)]).toEqual([401, 200])
  await american.close()
})
