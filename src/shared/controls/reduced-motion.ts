/** Whether the user prefers reduced motion. For animations by scripts; styles use the media query. */
export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches
