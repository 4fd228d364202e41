import { LookUp } from '../look-up'
import { perRoot } from '../per-root'

/** Asks for single conversations, each with a request of its own. */
export const groupLookUp = perRoot(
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
  (root) => root.chatThreadGroupsStore,
)
