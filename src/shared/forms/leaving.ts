import type { Envelope } from '@/core/protocol'
import { useRoot } from '@/core/root'
import { answerOrRecord } from './lost-answer'
import { useSubmit } from './submit'

interface Leaving {
  list: '/teams' | '/orgs'
  /** Loads the user's teams or organisations. */
  refresh(): Promise<unknown>
  isIn(uid: string): boolean
}

/**
 * Gives a function that leaves a team or an organisation, and then opens the list if one of its pages is
 * open. It resolves to whether the user has left.
 */
export function useLeaving({ list, refresh, isIn }: Leaving) {
  const root = useRoot()
  const { submit } = useSubmit(undefined, { ofPage: true, inParallel: true })

  return async (uid: string, leave: () => Promise<Envelope>): Promise<boolean> => {
    let hasLeft = false
    await submit(
      (step) => answerOrRecord(step, leave(), refresh, () => !isIn(uid)),
      () => {
        hasLeft = true
        // The path can have changed, because a push of the server can open another page of the team before
        // the reply.
        if (root.$route.path.startsWith(`${list}/${uid}`)) void root.$router.push(list)
      },
    )
    return hasLeft
  }
}
