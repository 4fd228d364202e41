import { stayAt } from './per-root'
import type { Root } from './root'
import { isLostReply } from './socket/messages'
import { wait } from './wait'

const [firstPause, longestPause] = [1000, 60_000]

/** How often a refused request of a screen is repeated. */
export const furtherTimes = 5

/** Gives the next pause (ms), with a random part so that pages do not repeat at the same moment. */
const pauseAfter = (refusals: number) =>
  Math.min(firstPause * 2 ** (refusals - 1), longestPause) * (1 + Math.random() / 4)

/** Repeats a refused request after growing pauses, until `ask` gives true or `isWanted` gives false. */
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

/** Sends a request and repeats it once after a refusal. A lost connection is reported at once. */
export async function askTwice<R extends { error?: unknown }>(ask: () => Promise<R>): Promise<R> {
  const reply = await ask()
  if (!reply.error || isLostReply(reply)) return reply
  await wait(firstPause)
  return ask()
}

/** Sends a request and repeats it after refusals. Resolves with whether the first attempt succeeded. */
export async function insist(
  ask: () => Promise<boolean>,
  isWanted: () => boolean,
  times = furtherTimes,
): Promise<boolean> {
  const isAnswered = await ask()
  if (!isAnswered) void askAgain(ask, isWanted, times)
  return isAnswered
}

/** Loads data that every page needs: on each connection, with repetitions until it succeeds. */
export function loadOnConnection(root: Root, load: () => Promise<{ error?: unknown } | void>): void {
  let connections = 0
  root.when(root, 'connected', () => {
    const connection = ++connections
    const isHere = stayAt(root)
    const isWanted = () => connection === connections && isHere()
    return insist(async () => !(await load())?.error, isWanted, Infinity)
  })
}
