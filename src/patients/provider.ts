import type { PatientProvider } from '@/core/records/patients'
import type { Root } from '@/core/root'

interface ProviderChoice extends PatientProvider {
  mloc_uid: string
  text: string
}

/** The number and its place. Cards and logs hold providers with and without their own words for that. */
export const providerText = ({ text, provider_no, label }: PatientProvider): string =>
  text || [provider_no, label && `(${label})`].filter(Boolean).join(' ')

/** The user's places of work that have a provider number, each with what choices call it. */
export const providerLocations = (root: Root) =>
  root.userLocationsStore.flatMap((location) =>
    location.provider_no && location.mloc_uid
      ? {
          text: providerText(location),
          provider_no: location.provider_no,
          primary: !!location.primary,
          mloc_uid: location.mloc_uid,
        }
      : [],
  )

/** What can stand on a card: a number of the user's, or the one that is there, perhaps an earlier carer's. */
export function providerChoices(root: Root, present?: PatientProvider | null): ProviderChoice[] {
  const own = providerLocations(root)
  const mloc_uid = present?.mloc_uid
  if (!mloc_uid || own.some((location) => location.mloc_uid === mloc_uid)) return own
  return [{ ...present, mloc_uid, text: providerText(present) }, ...own]
}
