import { isToday, isTomorrow } from 'date-fns'
import { formatCompactDate, formatTimeBasic } from '@/core/dates'
import type { Root } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { followMinutes, isAhead } from '../controls/minute-clock'

export interface SystemMessageAction {
  /** Markup. */
  text: string
  class?: string
  /** The message stays until `done` is called. */
  onClick(done: () => void): void
}

/** A bar at the edge of the page that stays until the user acts on it. */
export interface SystemMessage {
  key: string
  level: 'URGENT' | 'HIGH' | 'NORMAL' | 'STATUS_BAR'
  class?: string
  /** The class of an icon before the text. */
  icon?: string
  /** Markup. */
  text: string
  action?: SystemMessageAction[]
}

export interface SystemMessagesStore {
  /** The most urgent first. */
  systemMessages: SystemMessage[]
  /** Does nothing while a message with the same key is shown. */
  addSystemMessage(message: SystemMessage): void
  removeSystemMessage(key: string): void
  /** Updates the message about the user's notification settings. */
  notificationStatusSystemMessage(): void
}

const weights: Record<string, number> = { URGENT: 2, HIGH: 1, STATUS_BAR: -1 }
const weigh = ({ level }: SystemMessage) => weights[level] ?? 0

/** Key and level of the one message about the notifications. */
const STATUS_BAR_SINGLETON = 'STATUS_BAR'

/** Gives the markup of an icon. Screen readers need a label if the text beside it does not say the same. */
const icon = (name: string, label = '') =>
  `<i class="icon-${name}"${label && ` role="img" aria-label="${label}"`}></i>`
const iconDisabled = icon('bell-strike')
const iMuted = icon('mute')

const notificationSections = ['messages', 'patients', 'cases'] as const
const settingsPath = '/account/settings'

/**
 * Gives the end of a pause as text, such as "tomorrow at 8:00 AM". Views that show it are kept up to date.
 */
export function pauseEnd(end: number): string {
  followMinutes()
  const time = formatTimeBasic(end)
  if (isToday(end)) return time
  return isTomorrow(end) ? `tomorrow at ${time}` : `${formatCompactDate(end)} at ${time}`
}

/** Gives the markup for what is switched off or muted while notifications are on. */
function restrictions({ userSettings }: Root): string[] {
  const settings = userSettings.notifications ?? {}
  const sections = notificationSections.flatMap((name) => {
    const { notify, silent } = settings[name] ?? {}
    const label = name[0]!.toUpperCase() + name.slice(1)
    if (notify === 'NO') return `${icon('bell-strike', 'Off')} ${label}`
    return silent && !settings.silent ? `${icon('mute', 'Muted')} ${label}` : []
  })
  return settings.silent ? [`${iMuted} muted`, ...sections] : sections
}

/** Refers the user to the settings of the main app, because the guest app has none. */
function showWhereToManage({ $toaster, config }: Root) {
  const open = () => {
    const address = (config.mainAppHost ?? config.host) + settingsPath
    const page = window.open(address)
    if (page) page.focus()
    else window.location.assign(address)
  }
  $toaster.show('Manage notifications in Zozi', {
    duration: $toaster.SLOW_SPEED,
    action: [
      {
        text: 'Notifications',
        onClick(_event, toast) {
          open()
          toast.goAway(0)
        },
      },
      $toaster.CLOSE_ACTION,
    ],
  })
}

/** Gives the text and the pills of the notification status; undefined if there is nothing to show. */
function notificationStatus(root: Root): { text: string; pills: string[] } | undefined {
  const { notifications, pause_notifications_timestamp: pausedUntil } = root.userSettings
  const { isGuestApp } = root.config
  if (!notifications) return
  if (notifications.notify === 'NO') return { text: 'Notifications', pills: [`${iconDisabled} off`] }
  if (pausedUntil && pausedUntil > Date.now()) {
    const text = `Notifications paused until ${pauseEnd(pausedUntil)}`
    return { text, pills: isGuestApp ? ['change'] : [] }
  }
  const pills = isGuestApp ? [] : restrictions(root)
  return pills.length ? { text: 'Notifications', pills } : undefined
}

function follow(this: Root) {
  this.notificationStatusSystemMessage()
}

export const systemMessages = rootMixin<SystemMessagesStore>()({
  ofUser: () => ({ systemMessages: [] }),

  watch: {
    '$route.path': follow,
    'userSettings.notifications': follow,
    'userSettings.pause_notifications_timestamp': follow,
  },

  created() {
    // Updates the message when a pause ends, and when "tomorrow" becomes today.
    this.$watch(() => {
      const end = this.userSettings.pause_notifications_timestamp ?? 0
      return isAhead(end) && pauseEnd(end)
    }, follow)
  },

  methods: {
    addSystemMessage(message) {
      if (this.systemMessages.some(({ key }) => key === message.key)) return
      this.systemMessages = [...this.systemMessages, message].sort((a, b) => weigh(b) - weigh(a))
    },

    removeSystemMessage(key) {
      this.systemMessages = this.systemMessages.filter((message) => message.key !== key)
    },

    notificationStatusSystemMessage() {
      this.removeSystemMessage(STATUS_BAR_SINGLETON)
      const status = notificationStatus(this)
      if (!status) return
      const onClick = () =>
        this.config.isGuestApp ? showWhereToManage(this) : void this.$router.push(settingsPath)
      this.addSystemMessage({
        key: STATUS_BAR_SINGLETON,
        level: STATUS_BAR_SINGLETON,
        class: sessionStorage.getItem('statusbarstyle') ? 'STATUS_BAR--style' : undefined,
        text: status.text,
        action: status.pills.map((text) => ({ text, class: 'pill', onClick })),
      })
    },
  },
})
