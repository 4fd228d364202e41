/*
 * Checks lists of identifiers and stores them in the cases of a group. Both handlers run the same
 * check and answer with a refusal if it finds anything. The update first makes sure that the user
 * belongs to the cases, then merges or replaces the list, writes it to the cases, logs the
 * differences and pushes the cases. Nothing is changed before access and values have been checked.
 */
import { runInNewContext } from 'node:vm'
import type { MessageRequests } from '../../src/core/protocol/messages'
import type { Identifier, PhoneValue } from '../../src/core/records/identifiers'
import { casePeople, casesOf, logCase, pushCases } from './case-records'
import { noGroup } from '../messages/group-commands'
import type { Handlers, World } from '../world'

interface IdentifierProblem {
  uid: string
  message: string
}

/**
 * The shape of an object decides the test: with a `number` key it is a phone and needs that
 * number, otherwise it is a name and needs both parts. So { first_name: 'Ana', last_name: '' } is
 * still missing.
 */
const isMissing = (value: Identifier['value']) =>
  !value ||
  value === 'Incomplete' ||
  (typeof value === 'object' && !('number' in value ? value.number : value.first_name && value.last_name))

/**
 * Spaces, brackets and hyphens are dropped before the digits are counted: "(020) 555-0134" becomes
 * 0205550134, whose 10 digits pass if there is also a country code.
 */
const isPhone = ({ code, number }: PhoneValue) =>
  !!code && /^\+?\d{8,13}$/.test(number.replace(/[\s()-]/g, ''))

/**
 * Whether the text matches. Gives up after 200 ms, because a slow pattern would block the server, and accepts
 * the text.
 */
function fits(pattern: string, text: string): boolean {
  try {
    // Pattern and text go in as variables of the context, so quotes or backslashes in them need no
    // escaping. `test` also finds a match inside the text; a pattern for the whole text needs ^
    // and $.
    return runInNewContext('new RegExp(pattern).test(text)', { pattern, text }, { timeout: 200 })
  } catch {
    // An invalid pattern ends up here too, because the RegExp constructor throws.
    return true
  }
}

/**
 * Expects a value that `isMissing` has let through. Names, as objects without `number`, are
 * accepted as they are.
 */
function valueProblem({ value, type = 'text', adv = {} }: Identifier): string | undefined {
  if (typeof value === 'object' && value && 'number' in value)
    return isPhone(value) ? undefined : `${value.number} is not a valid phone number.`
  if (typeof value !== 'string') return undefined
  // Returns in either case, so length limits and `pattern` do not apply to dates.
  if (type.startsWith('date')) return Number.isNaN(Date.parse(value)) ? 'This is no date' : undefined
  // A value from the list is not finished here: it still has to pass the length and pattern checks
  // below.
  if (type.startsWith('select') && adv.options?.length && !adv.options.includes(value))
    return 'Please choose from the list'
  const { minlength = 0, maxlength = 250, pattern, validationDesc } = adv
  if (value.length < minlength || value.length > maxlength)
    return validationDesc || `Between ${minlength} and ${maxlength} characters`
  return pattern && !fits(pattern, value) ? validationDesc || 'This is not in the expected form' : undefined
}

/**
 * Gives what is wrong with a list of identifiers. Missing values are accepted if `required` is "off" or
 * "warn".
 */
export function identifierProblems(
  identifiers: Identifier[],
  { required }: { required?: unknown } = {},
): IdentifierProblem[] {
  // Labels are compared trimmed and in lower case, so "Ward" and " ward " are duplicates, and both
  // entries are reported.
  const labelOf = ({ label = '' }: Identifier) => label.trim().toLowerCase()
  const labels = identifiers.map(labelOf)
  return identifiers.flatMap((identifier) => {
    const label = labelOf(identifier)
    // "off" and "warn" only excuse missing values; a value that was entered is checked regardless.
    const isAsked = identifier.required && required !== 'off' && required !== 'warn'
    // The first fault found is the only one reported for an identifier. A missing value that is
    // not asked for gives a falsy result, which adds nothing to the list.
    const message = !label
      ? 'Labels are required'
      : labels.indexOf(label) !== labels.lastIndexOf(label)
        ? 'Labels must be unique'
        : !isMissing(identifier.value)
          ? valueProblem(identifier)
          : isAsked && 'Required field'
    return message ? [{ uid: identifier.uid ?? identifier.label ?? '', message }] : []
  })
}

const refuse = (errors: unknown) => ({
  error: 'Please fix errors',
  errors: errors as Record<string, unknown>,
})

/**
 * The label stands in for a missing uid. Renaming such an identifier therefore shows up as one
 * removed and one new entry.
 */
const uidOf = ({ uid, label }: Identifier) => uid ?? label

/** Gives the new, modified and removed identifiers for the log of the conversation. */
function changesBetween(before: Map<unknown, Identifier>, after: Map<unknown, Identifier>) {
  const missingIn = (others: Map<unknown, Identifier>, list: Map<unknown, Identifier>) =>
    [...list].flatMap(([uid, entry]) => (others.has(uid) ? [] : entry))
  // Only the values are compared, as JSON, because phones and names are objects. A changed label
  // alone is not listed here, and entries without a predecessor are left to `new`.
  const modified = [...after].flatMap(([uid, entry]) => {
    const known = before.get(uid)
    const isSame = !known || JSON.stringify(known.value) === JSON.stringify(entry.value)
    return isSame ? [] : { ...entry, prev: known.value, prevType: known.type }
  })
  return { new: missingIn(before, after), modified, removed: missingIn(after, before) }
}

export const identifiersHandlers = (
  world: World,
): Pick<Handlers<MessageRequests>, 'validate-identifiers' | 'chat-group-update-identifiers'> => ({
  'validate-identifiers': ({ identifiers, ...config }) => {
    const problems = identifierProblems(identifiers, config)
    return problems.length ? refuse(problems) : {}
  },

  // With `patch`, the answers of the user who was asked are merged into the list; otherwise the team's list
  // replaces it.
  'chat-group-update-identifiers': ({ group_uid, identifiers, identifiers_config = {} }, me) => {
    const cases = casesOf(world, group_uid)
    // The first case stands for all that share the group: the old list is read from it and the log
    // entry is written for it.
    const [one] = cases
    if (!one || !casePeople(world, group_uid).includes(me.uid)) return noGroup
    const { patch } = identifiers_config
    const problems = identifierProblems(identifiers, identifiers_config)
    if (problems.length) return refuse(patch ? { idsErrors: problems } : problems)

    const before = new Map(one.identifiers.map((entry) => [uidOf(entry), entry]))
    const given = new Map(identifiers.map((entry) => [uidOf(entry), entry]))
    // A given entry replaces the one with the same key but keeps its place, and unknown ones go to
    // the end: a, b merged with b', c gives a, b', c.
    const after = patch ? new Map([...before, ...given]) : given
    // Each case gets its own array, but the entries in it are the same objects, so changing one in
    // place would show in every case.
    for (const shared of cases) shared.identifiers = [...after.values()]
    const meta = { changes: changesBetween(before, after) }
    logCase(world, one, me.uid, 'IDENTIFIERS_UPDATED', 'updated the identifiers', { meta })
    pushCases(world, group_uid)
    return {}
  },
})
