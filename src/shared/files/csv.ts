import { formatDuration, formatter, makeDatetimeStringSimple } from '@/core/dates'
import { saveText } from './save-text'

/** A cell of a CSV table. `quoted` puts a text in quotes even where CSV doesn't need them. */
export type Cell = string | number | boolean | null | undefined | { quoted: unknown }

export interface Table {
  /** File name without ".csv". */
  name: string
  header: string[]
  rows: Cell[][]
}

/** Puts a value in quotes; null and undefined give an empty cell. */
export const quoted = (value: unknown): Cell => ((value ?? null) === null ? '' : { quoted: value })

const beginsLikeFormula = /^[=+\-@\t\r]/
/** A sign followed by digits without an operator is no formula. */
const numberOrPhone = /^[+-][\d\s().,]+$/

/**
 * Gives the text of a cell. Users can enter names and subjects that begin like a formula: an apostrophe makes
 * spreadsheets show them as text. Half surrogate pairs are replaced because `encodeURIComponent` throws on
 * them.
 */
function harmless(value: unknown): string {
  const text = String(value).replace(/\p{Surrogate}/gu, '\uFFFD')
  return beginsLikeFormula.test(text) && !numberOrPhone.test(text) ? `'${text}` : text
}

const inQuotes = (text: string) => `"${text.replaceAll('"', '""')}"`

function write(cell: Cell): string {
  if (cell === null || cell === undefined) return ''
  if (typeof cell === 'object') return inQuotes(harmless(cell.quoted))
  const text = harmless(cell)
  return /[",\r\n]/.test(text) ? inQuotes(text) : text
}

const line = (cells: Cell[]) => cells.map(write).join(',')

export const csvText = (header: string[], rows: Cell[][]): string =>
  `${line(header)}\n${rows.map(line).join('\n')}`

export const csvTime = formatter('yyyy/MM/dd HH:mm:ss')

/** Time between two timestamps; empty if there is no second one. */
export const csvDuration = (from: number, to: number | null | undefined): string =>
  to ? formatDuration(to - from) : ''

/** Time of the export, for the end of the file name. */
export const csvStamp = () => makeDatetimeStringSimple(Date.now())

/**
 * Saves a table on the device. Excel needs the byte order mark to read "µg" correctly; other programs may not
 * accept it.
 */
export const saveCsv = ({ name, header, rows }: Table, isForExcel = false): Promise<void> =>
  saveText((isForExcel ? '\uFEFF' : '') + csvText(header, rows), 'text/csv', `${name}.csv`)
