import { getCurrentInstance, onBeforeUnmount } from 'vue'
import { destinationOf } from '@/core/destination'
import type { Root } from '@/core/root'
import { useRoot } from '@/core/root'

/** Thrown when the user has changed, so that no further requests are sent in the name of the new one. */
class UserHasChanged extends Error {}

/**
 * Tells whether the user who sent a request is still signed in and on the same page when the reply arrives.
 */
export interface Stay {
  /** The same user is still signed in. */
  isSameUser(): boolean
  isHere(): boolean
  /**
   * Waits for one of several requests. Throws an error if the user has changed, so that the next ones are not
   * sent.
   */
  step<T>(answer: Promise<T>): Promise<T>
}

export const isUserChange = (failure: unknown): boolean => failure instanceof UserHasChanged

/** Begins a stay that does not depend on a component. */
export function beginStay(root: Root, isOpen = () => true, { user_uid } = root.userObj): Stay {
  const path = destinationOf(root)
  // Signing in does not count as a change of the user.
  const isSameUser = () => !user_uid || root.userObj.user_uid === user_uid
  return {
    isSameUser,
    isHere: () => isSameUser() && isOpen() && destinationOf(root) === path,
    async step(answer) {
      const given = await answer
      if (!isSameUser()) throw new UserHasChanged()
      return given
    },
  }
}

/**
 * Gives a function that begins a stay. It ends when the user opens another page or the component is removed,
 * for example with its dialog. `ofPage` ignores the removal, for commands that can delete the record on the
 * screen. `ofAnybody` ignores a change of the user, for commands that do not depend on the user.
 */
export function useStay({ ofPage = false, ofAnybody = false } = {}): () => Stay {
  const root = useRoot()
  let isOpen = true
  if (!ofPage && getCurrentInstance()) onBeforeUnmount(() => (isOpen = false))
  return () => beginStay(root, () => isOpen, ofAnybody ? {} : root.userObj)
}
