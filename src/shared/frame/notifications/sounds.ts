import { askServer } from '@/core/http'
import type { Root } from '@/core/root'
import { wait } from '@/core/wait'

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

const files = new Map<string, string>()

/** The whole file comes first: a slow line must not look like a browser that keeps the page silent. */
async function fileOf(path: string): Promise<string> {
  try {
    const response = files.has(path) ? undefined : await fetch(path)
    if (response?.ok) files.set(path, URL.createObjectURL(await response.blob()))
  } catch {
    // The browser may still have it.
  }
  return files.get(path) ?? path
}

export const ringtone = '/sounds/zozi_call_notification.wav'

let hasPlayed = false

/**
 * In the background, browsers start no sound in a page that has never played one in sight, and don't say so. It plays
 * one unheard as soon as somebody looks at it.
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

/** Milliseconds in which a sound begins, or never will. */
const startPatience = () => (document.hidden ? 3000 : 10_000)

/** Browsers keep a page silent that nobody has touched yet. */
export async function startSound(path: string, loop = false): Promise<HTMLAudioElement> {
  if (document.hidden && !hasPlayed) throw new Error('Nobody has looked at the page')
  const sound = Object.assign(new Audio(await fileOf(path)), { loop })
  const isRefused = wait(startPatience()).then(() => Promise.reject(new Error('The page is kept silent')))
  try {
    await Promise.race([sound.play(), isRefused])
    return sound
  } catch (failure) {
    // Nor does it sound when somebody looks at last.
    sound.pause()
    throw failure
  }
}

/** All tabs hear of a message. They try in turn, until one is heard; then the others keep silent. */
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
  // Who fails gives the sound free first: the next tab looks only once.
  void locks.request(
    'next message sound',
    () => new Promise<void>((resolve) => void tryOnce(resolve).then(() => resolve())),
  )
}
