/** Cases and their lists. */
export interface CasesStore {}
