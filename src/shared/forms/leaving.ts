import type { Envelope } from '@/core/protocol'
import { useRoot } from '@/core/root'
import { answerOrRecord } from './lost-answer'
import { useSubmit } from './submit'

interface Leaving {
  list: '/teams' | '/orgs'
  /** Loads what the user belongs to. */
  refresh(): Promise<unknown>
  isIn(uid: string): boolean
}

/** Leaves a team or an organisation, and its pages for the list. Gives whether the user has left. */
export function useLeaving({ list, refresh, isIn }: Leaving) {
  const root = useRoot()
  const { submit } = useSubmit(undefined, { ofPage: true, inParallel: true })

  return async (uid: string, leave: () => Promise<Envelope>): Promise<boolean> => {
    let hasLeft = false
    await submit(
      (step) => answerOrRecord(step, leave(), refresh, () => !isIn(uid)),
      () => {
        hasLeft = true
        // The news of it may have led to another page of the same before the answer came.
        if (root.$route.path.startsWith(`${list}/${uid}`)) void root.$router.push(list)
      },
    )
    return hasLeft
  }
}
