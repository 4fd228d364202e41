export interface FileRequests {}

export interface FilePushes {}
