/** Resolves after this many milliseconds; without a number, after the tasks that are already waiting. */
export const wait = (milliseconds = 0): Promise<undefined> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds))

/**
 * Resolves when the user has had the page in view for a moment. A message on a hidden page, or on one that
 * closes at once, would not be seen.
 */
export async function untilSeen(): Promise<void> {
  while (document.hidden)
    await new Promise((resolve) => document.addEventListener('visibilitychange', resolve, { once: true }))
  await wait(300)
}
