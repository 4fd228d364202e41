import { computed, shallowReactive, watch } from 'vue'
import { perRoot } from '@/core/per-root'
import { useRoot } from '@/core/root'
import type { PictureType } from '../../people/avatars'
import { colorsOf, getImg, placeholderGen, whiteFigure } from '../../people/avatars'

export interface PictureOf {
  type: PictureType
  uid: string
  /** Changes with the picture; missing until the record is there. */
  hash: string | null | undefined
}

interface Answer {
  url: string
  /** Missing when the picture could not be had. */
  src?: string
  /** The server was away, which says nothing about the picture. */
  isLost?: boolean
  time: number
}

/** By type and uid, for all thumbnails of the page; each follows its own entry only. */
const answers = shallowReactive(new Map<string, Answer>())
/** The address that was asked for last: a picture that comes late must not replace a newer one. */
const newest = new Map<string, string>()
const waiting = new Set<string>()

/** Another thumbnail has got an answer already. */
export const isPictureKnown = (type: PictureType, uid: string | undefined): boolean =>
  answers.has(`${type}/${uid}`)

/** A missing picture is not asked for again with each letter that the user types into a list's filter. */
const retryAfter = 60_000
/** Starting hundreds of requests at once would hold up the page. */
const mostWorkers = 12
let workers = 0

const nextPaint = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))

async function work(): Promise<void> {
  if (workers === mostWorkers) return
  workers++
  // The browser draws the names first.
  await nextPaint()
  for (const subject of waiting) {
    waiting.delete(subject)
    const url = newest.get(subject)!
    const answer = await getImg(url, 'force-cache').then(
      (src) => ({ src }),
      // A refusal begins with its status.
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

/** The record of somebody who has left may never come; the server may have the picture all the same. */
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

/** The ground of the place shows, in the colour of the theme. */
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

/** The picture of a person, a group, a team or an organisation, with stand-ins until it is `wanted` and there. */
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
