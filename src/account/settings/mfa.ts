/** The steps to set up a second factor: choose one, keep the recovery codes, enter the first code. */
export type SetupStep = 'NOT_SETUP' | 'NEW' | 'ACTIVATE'
