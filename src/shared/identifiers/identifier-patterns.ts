/*
 * Builds patterns for text identifiers from a few sets of characters and reads them back. Only the
 * pattern is needed to find the preset again, so makePattern and presetOfPattern must agree on its
 * form. The descriptions and the checks of the options use the same default limits.
 */
import type { IdentifierOptions } from '@/core/records/identifiers'
import { TEXT_VALUE_MAXLENGTH } from './identifiers'

export interface PatternPreset {
  name: string
  /** The allowed characters, as part of a regular expression. */
  characters: string
}

export const patternPresets: PatternPreset[] = [
  { name: 'Number - Integer', characters: String.raw`\d` },
  { name: 'Letters Only', characters: '[a-zA-Z]' },
  { name: 'Letters Only - Lowercase', characters: '[a-z]' },
  { name: 'Letters Only - Uppercase', characters: '[A-Z]' },
]

type Limits = Pick<IdentifierOptions, 'minlength' | 'maxlength'>
const limitsOf = ({ minlength = 0, maxlength = TEXT_VALUE_MAXLENGTH }: Limits) => [minlength, maxlength]

/**
 * The array of limits turns into text with a comma, so 2 and 8 give ^\d{2,8}$ for integers.
 */
export const makePattern = ({ characters }: PatternPreset, limits: Limits): string =>
  `^${characters}{${limitsOf(limits)}}$`

/**
 * Skips the ^, the characters and the opening brace: for \d that is 4 characters, which leaves
 * 2,8}$ to test.
 */
export const presetOfPattern = (pattern = ''): PatternPreset | undefined =>
  patternPresets.find(
    ({ characters }) =>
      pattern.startsWith(`^${characters}{`) && /^-?\d+,-?\d+\}\$$/.test(pattern.slice(characters.length + 2)),
  )

/** Gives the default message for a value that does not fit. */
export function describePattern(options: IdentifierOptions): string {
  const [shortest, longest] = limitsOf(options)
  const preset = presetOfPattern(options.pattern)
  if (preset) return `${preset.name}, length ${shortest} - ${longest}`
  return !options.pattern && Number(shortest) > 0 ? `At least ${shortest} characters` : ''
}

/** Gives the errors of the options themselves. */
export function optionErrors({ pattern, ...limits }: IdentifierOptions): {
  minMaxLength?: string
  pattern?: string
} {
  const [shortest, longest] = limitsOf(limits).map(Number) as [number, number]
  let isPattern = true
  try {
    // Compiled only to see whether it throws; a missing pattern counts as valid.
    new RegExp(pattern ?? '')
  } catch {
    isPattern = false
  }
  // Spreading false adds no key, so options without errors give an empty object.
  return {
    ...(shortest > longest && { minMaxLength: 'minlength must be less than maxlength' }),
    ...(!isPattern && { pattern: 'pattern is not valid' }),
  }
}
