import { stayAt } from './per-root'
import type { Root } from './root'
import { isLostReply } from './socket/messages'
import { wait } from './wait'

const [firstPause, longestPause] = [1000, 60_000]

/** How often something that one screen shows is asked for again by itself. */
export const furtherTimes = 5

/** Pages that were refused together do not come back together. */
const pauseAfter = (refusals: number) =>
  Math.min(firstPause * 2 ** (refusals - 1), longestPause) * (1 + Math.random() / 4)

/** After a refusal: asks again, after pauses that grow, until `ask` gives true or nobody wants it any more. */
export async function askAgain(
  ask: () => Promise<boolean>,
  isWanted: () => boolean,
  times: number,
): Promise<void> {
  for (let refusals = 1; refusals <= times; refusals++) {
    await wait(pauseAfter(refusals))
    if (!isWanted() || (await ask())) return
  }
}

/** For what somebody waits for: one refusal says nothing yet. A lost line is told at once. */
export async function askTwice<R extends { error?: unknown }>(ask: () => Promise<R>): Promise<R> {
  const reply = await ask()
  if (!reply.error || isLostReply(reply)) return reply
  await wait(firstPause)
  return ask()
}

/** Asks at once, and after a refusal again as above. Settles with whether the first answer was a success. */
export async function insist(
  ask: () => Promise<boolean>,
  isWanted: () => boolean,
  times = furtherTimes,
): Promise<boolean> {
  const isAnswered = await ask()
  if (!isAnswered) void askAgain(ask, isWanted, times)
  return isAnswered
}

/** Loads what the frame cannot do without: on each connection, again and again until it is there. */
export function loadOnConnection(root: Root, load: () => Promise<{ error?: unknown } | void>): void {
  let connections = 0
  root.when(root, 'connected', () => {
    const connection = ++connections
    const isHere = stayAt(root)
    const isWanted = () => connection === connections && isHere()
    return insist(async () => !(await load())?.error, isWanted, Infinity)
  })
}
