/*
 * Checks what the shared event tracer keeps of a payload and how many traces it holds. Most cases
 * go through one helper that records a payload and reads back the newest trace, so copying and
 * scrubbing are tested together. The tracer is shared by these tests, so the last one restarts it
 * before counting.
 */
import { describe, expect, it } from 'vitest'
import { eventTracerBeforeEnabled, messagePayloadTracer, useEventTracer } from './event-tracer'
import { scrubLinks } from './scrub'

const uid = '0b4f6a52-1d0e-4c8e-9a75-3d1f5ad0c111'

/**
 * Needs no call to `init`, because loading the tracer's module already starts the shared tracer.
 */
const traced = (event: string, payload: unknown) => {
  const tracer = useEventTracer()
  tracer.trace(event, payload)
  return tracer.traces.at(-1)!.payload
}

describe('a trace', () => {
  // Marks the values that must be hidden, so one search of the serialised payload finds a leak at
  // any depth.
  const text = 'hidden'
  const note = { log_id: 1, log_level: 'is-note', body: { note: text } }
  const message = { msg_id: 7, body: { message: text, meta: { reply: { msg_id: 1, message: text } } } }
  const card = {
    ...{ first_name: text, last_name: text, dob: text, gender: text, patient_id: text },
    ...{ address_street: text, suburbPostcode: { label: text }, medicalLocation: { suburb: text } },
    ...{ clinical_info: text, clinical_properties: { allergies: text }, contact_phone: text },
  }
  const patient = { patient_uid: uid, ...card }
  const file = { file_uid: uid, name: text, mime: 'image/png' }

  // The rows leave out the prefix `yarv:`, which the test adds. With it, a bare list such as the
  // patients' tags reaches `scrub` under the key `data`.
  it.each<[event: string, payload: unknown]>([
    ['send:logout', text],
    ['send:expire-sessions', [text]],
    ['onmessage:sessions-expired', [text]],
    ['response:my-sessions', { data: [{ token: text }] }],
    ['send:change-password', { password: text, newPassword: text }],
    ['response:user-create-mfa-device', { data: { secret: text }, recoveryCodes: [text] }],
    ['response:user-mfa-qr-code', { data: `<svg>${text}</svg>` }],
    ['response:org-get-ad-provisioning-token', { sso_provisioning_token: text }],
    ['send:user-put-user-attr', { key: 'regoInitData', value: { path: `/reset-password/${text}` } }],
    ['onmessage:new-chat-message', { ...message, history: [message] }],
    ['send:edit-chat-message', { group_uid: uid, msg_id: 7, body: text }],
    ['response:my-chat-groups', { data: [{ last_chats: [message] }], cases: [{ subject: text }] }],
    ['onmessage:updated-team-message', { body: { type: 'NEW_CASE', case: { message: text } } }],
    ['onmessage:new-chat-message', { body: { type: 'IDENTIFIERS_UPDATED', logs: [text, { text }] } }],
    [
      'onmessage:new-chat-message',
      { body: { meta: { changes: { modified: [{ label: 'MRN', value: text, prev: { number: text } }] } } } },
    ],
    ['send:send-chat-media', { media: { note: text, files: [file] } }],
    ['onmessage:patient-push', [{ ...patient, logs: [note] }]],
    ['send:create-patient', card],
    ['send:update-patient', { patient_uid: uid, patientObj: card }],
    ['response:get-patient-logs', { data: [{ body: { details: card, previous: card } }] }],
    ['response:search', { data: [{ result: { patient_uid: uid, patient_name: text } }] }],
    ['send:refer-patient', { referralObj: { notes: text } }],
    [
      'response:get-case-objs',
      { data: [{ case_key: uid, case_contact: { first_name: text, email: text } }] },
    ],
    ['send:team-create-case', { transient: { first_name: text, email: text } }],
    ['send:team-change-case-state', { meta: { closing_note: text } }],
    ['onmessage:org-post-push', { subject: text, body: { content: text }, attached: [file] }],
    ['onmessage:direct-notify', { title: text, body: text, data: { team_uid: uid } }],
    ['response:my-patients-tags', [text]],
    ['response:chat-history', { data: text }],
  ])('contains no secrets and no texts of users: %s', (event, payload) => {
    expect(JSON.stringify(traced(`yarv:${event}`, payload))).not.toContain(text)
  })

  it('keeps all other fields in place', () => {
    const device = { push_subscription: { endpoint: 'https://push.test/1' }, device: { name: 'Ward phone' } }
    expect(traced('yarv:send:push-register', { ...device, token: 'x' })).toEqual({
      ...device,
      token: 'SCRUBBED',
    })
    expect(traced('yarv:send:get-contact-objs', [uid])).toEqual([uid])
    // `first_name` is hidden for a patient or a case contact but stays for a colleague, so the key
    // alone cannot decide.
    const colleague = { user_uid: uid, first_name: 'Tom', location: { suburb: 'Parkville' } }
    expect(traced('yarv:response:get-contact-objs', { data: [colleague] })).toEqual({ data: [colleague] })
    // The outer `message` is replaced, while the one in a `CASE_LOG` body stays.
    const log = { type: 'CASE_LOG', message: 'claimed' }
    expect(traced('yarv:onmessage:new-chat-message', { message: 'x', body: log })).toEqual({
      message: 'SCRUBBED',
      body: log,
    })
    // Lists keep their length: one identifier stays one record, and an empty list stays empty.
    const identifiers = [{ label: 'MRN', value: '1' }]
    expect(traced('yarv:send:create-patient', { identifiers, readonlyIdentifiers: [] })).toEqual({
      identifiers: [{ label: 'SCRUBBED', value: 'SCRUBBED' }],
      readonlyIdentifiers: [],
    })
  })

  it('does not change the traced record, and says so if it cannot be copied', () => {
    // The scrubber overwrites fields in place, so the caller's message would change if the tracer
    // did not copy it first.
    const chat = { message: 'Bed 4 is ready' }
    traced('yarv:send:send-chat-message', chat)
    expect(chat.message).toBe('Bed 4 is ready')
    // A record that contains itself makes `JSON.stringify` throw; the tracer then stores a fixed
    // text and the caller sees no error.
    const circle: { self?: object } = {}
    circle.self = circle
    expect(traced('routeless', circle)).toBe('!!! failed to copy payload')
  })
})

