/*
 * Builds the fixed suburbs and workplaces as plain constants when the module loads. A suburb is
 * made first, and `newPlace` then copies its address into a place of work. Ids are derived with
 * `uidOf` from prefixed keys, so whoever knows a postcode or a place's short name can work out its
 * id. The region is separate from this and is read from the world at each call.
 */
import type { MedicalLocation } from '../src/core/protocol/lookups'
import { uidOf } from './uid'
import type { World } from './world'

/** Gives the region that this server serves. */
export const hereIs = ({ region = 'AU' }: World) => region

/**
 * The id comes from the postcode alone, so two suburbs with one postcode would share an id
 * although their labels differ. The defaults suit New South Wales.
 */
const suburb = (name: string, postcode: string, state = 'NSW', country_code = 'AU') => ({
  id: uidOf(`suburb:${postcode}`),
  label: `${name}, ${postcode}`,
  suburb: name,
  postcode,
  state,
  country_code,
})

export const harbourside = suburb('Harbourside', '2060')
const northside = suburb('Northside', '2065')
const eastgate = suburb('Eastgate', '2024')
const millbrook = suburb('Millbrook', '2118')
const wattleCreek = suburb('Wattle Creek', '2570')
const birchgrove = suburb('Birchgrove', '2041')
const saltwaterBay = suburb('Saltwater Bay', '2107')

export const suburbs = [
  harbourside,
  northside,
  eastgate,
  millbrook,
  wattleCreek,
  birchgrove,
  saltwaterBay,
  suburb('Harbourside Heights', '2061'),
  suburb('Millbrook South', '2119'),
  suburb('Ironbark Ridge', '2155'),
  suburb("Fisher's Point", '2259'),
]

/**
 * Stays out of `suburbs`, which therefore holds Australian entries only.
 */
const lakeview = suburb('Lakeview', '60613', 'IL', 'US')

/**
 * Drops the suburb's `id` and replaces its label. `label` must follow the spread: for 'eastgate',
 * "Eastgate, 2024" would otherwise win over "Eastgate Community Clinic".
 */
export const newPlace = (name: string, label: string, { id: _, ...where }: (typeof suburbs)[number]) => ({
  ...where,
  label,
  mloc_uid: uidOf(`place:${name}`),
})

/** Places of work. An organisation has the same name as its main place. */
export const places = {
  harbourside: newPlace('harbourside', 'Harbourside Hospital', harbourside),
  'dialysis-centre': newPlace('dialysis-centre', 'Harbourside Dialysis Centre', harbourside),
  'chest-clinic': newPlace('chest-clinic', 'Chest Clinic', harbourside),
  'northside-imaging': newPlace('northside-imaging', 'Northside Imaging', northside),
  'family-practice': newPlace('family-practice', 'Northside Family Practice', northside),
  eastgate: newPlace('eastgate', 'Eastgate Community Clinic', eastgate),
  'aged-care': newPlace('aged-care', 'Millbrook Aged Care', millbrook),
  'wattle-creek': newPlace('wattle-creek', 'Wattle Creek District Hospital', wattleCreek),
  bayview: newPlace('bayview', 'Bayview Community Health', saltwaterBay),
  bayside: newPlace('bayside', 'Bayside Dialysis', saltwaterBay),
  burnside: newPlace('burnside', 'Burnside General Practice', birchgrove),
  hillside: newPlace('hillside', 'Hillside Rehabilitation', wattleCreek),
  lakeside: newPlace('lakeside', 'Lakeside Hand Clinic', millbrook),
  southside: newPlace('southside', 'Southside Community Nursing', eastgate),
  woodside: newPlace('woodside', 'Woodside Hospice', wattleCreek),
  'coastal-pathology': newPlace('coastal-pathology', 'Coastal Pathology', saltwaterBay),
  zozi: newPlace('zozi', 'Zozi', birchgrove),
  lakeview: newPlace('lakeview', 'Lakeview Medical Center', lakeview),
} satisfies Record<string, MedicalLocation>

/**
 * `satisfies` keeps the literal keys of `places`, so this is a union of names and a misspelt one
 * fails to compile.
 */
export type PlaceName = keyof typeof places
