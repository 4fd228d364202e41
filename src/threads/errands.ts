import type { Root } from '@/core/root'
import { groupSharing, groupThreads } from '@/core/store/chat-messages'
import { tellOfLeftUploads } from '@/shared/files/upload/left-upload'

/** Each tells the user about uploads, shares or messages that were left unfinished in conversations. */
export const errands = [
  tellOfLeftUploads,
  groupSharing.tellOfLeft,
  (root: Root) => groupThreads(root).tellOfLeft(),
]