// Query values are replaced but their names stay. A fragment is hidden after `/chat/1/new` yet
// kept after `/messages/1`.
it.each([
  ['/register/abc?x=1', '/register/SCRUBBED?x=SCRUBBED'],
  ['/external-login?token=abc&user_uid=1', '/external-login?token=SCRUBBED&user_uid=SCRUBBED'],
  ['https://zozi.test/chat/1/new#abc', 'https://zozi.test/chat/1/new#SCRUBBED'],
  ['/messages/1#42', '/messages/1#42'],
  ['Redirected from "/confirm-email/abc" to "/"', 'Redirected from "/confirm-email/SCRUBBED" to "/"'],
])('hides the codes of %s', (link, scrubbed) => expect(scrubLinks(link)).toBe(scrubbed))

it('keeps only the last traces', () => {
  eventTracerBeforeEnabled()
  const tracer = useEventTracer()
  // Records 71 events. At the last one the list already holds 70, so `event 0` is shifted out and
  // `event 1` becomes the oldest.
  for (let i = 0; i <= 70; i++) tracer.trace(`event ${i}`)
  expect(tracer.traces).toHaveLength(70)
  expect(tracer.dump()[0]).toMatchObject({ event: 'event 1', meta: { beforeEnabled: true } })
  expect(tracer.dump()).toEqual([])

  // Without `init` a new tracer has no options, and `trace` returns at once.
  const idle = messagePayloadTracer()
  idle.trace('ignored')
  expect(idle.dump()).toEqual([])
})
