/** Screen tier, focus, title and favicon. */
export interface WindowStore {}
