import { getCurrentInstance, onBeforeUnmount } from 'vue'
import { destinationOf } from '@/core/destination'
import type { Root } from '@/core/root'
import { useRoot } from '@/core/root'

/** Somebody else uses the page by now, and nothing may go out in their name. */
class UserHasChanged extends Error {}

/** What an answer that comes late has to respect: who asked for it, and where they were. */
export interface Stay {
  /** Nobody else has signed in, and nobody has signed out. */
  isSameUser(): boolean
  isHere(): boolean
  /** Waits for one of several steps. The next ones are not taken once the user has changed. */
  step<T>(answer: Promise<T>): Promise<T>
}

export const isUserChange = (failure: unknown): boolean => failure instanceof UserHasChanged

/** For what outlives all screens. */
export function beginStay(root: Root, isOpen = () => true, { user_uid } = root.userObj): Stay {
  const path = destinationOf(root)
  // Whoever signs in is still the one who asked.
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
 * Begins a stay at each call: it ends when the user chooses another page, or when the component goes, for example
 * with its dialog. `ofPage` is for commands that may take away the record on the screen, and the component with it;
 * `ofAnybody` for those that go out in nobody's name.
 */
export function useStay({ ofPage = false, ofAnybody = false } = {}): () => Stay {
  const root = useRoot()
  let isOpen = true
  if (!ofPage && getCurrentInstance()) onBeforeUnmount(() => (isOpen = false))
  return () => beginStay(root, () => isOpen, ofAnybody ? {} : root.userObj)
}
