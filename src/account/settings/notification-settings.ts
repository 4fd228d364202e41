import type { Root } from '@/core/root'
import { useLiveSettings } from '@/shared/forms/settings/live-settings'

/** Gives the user's notification settings, which are saved at each change. */
export const useNotificationSettings = (root: Root) =>
  useLiveSettings(
    () => root.userSettings.notifications,
    (notifications) => root.updateUserSettings({ notifications }),
  )
