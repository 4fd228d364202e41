import type { PatientProvider } from '@/core/records/patients'
import type { Root } from '@/core/root'

interface ProviderChoice extends PatientProvider {
  mloc_uid: string
  text: string
}

/** Gives the provider number with its location. Some records contain this text already. */
export const providerText = ({ text, provider_no, label }: PatientProvider): string =>
  text || [provider_no, label && `(${label})`].filter(Boolean).join(' ')

/** Gives the user's locations that have a provider number. */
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

/**
 * Gives the provider numbers to choose from: the user's own and the one on the card, which can be an earlier
 * carer's.
 */
export function providerChoices(root: Root, present?: PatientProvider | null): ProviderChoice[] {
  const own = providerLocations(root)
  const mloc_uid = present?.mloc_uid
  if (!mloc_uid || own.some((location) => location.mloc_uid === mloc_uid)) return own
  return [{ ...present, mloc_uid, text: providerText(present) }, ...own]
}
