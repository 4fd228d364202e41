import { v4 as makeUuid } from 'uuid'
import { isPlainObj } from '@/core/list'
import type { Identifier, IdentifierOptions, IdentifierValue } from '@/core/records/identifiers'

/**
 * Identifiers exist in two forms: compact, as they are stored and sent, and expanded, with all fields, for
 * editors. The functions of this file do not change their arguments.
 */
export interface ExpandedIdentifier extends Identifier {
  uid: string
  label: string
  value: IdentifierValue
  type: string
  desc: string
  required: boolean
  autoask: boolean
  adv: IdentifierOptions
  /** "Unknown" for a type that is not offered. */
  _typeName: string
}

/** A preset type with its own name. Its other fields are the initial values of an identifier. */
export interface IdentifierPreset extends Identifier {
  type: string
  /** Only one identifier of a list may be of this type. */
  single?: boolean
}

export interface IdentifierType extends IdentifierPreset {
  name: string
  custom?: boolean
  /** Can't be chosen again. */
  used?: boolean
  /** The type is not on offer, but an identifier of the list has it. */
  _notInTypes?: boolean
}

/** How the phone fields of a form choose their country. */
export interface PhoneConfig {
  /** Without it, an optional phone number cannot stay empty. */
  defaultCountry?: string
  allowedCodes?: string[]
  alwaysModal?: boolean
}

/** By type, in the order in which editors list them. */
export type IdentifierTypes = Map<string, IdentifierType>

export const LABEL_MAXLENGTH = 250
export const TEXT_VALUE_MAXLENGTH = 250
export const DESC_MAXLENGTH = 110

/** The value of a date that is only partly filled in. */
export const DATE_INCOMPLETE_VALUE = 'Incomplete'

export const BASIC_TYPES: IdentifierType[] = [
  { type: 'text', name: 'Text' },
  { type: 'date', name: 'Date' },
  { type: 'phone', name: 'Phone' },
]
export const BASIC_TYPE_SELECT: IdentifierType = { type: 'select', name: 'Option List' }

export const IDENTIFIER_DEFAULT_PROPS = {
  label: '',
  value: '',
  type: 'text',
  desc: '',
  required: false,
  autoask: false,
}

/** What the parent of an editor allows. */
export const CAPABILITY_MOVE = 'move'
export const CAPABILITY_ASK = 'ask'
export const CAPABILITY_SET_ASK_AUTO = 'ask:auto'
export const CAPABILITY_EDIT_ADV_OPTIONS = 'adv:edit'
export const CAPABILITY_ONLY_VALUES = 'only:values'

const defaultOptions = {
  text: { minlength: 0, maxlength: TEXT_VALUE_MAXLENGTH, pattern: '', validationDesc: '' },
  date: { range: null, rangeType: null },
  select: { options: [] },
  phone: {},
  name: {},
} satisfies Record<string, IdentifierOptions>

export type IdentifierBase = keyof typeof defaultOptions
const bases = Object.keys(defaultOptions) as IdentifierBase[]

/** Gives the kind of value and field of an identifier type. */
export const identifierBase = (type = 'text'): IdentifierBase =>
  bases.find((base) => type.startsWith(base)) ?? 'text'

const nameOfType = (type: string): string | undefined =>
  type.split(':')[1] || (type === 'select' ? BASIC_TYPE_SELECT.name : undefined)

export const idfUid = (): string => makeUuid().slice(0, 8)

/** Gives all types for an editor: those on offer, and those of existing identifiers. */
export function makeTypesMap(
  presets?: IdentifierPreset[] | null,
  identifiers?: Identifier[] | null,
  withSelect = false,
): IdentifierTypes {
  const usedTypes = new Set((identifiers ?? []).map(({ type }) => type || 'text'))
  const types: IdentifierTypes = new Map()

  for (const preset of presets ?? []) {
    const { type, single } = preset
    const name = bases.some((base) => type.startsWith(base)) && nameOfType(type)
    if (name) types.set(type, { ...preset, name, custom: true, used: !!single && usedTypes.has(type) })
  }
  for (const basic of [...(withSelect ? [BASIC_TYPE_SELECT] : []), ...BASIC_TYPES])
    types.set(basic.type, basic)
  for (const type of usedTypes) {
    const name = nameOfType(type)
    if (name && !types.has(type)) types.set(type, { _notInTypes: true, type, name, custom: true, used: true })
  }
  return types
}

