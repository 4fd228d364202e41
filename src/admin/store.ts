import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'

/** What the staff console keeps in the root store. */
export interface AdminStore {
  adminSearchResults: unknown[]
  adminSearchPayload: unknown
  /** The support account, or nothing. */
  adminHelpAccount: string | null
  adminBulkIntegrations: unknown[]

  /** Whether the user has one of the staff levels, separated by commas; without a list, any level. */
  isAdmin(levels?: string): boolean
}

export const adminRootMixin = rootMixin<AdminStore, MainRoot>()({
  loadedForUser: () => ({
    adminSearchResults: [],
    adminSearchPayload: null,
    adminHelpAccount: null,
    adminBulkIntegrations: [],
  }),

  methods: {
    isAdmin(levels) {
      const { auths = [], user_uid } = this.userObj
      if (!auths.length) return false
      if (!levels) return true
      return levels
        .split(',')
        .map((level) => level.trim())
        .some((level) =>
          level === 'ZOZI_HELP_USER' ? this.adminHelpAccount === user_uid : auths.includes(level),
        )
    },
  },
})
