export const persist = {}
