import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'

/** The user's progress in an area, which determines its welcome and hints. */
export interface OnboardingStatus {
  /** Whether the first lists of the area have loaded. */
  isReady: boolean
  /** Whether the user is looking at the area and has nothing there yet. */
  isActive: boolean
  /** Whether the user has something there. */
  isDone: boolean
  canLink: boolean
  /** Whether the area shows its welcome instead of a list. */
  zeroActive: boolean
}

export interface OnboardingStore {
  readonly onboardingStatusMessages: OnboardingStatus
  readonly onboardingStatusPatients: OnboardingStatus
  readonly onboardingStatusContacts: OnboardingStatus
  readonly onboardingStatusTeams: OnboardingStatus
  readonly onboardingStatusCases: OnboardingStatus
  readonly onboardingStatusOrgs: OnboardingStatus
}

function status(
  { $route, wsReady }: MainRoot,
  path: string,
  loads: string[],
  isDone: boolean,
  isThere = $route.path === path,
): OnboardingStatus {
  const isReady = loads.every((load) => wsReady(load))
  const isActive = !isDone && isThere
  return {
    isReady,
    isActive,
    isDone,
    canLink: !isDone,
    zeroActive: isReady && isActive && $route.path === path,
  }
}

export const onboarding = rootMixin<OnboardingStore, MainRoot>()({
  computed: {
    onboardingStatusMessages() {
      const help = this.helpThread?.group_uid
      const isDone = this.myChatGroups.some(({ group_uid }) => group_uid !== help)
      return status(this, '/messages', ['my-chat-groups'], isDone, this.$route.path.startsWith('/messages'))
    },

    onboardingStatusPatients() {
      const isDone = this.myPatientsSkel.some(({ level }) => level && level !== 'REMOVED')
      return status(this, '/patients', ['my-patients'], isDone, this.$route.path.startsWith('/patients'))
    },

    onboardingStatusContacts() {
      const { path } = this.$route
      const isDone = this.myContacts.length > 0
      const isThere = path === '/contacts' || (path === '/messages' && !this.myChatGroups.length)
      const contacts = status(this, '/contacts', ['my-contacts'], isDone, isThere)
      return { ...contacts, zeroActive: contacts.zeroActive || (!isDone && path.startsWith('/messages')) }
    },

    onboardingStatusTeams() {
      return status(this, '/teams', ['my-teams'], this.myTeams.length > 0)
    },

    onboardingStatusCases() {
      return status(this, '/cases', ['my-contacts', 'my-chat-groups'], this.caseThreads.length > 0)
    },

    onboardingStatusOrgs() {
      const isDone = this.myOrgs.some(({ level, deleted }) => level && level !== 'REMOVED' && !deleted)
      return status(this, '/orgs', ['my-orgs'], isDone)
    },
  },
})
