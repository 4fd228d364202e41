/*
 * Makes up patients and cases from random words and sends them through the methods of the root, so
 * that they pass the same way as other requests. `createMany` repeats such a creator one at a time
 * and counts the successes; a failed attempt does not stop the rest.
 */
import type { Envelope } from '@/core/protocol'
import type { Root } from '@/core/root'
import { wait } from '@/core/wait'

/** Data for the made-up patients and cases. */

const femaleNames =
  'Ada Amara Beatrix Carmen Dorothea Edith Farah Greta Hana Ingrid Josephine Keiko Leila Maud Nadia Olive Petra Rosalind Selma Winifred'
const maleNames =
  'Abel Bashir Casper Desmond Emil Felix Gustav Hiroshi Ivor Jonah Kofi Leopold Magnus Nathaniel Otto Pavel Quentin Rufus Silas Victor'
const lastNames =
  'Abbott Barros Carrow Dietrich Ellery Fairweather Garside Hollins Iversen Jankowski Kettle Lindqvist Marlowe Nakata Osei Pemberton Quill Rahimi Sandoval Thorne Underhill Vasquez Whitlock Yilmaz'
const placeholderWords =
  'lorem ipsum dolor sit amet consectetur adipiscing elit sed do eiusmod tempor incididunt ut labore et dolore magna aliqua enim minim veniam quis nostrud exercitation ullamco laboris nisi aliquip ex ea commodo consequat'

/**
 * Both ends are included: `between(2, 8)` adds 0 to 6 to 2. `oneOf` relies on this when it passes
 * the last index, and an empty list would give it undefined.
 */
const between = (least: number, most: number) => least + Math.floor(Math.random() * (most - least + 1))
export const oneOf = <T>(list: readonly T[]): T => list[between(0, list.length - 1)]!
const wordOf = (list: string) => oneOf(list.split(' '))
const words = (least: number, most: number) => {
  const text = Array.from({ length: between(least, most) }, () => wordOf(placeholderWords)).join(' ')
  return text.charAt(0).toUpperCase() + text.slice(1)
}

/**
 * In milliseconds, with a quarter of a day for leap years.
 */
const year = 365.25 * 24 * 60 * 60 * 1000

/**
 * The gender may be null; the first name then comes from both lists together, otherwise from the
 * matching one.
 */
export function createFakePatient(root: Root): Promise<Envelope> {
  const gender = oneOf([null, 'Male', 'Female'])
  const firstNames = { Male: maleNames, Female: femaleNames, any: `${maleNames} ${femaleNames}` }
  // In years, from one month up to just under 100, so that infants occur too and no date of birth
  // lies in the future.
  const age = 1 / 12 + Math.random() * (100 - 1 / 12)
  return root.createPatient({
    first_name: wordOf(firstNames[(gender ?? 'any') as keyof typeof firstNames]),
    last_name: wordOf(lastNames),
    dob: new Date(Date.now() - age * year).toISOString(),
    gender,
    clinical_info: `${words(20, 40)}.`,
  })
}

export const createFakeCase = (root: Root, team_uid: string): Promise<Envelope> =>
  root.teamCreateCase({
    subject: words(2, 8),
    message: words(2, 50),
    priority: oneOf(['NORMAL', 'HIGH', 'URGENT'] as const),
    team_uids: [team_uid],
    case_type: 'STANDARD',
  })

/** Makes `amount` attempts, a second apart, and gives how many succeeded. */
export async function createMany(amount: number, create: () => Promise<Envelope>): Promise<number> {
  let created = 0
  for (let attempt = 0; attempt < amount; attempt++) {
    // Skipped before the first attempt, so three attempts take two pauses.
    if (attempt) await wait(1000)
    // Turns a rejection into a reply with an error, so that both kinds of failure are logged below
    // and the loop goes on.
    const reply = await create().catch((error: unknown) => ({ error }))
    if (reply.error) console.error('No entry was created:', reply.error)
    else created++
  }
  return created
}
