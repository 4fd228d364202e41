/** File buckets and uploads. */
export interface FilesStore {}
