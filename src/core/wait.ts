/** Goes on after so many milliseconds; without a number, once the page has done what is waiting already. */
export const wait = (milliseconds = 0): Promise<undefined> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds))
