import type { MenuOption } from '@/shared/controls/menu-option'

/** What the menu of a composer offers: something that every thread can take, or an entry of the screen's own. */
export type ChatOption = 'patients' | 'media' | 'voice' | MenuOption
