let last = 0

/** The client's own mark of what it sends: the time in milliseconds, and never the same twice. */
export const nextSendKey = (): number => (last = Math.max(Date.now(), last + 1))
