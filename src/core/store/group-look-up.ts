import { LookUp, refusedAmong } from '../look-up'
import { perUser } from '../per-root'

/** Asks for single conversations, each with a request of its own. */
export const groupLookUp = perUser(
  (root) =>
    new LookUp(root, (uids) =>
      refusedAmong(uids, async (group_uid) => {
        const filters = root.config.isGuestApp && { filters: { createdByUser: true } }
        const { error } = await root.getMyChatGroups({ group_uid, ...filters })
        return !error
      }),
    ),
)
