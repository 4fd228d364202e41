/*
 * Builds the tabs that lead to the sections of a team, once for desktops and once for phones. Both
 * variants take the team as a getter and draw on the computed values of `useSections`, so they
 * follow changes of the team. Tabs that do not apply are filtered out on desktops, while the phone
 * list marks sections as disabled.
 */
import { computed, ref, watch } from 'vue'
import type { KnownTeam } from '@/core/records/teams'
import { takesPart } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import type { Tab } from '@/shared/controls/tab'
import { useTeamMembership } from './membership'

export interface HeaderTab {
  slug: 'CHAT' | 'POWERLIST' | 'PEOPLE' | 'FILES'
  title: string
  icon: string
  path: string
  count?: number
  /**
   * False in the tabs that `useHeaderTabs` gives, since the others are filtered out.
   */
  isHidden: boolean
}

/** The values that the tabs on desktops and on phones share. */
function useSections(teamObj: () => KnownTeam) {
  const root = useRoot<MainRoot>()
  const { canViewMembers, pendingJoinCount } = useTeamMembership(teamObj)
  // The chat count is 1 or 0, because `unreads.teams` tells that a team has unread messages, not
  // how many.
  return {
    root,
    canViewMembers,
    pendingJoinCount,
    path: computed(() => `/teams/${teamObj().team_uid}`),
    isActive: computed(() => takesPart(teamObj().myLevel)),
    teamChatCount: computed(() => (root.unreads.teams.includes(teamObj().team_uid) ? 1 : 0)),
  }
}

/**
 * In milliseconds. Both titles together take 3 seconds.
 */
const alternation = 1500

/** Gives the tabs in the header on desktops. In focus mode only the tab of the open section is shown. */
export function useHeaderTabs(teamObj: () => KnownTeam, isPowerlist: () => boolean | undefined) {
  const { root, canViewMembers, pendingJoinCount, path, isActive, teamChatCount } = useSections(teamObj)
  // '/teams/icu/people' gives 'PEOPLE', which matches a slug. On the path of the work list,
  // '/teams/icu', it is the uid of the team in capitals.
  const sectionSlug = computed(() => root.$route.path.split('/').at(-1)!.toUpperCase())
  const isPutAway = (slug: string) => root.focusMode && sectionSlug.value !== slug

  /** Alternates the title of the work list's tab while the chat beside the list has new messages. */
  const plBtnShowChat = ref(false)
  watch(
    teamChatCount,
    (count, _, onCleanup) => {
      // Shows the chat's title at once when messages arrive. When they are read it brings back the
      // list's title, whichever of the two the timer showed last.
      plBtnShowChat.value = !!count
      if (!count) return
      const timer = setInterval(() => (plBtnShowChat.value = !plBtnShowChat.value), alternation)
      // Runs before the next change is handled and when the watcher stops, so there is one timer
      // at most.
      onCleanup(() => clearInterval(timer))
    },
    { immediate: true },
  )

  const tabs = computed((): HeaderTab[] => {
    // Chooses between the first two tabs: with the work list on, the chat tab is hidden, and the
    // other one shows except on the two routes named in its condition.
    const { powerlist_enabled } = teamObj()
    // With case 7 open, the files tab leads to '/teams/icu/case/7/files', otherwise to the files
    // of the team.
    const { case_id } = root.$route.params
    const all: HeaderTab[] = [
      {
        slug: 'CHAT',
        title: 'Team Chat',
        icon: 'icon-messages',
        path: `${path.value}/chat`,
        count: teamChatCount.value,
        isHidden: !isActive.value || !!powerlist_enabled || isPutAway('CHAT'),
      },
      {
        slug: 'POWERLIST',
        title: plBtnShowChat.value ? 'Team Chat' : 'Work List',
        icon: 'icon-chevron-left',
        path: path.value,
        count: teamChatCount.value,
        isHidden:
          !isActive.value ||
          !powerlist_enabled ||
          ['Team-Chat', 'Team-Index'].includes(String(root.$route.name)),
      },
      {
        slug: 'PEOPLE',
        title: 'People',
        icon: 'icon-contacts',
        path: `${path.value}/people`,
        count: pendingJoinCount.value,
        isHidden: !canViewMembers.value || isPutAway('PEOPLE'),
      },
      {
        slug: 'FILES',
        title: isPowerlist() ? 'Team Files' : 'Files',
        icon: 'icon-files',
        path: `${path.value}${case_id ? `/case/${String(case_id)}` : ''}/files`,
        isHidden: !isActive.value || isPutAway('FILES'),
      },
    ]
    return all.filter(({ isHidden }) => !isHidden)
  })

  return { tabs, sectionSlug }
}

/** Gives the tabs on phones, where the cases are a section, too. */
export function useMobileTabs(teamObj: () => KnownTeam) {
  const { root, canViewMembers, pendingJoinCount, path, isActive, teamChatCount } = useSections(teamObj)

  return computed((): Tab[] => {
    const { focusMode, $route } = root
    // Compares the whole path, so a page below a section does not count as the section.
    const at = (section: string) => $route.path === `${path.value}/${section}`
    const isPutAway = (section: string) => focusMode && !at(section)
    // Replaces the entry in the history, so that going back does not step through each section
    // visited.
    const beside = (section: string) => ({ path: `${path.value}/${section}`, replace: true })

    // Focus mode does not disable this tab, unlike the chat, people and files, so it remains the
    // way back from them. It then leads to the path of the team itself.
    const cases: Tab = {
      slug: 'CASES',
      title: 'Cases',
      route: focusMode ? { path: path.value, replace: true } : beside('cases'),
      count: root.getTeamCasesUnread(teamObj().team_uid).length,
      disabled: !isActive.value,
    }
    const chat: Tab = {
      slug: 'CHAT',
      title: 'Team Chat',
      route: beside('chat'),
      count: teamChatCount.value,
      disabled: !isActive.value || isPutAway('chat'),
    }
    const people: Tab = {
      slug: 'PEOPLE',
      title: 'People',
      route: beside('people'),
      count: pendingJoinCount.value,
      disabled: !canViewMembers.value || isPutAway('people'),
    }
    const files: Tab = {
      slug: 'FILES',
      title: 'Files',
      route: beside('files'),
      disabled: !isActive.value || isPutAway('files'),
    }
    // Listed in focus mode while one of the two is open. Without `replace`, opening them adds to
    // the history.
    const settings: Tab[] = [
      {
        slug: 'SETTINGS',
        title: 'Settings',
        route: { path: `${path.value}/settings` },
        disabled: teamObj().myLevel !== 'ADMIN',
      },
      { slug: 'PREFS', title: 'Preferences', route: { path: `${path.value}/preferences` } },
    ]
    return [
      ...(focusMode ? [cases, chat] : [chat, cases]),
      people,
      files,
      ...(focusMode && (at('settings') || at('preferences')) ? settings : []),
    ]
  })
}
