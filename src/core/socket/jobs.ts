/** Work that pages may have done in the worker, by name. */
export const jobs = new Map<string, (...args: never[]) => unknown>()
