import type { Root } from '@/core/root'
import { useLiveSettings } from '@/shared/forms/settings/live-settings'

/** What the user is told about, saved as it changes. */
export const useNotificationSettings = (root: Root) =>
  useLiveSettings(
    () => root.userSettings.notifications,
    (notifications) => root.updateUserSettings({ notifications }),
  )
