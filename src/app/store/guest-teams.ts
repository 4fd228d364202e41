import type { UserFeature } from '@/core/records/own-user'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'

export interface GuestTeamsStore {
  /** The right to open teams to people without an account. */
  readonly guestTeamsAccess: UserFeature | undefined
}

export const guestTeamsAccessMixin = rootMixin<GuestTeamsStore, MainRoot>()({
  computed: {
    guestTeamsAccess() {
      return this.userObj.features?.find(({ identifier }) => identifier === 'GUEST_TEAMS')
    },
  },
})
