import { askServer } from '@/core/http'
import type { Root } from '@/core/root'
import { wait } from '@/core/wait'

/** A sound that the user can choose for messages. */
export interface NotificationSound {
  id: string
  label: string
  /** Text for display. */
  duration: string
  path: string
  /** The notification channel on Android phones. */
  android_channel_id?: string
  android_sound?: string
}

/** Gives all sounds that the server lists, silence included. */
export const fetchSounds = async ({ config }: Root) =>
  (await askServer<NotificationSound[]>(`${config.apiHost}/api/notification-sounds`)).body

/** Gives the sounds that the user can choose from. */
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

const files = new Map<string, string>()

/** Loads the whole file first, because a slow connection must not look like a browser that blocks sounds. */
async function fileOf(path: string): Promise<string> {
  try {
    const response = files.has(path) ? undefined : await fetch(path)
    if (response?.ok) files.set(path, URL.createObjectURL(await response.blob()))
  } catch {
    // The browser may still have the file in its cache.
  }
  return files.get(path) ?? path
}

export const ringtone = '/sounds/zozi_call_notification.wav'

let hasPlayed = false

/**
 * Plays a muted sound as soon as the page is visible, because browsers block all sounds of a page in the
 * background that has never played one, without an error.
 */
export function prepareSounds(): void {
  const prepare = async () => {
    if (document.hidden || hasPlayed) return
    const sound = Object.assign(new Audio(await fileOf(ringtone)), { muted: true })
    await sound.play()
    sound.pause()
    hasPlayed = true
  }
  const tryNow = () => void prepare().catch(() => {})
  document.addEventListener('visibilitychange', tryNow)
  tryNow()
}

/** How long a sound may take to start (ms). */
const startPatience = () => (document.hidden ? 3000 : 10_000)

/** Starts a sound. Rejects if the browser blocks it, as browsers do until the user has touched the page. */
export async function startSound(path: string, loop = false): Promise<HTMLAudioElement> {
  if (document.hidden && !hasPlayed) throw new Error('Nobody has looked at the page')
  const sound = Object.assign(new Audio(await fileOf(path)), { loop })
  const isRefused = wait(startPatience()).then(() => Promise.reject(new Error('The page is kept silent')))
  try {
    await Promise.race([sound.play(), isRefused])
    return sound
  } catch (failure) {
    // Prevents the sound from starting when the user returns to the page.
    sound.pause()
    throw failure
  }
}

/** Plays the sound in one tab only. All tabs receive a message; they try in turn until one succeeds. */
export function playMessageSound({ notificationSounds, userSettings }: Root): void {
  const path = notificationSounds.find(({ id }) => id === userSettings.notifications?.sound)?.path
  if (!path) return
  const { locks } = navigator
  if (!locks) return void startSound(path).catch(() => {})
  const tryOnce = (letNextTry: () => void) =>
    locks.request('message sound', { ifAvailable: true }, async (lock) => {
      const sound = lock && (await startSound(path).catch(() => undefined))
      if (!sound) return
      letNextTry()
      await new Promise((resolve) => sound.addEventListener('ended', resolve))
    })
  // A tab that fails releases the sound before the next one tries, because each tries only once.
  void locks.request(
    'next message sound',
    () => new Promise<void>((resolve) => void tryOnce(resolve).then(() => resolve())),
  )
}
