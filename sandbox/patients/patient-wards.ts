import { uidOf } from '../uid'

/** Gives a place for a patient's card. */
export const ward = (label: string) => ({
  label,
  suburb: 'Harbourside',
  postcode: '2009',
  state: 'NSW',
  country_code: 'AU',
})

/** Allows the members of the hospital to open the card. */
export const shared = { org_uid: uidOf('org:harbourside'), org_available: true }
