import { computed, shallowReactive, watch } from 'vue'
import { perRoot } from '@/core/per-root'
import { useRoot } from '@/core/root'
import type { PictureType } from '../../people/avatars'
import { colorsOf, getImg, placeholderGen, whiteFigure } from '../../people/avatars'

export interface PictureOf {
  type: PictureType
  uid: string
  /** Changes with the picture; undefined until the record is loaded. */
  hash: string | null | undefined
}

interface Answer {
  url: string
  /** Undefined if the picture could not be loaded. */
  src?: string
  /** The server could not answer, so the picture may exist. */
  isLost?: boolean
  time: number
}

/** Answers by "type/uid", shared by all thumbnails of the page. */
const answers = shallowReactive(new Map<string, Answer>())
/** The last requested address of each picture, so that a late answer does not replace a newer picture. */
const newest = new Map<string, string>()
const waiting = new Set<string>()

/** Whether another thumbnail has already requested this picture and got an answer. */
export const isPictureKnown = (type: PictureType, uid: string | undefined): boolean =>
  answers.has(`${type}/${uid}`)

/**
 * How long a missing picture is not requested again (ms). Otherwise each letter typed into the filter of a
 * list would request it.
 */
const retryAfter = 60_000
/** Limits parallel requests, because hundreds at once would block the page. */
const mostWorkers = 12
let workers = 0

const nextPaint = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))

async function work(): Promise<void> {
  if (workers === mostWorkers) return
  workers++
  // Lets the browser draw the names first.
  await nextPaint()
  for (const subject of waiting) {
    waiting.delete(subject)
    const url = newest.get(subject)!
    const answer = await getImg(url, 'force-cache').then(
      (src) => ({ src }),
      // The message of a refusal begins with the HTTP status.
      ({ message }: Error) => ({ isLost: !/^[24]/.test(message) }),
    )
    if (url === newest.get(subject)) answers.set(subject, { url, ...answer, time: Date.now() })
  }
  workers--
}

function load(subject: string, url: string): void {
  newest.set(subject, url)
  const known = answers.get(subject)
  if (known?.url === url && (known.src || Date.now() - known.time < retryAfter)) return
  waiting.add(subject)
  void work()
}

/**
 * How long to wait for the record, which has the version of the picture (ms). The server may have a picture
 * of a user who has left, but no record.
 */
const recordPatience = 3000

function loadAgain(isMeant: (subject: string, answer: Answer) => unknown) {
  for (const [subject, answer] of [...answers]) {
    if (answer.src || !isMeant(subject, answer)) continue
    answers.delete(subject)
    load(subject, answer.url)
  }
}

/** One registration serves all thumbnails. */
const followPictures = perRoot((root) => {
  root.when(root, 'force-image-update', (uid) => loadAgain((subject) => subject.endsWith(uid)))
  root.when(root, 'connected', () => loadAgain((_, { isLost }) => isLost))
  return true
})

/** Transparent, so that the background of the theme shows. */
const loading = { src: placeholderGen(1, 1, 'none'), background: undefined }

const figures = {
  user_profile: whiteFigure('user_profile'),
  group_image: whiteFigure('group_image'),
  team_image: whiteFigure('team_image'),
  org_image: whiteFigure('org_image'),
}

function standIn({ type, uid }: PictureOf) {
  const direction = type === 'group_image' ? 'to bottom right' : 'to bottom'
  return { src: figures[type], background: `linear-gradient(${direction}, ${colorsOf(uid).join()})` }
}

/**
 * Gives the picture of a user, a group, a team or an organisation, or a placeholder until it is `wanted` and
 * loaded.
 */
export function usePicture(of: () => PictureOf | undefined, wanted: () => boolean = () => true) {
  const root = useRoot()
  followPictures(root)

  const picture = computed(of)
  const subject = computed(() => picture.value && `${picture.value.type}/${picture.value.uid}`)
  const hash = computed(() => picture.value?.hash)
  const ask = () => {
    const query = hash.value ? `?${hash.value}` : ''
    if (subject.value) load(subject.value, `${root.config.apiHost}/store/${subject.value}${query}`)
  }
  watch(
    [subject, hash, wanted],
    (_, __, onCleanup) => {
      if (!wanted()) return
      if (hash.value !== undefined) return ask()
      const late = setTimeout(ask, recordPatience)
      onCleanup(() => clearTimeout(late))
    },
    { immediate: true },
  )

  return computed(() => {
    const answer = subject.value && answers.get(subject.value)
    if (!answer) return loading
    return answer.src ? { src: answer.src, background: undefined } : standIn(picture.value!)
  })
}
