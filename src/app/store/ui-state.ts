import type { RouteLocationNormalized } from 'vue-router'
import type { Envelope } from '@/core/protocol'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import type { FilterPillsStore } from '@/lists/filter-pills'
import { filterPills } from '@/lists/filter-pills'
import type { ListFiltersStore } from '@/lists/list-filters'
import { listFilters } from '@/lists/list-filters'
import type { OnboardingStore } from '@/lists/onboarding'
import { onboarding } from '@/lists/onboarding'

export type GlobalSearchMode = 'teams-join' | 'orgs-join' | 'teams-and-orgs-join'

interface FrameStore {
  /** Whether the next visit to the settings of the second factor opens its set-up. */
  tmpShowMFA: boolean
  /** Whether to point at the camera and microphone permissions of Microsoft Teams. */
  showMicrosoftPermissionsIndicator: boolean
  /** `force` keeps the menu open on the account's own pages. */
  accountMenuDesktop: { show: boolean | null; force: boolean | null }
  globalSearchStore: { show: boolean; enabled: boolean; mode: GlobalSearchMode | null }
  /** The tab bar of a phone: open for a moment, kept open, or moving. */
  mobileNavStore: { open: boolean; force: boolean; transition: boolean }

  readonly canFocusMode: boolean
  /** Hides the advanced features. Stored on the server, so that it applies on all devices of the user. */
  focusMode: boolean
  /** Whether the global search is open. */
  showGlobalSearch: boolean
  /** Setting a mode opens the search in it. */
  globalSearchMode: GlobalSearchMode | null

  promptMSTeamsPermissionsIndicator(milliseconds?: number): void
  pinMsgGroup(group_uid: string): Promise<Envelope>
  /** Also called when a pinned conversation is archived or left. */
  unpinMsgGroup(group_uid: string): Promise<Envelope>
}

/** The state that the screens of the main app share. */
export interface UiStateStore extends FrameStore, ListFiltersStore, FilterPillsStore, OnboardingStore {}

/** How long the tab bar is shown when the user opens a list (ms). */
const navigationShown = 500

function updateSearch(root: MainRoot, route: RouteLocationNormalized) {
  Object.assign(root.globalSearchStore, { enabled: !route.meta.disableGlobalSearch, show: root.isDesktop })
}

function updateMobileNavigation(root: MainRoot) {
  const { listPosition } = root.$router.customRouteData
  const isList = !!listPosition
  root.mobileNavStore = { force: isList, open: isList, transition: listPosition !== true }
  const { mobileNavStore } = root
  if (isList) setTimeout(() => (mobileNavStore.open = false), navigationShown)
}

/** Updates the search and the tab bar on each navigation. */
function setupGlobalDisplays(root: MainRoot) {
  const update = (route: RouteLocationNormalized) => {
    updateMobileNavigation(root)
    updateSearch(root, route)
  }
  root.$router.beforeResolve(update)
  root.when(root, 'tierChange', () => (root.globalSearchStore.show = root.isDesktop))
  root.when(root, 'login-success', () => updateSearch(root, root.$route))
  update(root.$route)
}

const setPinnedGroups = (root: MainRoot, pinned: string[]) =>
  pinned.length ? root.userAttrAdd('pinnedMsgGroups', pinned) : root.userAttrRemove('pinnedMsgGroups')

export const rootUiStateMixin = rootMixin<FrameStore, MainRoot>()({
  mixins: [listFilters, filterPills, onboarding],

  ofUser: () => ({ tmpShowMFA: false, accountMenuDesktop: { show: null, force: null } }),
  ofPage: () => ({
    showMicrosoftPermissionsIndicator: false,
    globalSearchStore: { show: false, enabled: false, mode: null },
    mobileNavStore: { open: false, force: false, transition: false },
  }),

  computed: {
    canFocusMode() {
      const isPhoneApp = this.buildInfo.appType === 'app' && this.isMobile
      if (isPhoneApp || this.isMicrosoftTeams) return false
      return !!this.userObj.features?.some(({ identifier }) => identifier === 'FOCUS_MODE')
    },

    focusMode: {
      get() {
        return this.canFocusMode && !!this.userAttr.focusMode
      },
      set(isOn) {
        if (!this.canFocusMode || isOn === this.focusMode) return
        const reply = isOn ? this.userAttrAdd('focusMode', true) : this.userAttrRemove('focusMode')
        void reply.then((answer) => this.succeeded(answer))
      },
    },

    showGlobalSearch: {
      get() {
        const { enabled, show } = this.globalSearchStore
        return enabled && show && !(this.isDesktop && this.isMicrosoftTeams)
      },
      set(isShown) {
        this.globalSearchStore.show = isShown
      },
    },

    globalSearchMode: {
      get() {
        return this.globalSearchStore.mode
      },
      set(mode) {
        this.globalSearchStore.mode = mode
        if (!mode) return
        // On desktops Microsoft Teams has its own top bar, so the search opens as a page.
        if (this.isDesktop && this.isMicrosoftTeams) void this.$router.push('/search')
        else this.showGlobalSearch = true
      },
    },
  },

  created() {
    setupGlobalDisplays(this)
  },

  methods: {
    promptMSTeamsPermissionsIndicator(milliseconds = 5000) {
      this.showMicrosoftPermissionsIndicator = true
      setTimeout(() => (this.showMicrosoftPermissionsIndicator = false), milliseconds)
    },

    async pinMsgGroup(group_uid) {
      const pinned = this.userAttr.pinnedMsgGroups ?? []
      if (pinned.includes(group_uid)) return {}
      return setPinnedGroups(this, [...pinned, group_uid])
    },

    async unpinMsgGroup(group_uid) {
      const pinned = this.userAttr.pinnedMsgGroups ?? []
      if (!pinned.includes(group_uid)) return {}
      return setPinnedGroups(
        this,
        pinned.filter((uid) => uid !== group_uid),
      )
    },
  },
})
