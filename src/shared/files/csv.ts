import { formatDuration, formatter, makeDatetimeStringSimple } from '@/core/dates'
import { saveText } from './save-text'

/** A cell of a table that people open in a spreadsheet: `quoted` wraps a text in quotes even where it could do without. */
export type Cell = string | number | boolean | null | undefined | { quoted: unknown }

export interface Table {
  /** Of the file, without ".csv". */
  name: string
  header: string[]
  rows: Cell[][]
}

/** A text in quotes; nothing stays an empty cell. */
export const quoted = (value: unknown): Cell => ((value ?? null) === null ? '' : { quoted: value })

const beginsLikeFormula = /^[=+\-@\t\r]/
/** Without an operator between the figures there is nothing to calculate. */
const numberOrPhone = /^[+-][\d\s().,]+$/

/**
 * A text as the spreadsheet has to show it. Anybody may write a name or a subject that begins like a formula:
 * an apostrophe keeps it a text. A text that was cut within an emoji could not be written into an address.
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

/** How long it took from one time to a later one, if that has come. */
export const csvDuration = (from: number, to: number | null | undefined): string =>
  to ? formatDuration(to - from) : ''

/** The moment of the export, at the end of its file's name. */
export const csvStamp = () => makeDatetimeStringSimple(Date.now())

/** Saves a table on the device. Without a mark at its beginning, Excel reads "µg" as "Âµg"; other programs trip over it. */
export const saveCsv = ({ name, header, rows }: Table, isForExcel = false): Promise<void> =>
  saveText((isForExcel ? '\uFEFF' : '') + csvText(header, rows), 'text/csv', `${name}.csv`)
