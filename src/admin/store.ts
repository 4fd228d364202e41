import type { PushHandlers } from '@/core/protocol'
import type { AdminIntegration, AdminPushes } from '@/core/protocol/admin'
import type { MainRoot } from '@/core/root'
import { stayAt } from '@/core/per-root'
import { insist } from '@/core/persevere'
import { rootMixin } from '@/core/root-mixin'

/** The part of the staff console's data that is in the root store. */
export interface AdminStore extends PushHandlers<AdminPushes> {
  /** The uid of the help account, or null. */
  adminHelpAccount: string | null
  /** The integrations that the last run for a whole organisation has added. */
  adminBulkIntegrations: AdminIntegration[]
  /** The uids of guests who were invited to a full account. */
  adminSentGuestUpgrades: string[]

  /** Whether the user has one of these comma-separated staff levels; without `levels`, any level. */
  isAdmin(levels?: string): boolean
}

export const adminRootMixin = rootMixin<AdminStore, MainRoot>()({
  ofUser: () => ({ adminHelpAccount: null, adminBulkIntegrations: [] }),
  ofPage: () => ({ adminSentGuestUpgrades: [] }),

  created() {
    const load = async () => {
      if (this.adminHelpAccount || !this.userObj.token) return true
      const { data, error } = await this.wsApi('admin-get-help-account')
      if (this.userObj.token) this.adminHelpAccount = data?.user_uid ?? null
      return !error
    }
    this.when(this, 'connected', () => insist(load, stayAt(this)))
  },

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

    'on-new-admin-bulk-integrations'(made) {
      this.adminBulkIntegrations = [made].flat()
    },

    'on-sent-guest-upgrade-user-uids'({ sentUserUids }) {
      if (sentUserUids) this.adminSentGuestUpgrades = sentUserUids
    },
  },
})
