import { onBeforeUnmount, ref } from 'vue'
import { useRoot } from '@/core/root'
import { soundPath } from './call-sounds'

const MUSICVOLUME = 0.15
const startsAfter = 30_000

/** Plays music while the user is alone in the call, with the microphone off. Only in the web app. */
export function useWaitingMusic(hush: () => () => void) {
  const root = useRoot()
  const isPlaying = ref(false)
  /** Whether to show the button that pauses and resumes the music. */
  const isOffered = ref(false)
  let audio: HTMLAudioElement | undefined
  let speakAgain: (() => void) | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let fading: ReturnType<typeof setInterval> | undefined

  /** Moves the volume in steps of 0.05. */
  function fade(target: number, every: number, done?: () => void) {
    clearInterval(fading)
    fading = setInterval(() => {
      const distance = target - audio!.volume
      audio!.volume += Math.sign(distance) * Math.min(0.05, Math.abs(distance))
      if (Math.abs(target - audio!.volume) > 0.001) return
      clearInterval(fading)
      done?.()
    }, every)
  }

  function play() {
    isPlaying.value = true
    audio!.play().catch(() => (isPlaying.value = false))
  }

  function start() {
    root.$toaster.show('Started waiting music...')
    audio = Object.assign(new Audio(soundPath('waiting_music')), { loop: true, volume: 0 })
    isOffered.value = true
    speakAgain = hush()
    play()
    fade(MUSICVOLUME, 200)
  }

  function queue() {
    if (root.buildInfo.appType === 'web') timer ??= setTimeout(start, startsAfter)
  }

  /** Ends the music and switches the microphone on again, because another participant has joined. */
  function stop() {
    speakAgain?.()
    speakAgain = undefined
    end()
  }

  function end() {
    clearTimeout(timer)
    timer = undefined
    isOffered.value = false
    if (!audio) return
    fade(0, 100, () => {
      audio!.pause()
      audio = undefined
      isPlaying.value = false
    })
  }

  function toggle() {
    if (!isPlaying.value) return play()
    isPlaying.value = false
    audio!.pause()
  }

  onBeforeUnmount(end)

  return { isPlaying, isOffered, queue, stop, toggle }
}
