/** For movements that scripts make; the styles look to theirs themselves. */
export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches
