/** How far the set-up of a second factor has come: nothing chosen, codes to be kept, waiting for the first code. */
export type SetupStep = 'NOT_SETUP' | 'NEW' | 'ACTIVATE'
