/** Jobs that pages can run in the worker, by name. */
export const jobs = new Map<string, (...args: never[]) => unknown>()
