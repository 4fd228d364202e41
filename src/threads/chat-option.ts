import type { MenuOption } from '@/shared/controls/menu-option'

/** An entry in the composer's menu: one that every thread supports, or one that the screen defines. */
export type ChatOption = 'patients' | 'media' | 'voice' | MenuOption