const isEmptyList = (value: unknown) => Array.isArray(value) && !value.length

export function expandIdentifierAdv(
  options: IdentifierOptions = {},
  typeObj?: IdentifierType,
): IdentifierOptions {
  if (!typeObj?.type) throw new Error('requires typeObj')
  const base = identifierBase(typeObj.type)
  const given = Object.keys(options).length ? options : typeObj.adv
  if (typeObj.adv?.none || base === 'phone') return { none: true }

  const defaults: IdentifierOptions = defaultOptions[base]
  const adv: IdentifierOptions = { ...defaults, ...given }
  if (base === 'date' && !Array.isArray(adv.range)) adv.range = null
  if (base === 'select' && !Array.isArray(adv.options)) adv.options = []
  adv.locked = Array.isArray(adv.locked) ? adv.locked : []
  adv._type = typeObj.type
  adv._hasErrors = !!adv._hasErrors

  const foreign = bases
    .filter((other) => other !== base)
    .flatMap((other) => Object.keys(defaultOptions[other]))
  for (const option of foreign) delete adv[option as keyof IdentifierOptions]
  if (base !== 'name') delete adv.none
  return adv
}

export function compactIdentifierAdv(options?: IdentifierOptions): IdentifierOptions | undefined {
  if (!options || options.none) return undefined
  return Object.fromEntries(
    Object.entries(options).filter(
      ([option, value]) =>
        value &&
        !option.startsWith('_') &&
        !isEmptyList(value) &&
        !(option === 'maxlength' && value === TEXT_VALUE_MAXLENGTH),
    ),
  )
}

function expandValue(value: unknown, type: string): IdentifierValue {
  const base = identifierBase(type)
  const parts = isPlainObj(value) ? (value as Record<string, string | undefined>) : {}
  if (base === 'phone') return { code: parts.code ?? null, number: parts.number ?? '' }
  if (base === 'name') return { first_name: parts.first_name ?? '', last_name: parts.last_name ?? '' }
  return typeof value === 'object' ? '' : (value as string)
}

function expandOptions(adv: IdentifierOptions | undefined, typeObj?: IdentifierType): IdentifierOptions {
  try {
    return expandIdentifierAdv(adv, typeObj)
  } catch (failure) {
    console.warn('An identifier of an unknown type has no options:', failure)
    return { none: true }
  }
}

export function expandIdentifier(identifier: Identifier = {}, types?: IdentifierTypes): ExpandedIdentifier {
  if (!(types instanceof Map)) throw new Error('typesMap required')
  const whole = { ...IDENTIFIER_DEFAULT_PROPS, ...identifier }
  const type = whole.type || 'text'
  return {
    ...whole,
    ...(type === 'name:Name - Patient' && { prefill: !!identifier.prefill }),
    uid: identifier.uid || idfUid(),
    type,
    value: expandValue(whole.value ?? '', type),
    _typeName: types.get(type)?.name ?? 'Unknown',
    adv: expandOptions(identifier.adv, types.get(type)),
  }
}

export const expandIdentifiers = (
  identifiers: Identifier[] = [],
  types?: IdentifierTypes,
): ExpandedIdentifier[] => identifiers.map((identifier) => expandIdentifier(identifier, types))

const isEmpty = (value: unknown) =>
  !value || isEmptyList(value) || (isPlainObj(value) && !Object.keys(value).length)

export function compactIdentifier(identifier: Identifier): Identifier {
  const adv = compactIdentifierAdv(identifier.adv)
  const { type, value } = identifier
  const isPlainText = type === 'text' && typeof value === 'string'
  const whole: Identifier = {
    ...identifier,
    adv,
    value: isPlainText ? value.slice(0, adv?.maxlength ?? TEXT_VALUE_MAXLENGTH) : value,
  }
  return Object.fromEntries(
    Object.entries(whole).filter(
      ([field, content]) =>
        !isEmpty(content) && !field.startsWith('_') && !(field === 'type' && content === 'text'),
    ),
  )
}

export const compactIdentifiers = (identifiers: Identifier[] = []): Identifier[] =>
  identifiers.map(compactIdentifier)
