import type { ValueChecks, RefusedIdentifier } from './identifier-errors'
import { identifierError, isValueMissing } from './identifier-errors'
import { describePattern, optionErrors } from './identifier-patterns'
import type { ExpandedIdentifier } from './identifiers'

/** An error that prevents a row of the editor from being saved, or a warning. */
export interface IdentifierProblem {
  message: string
  /** The field with the problem; undefined for the options. */
  field?: 'label' | 'value'
  isWarning?: boolean
}

interface Context {
  checks: ValueChecks
  /** What a missing required value is: nothing ("off"), a warning ("warn"), or by default an error. */
  required?: string
  serverErrors: RefusedIdentifier[]
}

/** Normalises a label, to find labels that look the same. */
const nameOf = ({ label }: ExpandedIdentifier) => label.trim().toLowerCase()

function problemOf(
  row: ExpandedIdentifier,
  rows: ExpandedIdentifier[],
  { checks, required, serverErrors }: Context,
): IdentifierProblem | undefined {
  const server = serverErrors.find(({ uid, message }) => uid === row.uid && message)?.message
  if (server) return { message: server, field: /label/i.test(server) ? 'label' : 'value' }

  const { pattern, minlength } = row.adv
  const validationDesc =
    row.adv.validationDesc || (pattern && (describePattern(row.adv) || 'Invalid Pattern')) || ''
  const valueError = (shortest?: number) =>
    identifierError(
      { ...row, required: false, adv: { ...row.adv, validationDesc, minlength: shortest } },
      checks,
    )
  const wrong = valueError()
  if (wrong) return { message: wrong, field: 'value' }
  const isMissing = row.required && required !== 'off' && isValueMissing(row)
  if (isMissing && required !== 'warn') return { message: 'Required field', field: 'value' }

  if (!nameOf(row)) return { message: 'Labels are required', field: 'label' }
  if (rows.some((other) => other !== row && nameOf(other) === nameOf(row)))
    return { message: 'Labels must be unique', field: 'label' }

  const tooShort = valueError(minlength)
  if (tooShort) return { message: tooShort, field: 'value' }
  const options = Object.values(optionErrors(row.adv))
  if (options.length) return { message: options.join(', ') }
  return isMissing ? { message: 'Required field', isWarning: true } : undefined
}

/** Gives the problems by the uid of the row. */
export const identifierProblems = (rows: ExpandedIdentifier[], context: Context) =>
  new Map(
    rows.flatMap((row) => {
      const problem = problemOf(row, rows, context)
      return problem ? [[row.uid, problem] as const] : []
    }),
  )
