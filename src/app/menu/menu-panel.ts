import type { InjectionKey, Ref } from 'vue'
import { computed, inject, provide, ref } from 'vue'
import { persist } from '@/core/persist'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useUnreadCounts } from '@/shared/frame/unread-counts'

/** The state of the side menu as it is stored for the user. */
interface StoredMenu {
  menuExpanded?: boolean
  preferredWidth?: number
  /** Whether all pinned conversations are listed. */
  allPinnedMsgs?: boolean
}

export interface MenuPanel {
  /** Whether the menu also shows texts, not only icons and badges. */
  menuExpanded: Readonly<Ref<boolean>>
  preferredWidth: Ref<number>
  allPinnedMsgs: Ref<boolean>
  /** Opens a section. If it is already open, a collapsed menu expands instead. */
  handleSectionItem(section: string, event: Event): unknown
  handlePathItem(path: string, event: Event): unknown
  /** Expands or collapses the menu if the press is on an icon, a picture or the footer. */
  toggleExpand(event: Event): void
  save(): void
}

const defaultWidth = 200
/** In a narrower window (px) the menu is collapsed at first, to leave room for the thread. */
const roomyWindow = 1000
/** The duration of the width transition (ms). */
const expandTime = 300

const menuPanelKey: InjectionKey<MenuPanel> = Symbol('menu panel')

export const useMenuPanel = () => inject(menuPanelKey)!

export function createMenuPanel(): MenuPanel {
  const root = useRoot<MainRoot>()
  const { unreadMsgCount } = useUnreadCounts()
  const stored = persist.user.getItem<StoredMenu>('menu', {})

  const isExpanded = ref(stored.menuExpanded !== false)
  /** Whether the menu is expanded in a narrow window. Not stored. */
  const isExpandedHere = ref(false)
  const isNarrow = computed(() => root.screenRes[0] < roomyWindow)
  const menuExpanded = computed(
    () => (isNarrow.value ? isExpandedHere : isExpanded).value || root.isMicrosoftTeams,
  )
  const preferredWidth = ref(Number.isFinite(stored.preferredWidth) ? stored.preferredWidth! : defaultWidth)
  const allPinnedMsgs = ref(!!stored.allPinnedMsgs)

  const save = () =>
    void persist.user.setItem('menu', {
      menuExpanded: isExpanded.value,
      preferredWidth: preferredWidth.value,
      allPinnedMsgs: allPinnedMsgs.value,
    } satisfies StoredMenu)

  function toggleExpand(event: Event) {
    if (root.isMicrosoftTeams) return
    if (!(event.target as Element).closest('[class*="icon-"], .avatar-wrap, .menu-panel__footer')) return
    const shown = isNarrow.value ? isExpandedHere : isExpanded
    shown.value = !shown.value
    save()
    root.trigger('adaptive:update', expandTime)
  }

  function go(path: string, isOpen: boolean, event: Event) {
    return !menuExpanded.value && isOpen ? toggleExpand(event) : root.$router.push(path)
  }

  const panel: MenuPanel = {
    menuExpanded,
    preferredWidth,
    allPinnedMsgs,
    toggleExpand,
    save,
    handleSectionItem(section, event) {
      if (section === 'messages' && unreadMsgCount.value) root.trigger('open-collapsible-panel', 'messages')
      return go(`/${section}`, root.$route.path.split('/')[1] === section, event)
    },
    handlePathItem: (path, event) => go(path, root.$route.path.startsWith(path), event),
  }
  provide(menuPanelKey, panel)
  return panel
}
