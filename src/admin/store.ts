/** What the staff console keeps in the root store. */
export interface AdminStore {
  adminSearchResults: unknown[]
  adminSearchPayload: unknown
  /** The support account, or nothing. */
  adminHelpAccount: string | null
  adminBulkIntegrations: unknown[]
}
