import { patientPrivacy } from './records/patients'

/** Replaces secrets and texts of users in traces and reports. */
export const SCRUBBED = 'SCRUBBED'

const secrets = [
  'password',
  'newPassword',
  'confirm',
  'secret',
  'recoveryCodes',
  'otp',
  'int_key',
  'endPointUrl',
  'ssoLink',
  'upgrade_link',
  'SAMLResponse',
]

/** What people write to each other and about patients. */
const writings = [
  'message',
  'logMessage',
  'subject',
  'subtext',
  'text',
  'title',
  'content',
  'description',
  'ideas',
  'note',
  'notes',
  'closing_note',
  'closing_notes',
  'comment',
  'otherReason',
  'summary',
  'searchText',
  'searchString',
  'tag',
  'tags',
  'patient_name',
  's_identifiers',
  'case_contact',
  'transient',
  'mobile_phone',
  'mobile_phone_obj',
]

const hidden = new Set([...secrets, ...writings])

const hiddenOfPatients = new Set(
  Object.entries(patientPrivacy).flatMap(([field, privacy]) => (privacy === 'hidden' ? field : [])),
)

/** These objects hold fields of a patient without the uid: a form, or the changes in a log entry. */
const patientParts = new Set(['patientObj', 'updated', 'details', 'previous'])

/** These hold records, ids or sometimes a plain text. */
const mixed = new Set(['data', 'body', 'details', 'logs'])

/** A uid or a case key. */
const id = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}(:\d+)?$/i

const scrubMixed = (value: unknown, name: string): unknown => {
  if (Array.isArray(value)) return value.map((item) => scrubMixed(item, name))
  return typeof value === 'string' && !id.test(value) ? SCRUBBED : scrub(value, name)
}

function scrubMember(owner: Record<string, unknown>, name: string, parent: string): unknown {
  const value = owner[name]
  if (value === null || value === undefined || typeof value === 'boolean') return value
  if (name === 'message' && owner.type === 'CASE_LOG') return value
  if (hidden.has(name) || /token$/i.test(name)) return SCRUBBED
  // Messages list changed identifiers in `changes`, with the old and new values.
  const holdsIdentifiers = /^(readonlyI|i)dentifiers$/.test(name) || parent === 'changes'
  if (Array.isArray(value) && holdsIdentifiers) return value.map(() => ({ label: SCRUBBED, value: SCRUBBED }))
  // Records of colleagues have the same fields, which are not hidden.
  const isPatient = 'patient_uid' in owner || patientParts.has(parent)
  if (isPatient && hiddenOfPatients.has(name)) return SCRUBBED
  if (mixed.has(name)) return scrubMixed(value, name)
  if (typeof value !== 'string') return scrub(value, name)
  const isFileName = name === 'name' && ('mime' in owner || 'file_uid' in owner || parent === 'filters')
  return isFileName || value.startsWith('data:') ? SCRUBBED : scrubLinks(value)
}

/** Hides every secret and every text about a patient, at any depth. Changes the value in place. */
export function scrub<T>(value: T, name = ''): T {
  if (Array.isArray(value)) {
    for (const item of value) scrub(item, name)
  } else if (value && typeof value === 'object') {
    const owner = value as Record<string, unknown>
    for (const member of Object.keys(owner)) owner[member] = scrubMember(owner, member, name)
  }
  return value
}

const codePaths = /(\/(?:register|reset-password|confirm-email|confirm-change-email)\/)[^/?#\s"']+/g
const queryValues = /([?&][\w-]+=)[^&#\s"')]*/g
/** Fragments that lead to a message carry no secret. */
const fragments = /(\/[^#\s"']*#)(?!\d+\b|force-scroll-to-bottom)[^\s"')]+/g

/** Hides the codes and tokens that the links and paths of a text carry. */
export function scrubLinks(text: string): string {
  // Most texts are no links and skip the slower expressions.
  if (!/[/?&]/.test(text)) return text
  const scrubbed = text.replace(codePaths, `$1${SCRUBBED}`).replace(queryValues, `$1${SCRUBBED}`)
  return text.includes('#') ? scrubbed.replace(fragments, `$1${SCRUBBED}`) : scrubbed
}
