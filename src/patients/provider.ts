import type { Root } from '@/core/root'

/** The user's places of work that have a provider number, each with what choices call it. */
export const providerLocations = (root: Root) =>
  root.userLocationsStore.flatMap((location) =>
    location.provider_no && location.mloc_uid
      ? {
          text: `${location.provider_no} (${location.label})`,
          provider_no: location.provider_no,
          primary: !!location.primary,
          mloc_uid: location.mloc_uid,
        }
      : [],
  )
