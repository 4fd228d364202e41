import { LookUp } from '../look-up'
import { perUser } from '../per-root'

/** Asks for single conversations, each with a request of its own. */
export const groupLookUp = perUser(
  (root) =>
    new LookUp((uids) =>
      Promise.all(
        uids.map((group_uid) =>
          root.getMyChatGroups({
            group_uid,
            ...(root.config.isGuestApp && { filters: { createdByUser: true } }),
          }),
        ),
      ),
    ),
)
