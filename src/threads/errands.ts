import type { Root } from '@/core/root'
import { groupSharing, groupThreads } from '@/core/store/chat-messages'

/** What anybody writes and shares in conversations. */
export const errands = [groupSharing.tellOfLeft, (root: Root) => groupThreads(root).tellOfLeft()]
