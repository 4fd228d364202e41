/** Goes on after so many milliseconds; without a number, once the page has done what is waiting already. */
export const wait = (milliseconds = 0): Promise<undefined> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds))

/**
 * Goes on when somebody has had the page before them for a moment: a phone that is put away tells its user nothing, nor
 * does a page whose session ends with the answer.
 */
export async function untilSeen(): Promise<void> {
  while (document.hidden)
    await new Promise((resolve) => document.addEventListener('visibilitychange', resolve, { once: true }))
  await wait(300)
}
