import { onBeforeUnmount, onUnmounted } from 'vue'
import { useRoute } from 'vue-router'
import { persist } from '@/core/persist'

interface Track {
  path: string
  /** Milliseconds. */
  creation: number
  creationLessDelay: number
  unmount: number
}

type Average = Record<Exclude<keyof Track, 'path'>, number>

declare global {
  /** Measurements of this tab's threads; set only while a developer has switched them on. */
  var threadDisplayPerformanceTracks:
    (Track[] & { average?(start?: number, end?: number): Average }) | undefined
}

const storeKey = 'threadDisplayPerformanceTracks'
const storage = { sessionStorage }

if (persist.getItem('perfomanceTracking')) {
  const tracks: Track[] = persist.getItem(storeKey, [], storage)
  globalThis.threadDisplayPerformanceTracks = Object.assign(tracks, {
    average(start = 0, end = tracks.length) {
      const slice = tracks.slice(start, end)
      const mean = (field: keyof Average) =>
        slice.reduce((sum, track) => sum + track[field], 0) / (slice.length || 1)
      return {
        creation: mean('creation'),
        creationLessDelay: mean('creationLessDelay'),
        unmount: mean('unmount'),
      }
    },
  })
}

/** Measures how long a thread takes to mount and to unmount, if a developer has switched this on. */
export function usePerformanceTracks() {
  const tracks = globalThis.threadDisplayPerformanceTracks
  if (!tracks) return undefined
  const begin = performance.now()
  const track: Track = { path: useRoute().path, creation: 0, creationLessDelay: 0, unmount: 0 }
  let leaving = 0
  onBeforeUnmount(() => (leaving = performance.now()))
  onUnmounted(() => {
    track.unmount = performance.now() - leaving
    console.log('thread display', track)
    tracks.push(track)
    persist.setItem(storeKey, tracks, storage)
  })
  return {
    /** `wait`: how long the thread was ready before it was shown (ms). */
    created(wait: number) {
      track.creation = performance.now() - begin
      track.creationLessDelay = track.creation - wait
    },
  }
}
