/** Video calls. */
export interface CallsStore {}
