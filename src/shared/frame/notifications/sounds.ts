import { askServer } from '@/core/http'
import type { Root } from '@/core/root'

/** What a message can sound like. */
export interface NotificationSound {
  id: string
  label: string
  /** As it is shown. */
  duration: string
  path: string
  /** How phones with Android know it. */
  android_channel_id?: string
  android_sound?: string
}

/** All that the server lists; silence is one of them. */
export const fetchSounds = async ({ config }: Root) =>
  (await askServer<NotificationSound[]>(`${config.apiHost}/api/notification-sounds`)).body

/** The sounds to choose from. */
export async function loadSounds(root: Root): Promise<NotificationSound[]> {
  try {
    return (await fetchSounds(root))
      .filter(({ id }) => id !== 'no_sound')
      .map((sound) => ({ ...sound, path: sound.path.replace('static/', '') }))
  } catch (failure) {
    console.warn('The notification sounds could not be loaded', failure)
    return []
  }
}

/** All tabs hear of a message; one that can be heard is enough. */
export function playMessageSound({ notificationSounds, userSettings }: Root): void {
  const sound = notificationSounds.find(({ id }) => id === userSettings.notifications?.sound)
  if (!sound) return
  const play = async () => {
    const audio = new Audio(sound.path)
    const isOver = new Promise((resolve) => audio.addEventListener('ended', resolve))
    // Browsers keep a page silent that nobody has touched yet.
    await audio.play().then(
      () => isOver,
      () => {},
    )
  }
  if (navigator.locks)
    void navigator.locks.request('message sound', { ifAvailable: true }, (lock) => lock && play())
  else void play()
}
