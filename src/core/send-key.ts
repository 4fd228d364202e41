let last = 0

/** Gives a unique key for a request: the time in milliseconds, raised if it was already used. */
export const nextSendKey = (): number => (last = Math.max(Date.now(), last + 1))
