import type { Root } from '@/core/root'
import { groupSharing, groupThreads } from '@/core/store/chat-messages'
import { tellOfLeftUploads } from '@/shared/files/upload/left-upload'

/** What anybody writes and shares in conversations. */
export const errands = [
  tellOfLeftUploads,
  groupSharing.tellOfLeft,
  (root: Root) => groupThreads(root).tellOfLeft(),
]
