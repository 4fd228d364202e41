import { uidOf } from '../uid'

/** A place on a patient's card. */
export const ward = (label: string) => ({
  label,
  suburb: 'Harbourside',
  postcode: '2009',
  state: 'NSW',
  country_code: 'AU',
})

/** The members of the hospital may open the card. */
export const shared = { org_uid: uidOf('org:harbourside'), org_available: true }
