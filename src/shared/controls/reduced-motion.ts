/** Whether the user wants fewer movements. For those that scripts make; the styles ask the browser themselves. */
export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches
