import type { RoomMedia } from '@/core/protocol/video-room'

/** A medium that a participant sends: voice, camera or screen. */
export type Line = keyof RoomMedia
export const lines: readonly Line[] = ['audio', 'video', 'screen']

export interface ChosenDevices {
  audio?: string | null
  video?: string | null
}

/** Moderate, because each page may send its video to every other participant itself. */
const pictureSize = { width: { ideal: 960 }, height: { ideal: 540 } }

/** The page's own microphone, camera and screen. */
export class LocalMedia {
  readonly tracks: Partial<Record<Line, MediaStreamTrack>> = {}
  private readonly wanted: RoomMedia = { audio: false, video: false, screen: false }
  private chosen: ChosenDevices = {}

  constructor(private readonly changed: (line: Line) => void) {}

  /** Which media are on and have a track. */
  get state(): RoomMedia {
    const isOn = (line: Line) => this.wanted[line] && !!this.tracks[line]
    return { audio: isOn('audio'), video: isOn('video'), screen: isOn('screen') }
  }

  /** Whether the user has switched the medium on, even if its device has not started yet. */
  isWanted(line: Line): boolean {
    return this.wanted[line]
  }

  /** Switches on microphone and camera with one permission prompt. Rejects if one of them is refused. */
  async start(): Promise<void> {
    const kinds = (await navigator.mediaDevices.enumerateDevices()).map(({ kind }) => kind)
    this.wanted.audio = kinds.includes('audioinput')
    this.wanted.video = kinds.includes('videoinput')
    if (!this.wanted.audio && !this.wanted.video) return
    try {
      const { audio, video } = this.wanted
      const stream = await this.capture({ audio, video })
      for (const track of stream.getTracks()) this.take(track.kind as Line, track)
    } catch (failure) {
      this.wanted.video = false
      // Tries the microphone alone, because only the camera may have been refused.
      await this.turn('audio', this.wanted.audio).catch(() => {})
      throw failure
    }
  }

  async turn(line: Line, isOn: boolean): Promise<void> {
    // Ignores further presses, because the browser would ask for a screen again at each of them.
    if (line === 'screen' && isOn && this.wanted.screen) return
    this.wanted[line] = isOn
    const track = this.tracks[line]
    if (track && line === 'audio') {
      // The microphone stays open, because opening it again would cut off the first word.
      track.enabled = isOn
      this.changed(line)
    } else if (!isOn) {
      this.drop(line)
    } else if (!track) {
      await this.open(line)
    }
  }

  /** Sets the devices. Media that are on change over at once, the others when they are next switched on. */
  async choose(devices: ChosenDevices): Promise<void> {
    for (const line of ['audio', 'video'] as const) {
      const wanted = devices[line]
      if (!wanted) continue
      const isInUse = wanted === this.device(line)
      this.chosen[line] = wanted
      if (isInUse || !this.tracks[line]) continue
      const wasOn = this.wanted[line]
      this.drop(line)
      if (wasOn) await this.turn(line, true)
    }
  }

  device(line: 'audio' | 'video'): string | null {
    return this.tracks[line]?.getSettings().deviceId ?? this.chosen[line] ?? null
  }

  stop(): void {
    for (const line of lines) this.drop(line)
  }

  private async open(line: Line) {
    try {
      const stream = await (line === 'screen'
        ? navigator.mediaDevices.getDisplayMedia({ video: true })
        : this.capture({ [line]: true }))
      this.take(line, stream.getTracks()[0]!)
    } catch (failure) {
      this.wanted[line] = false
      throw failure
    }
  }

  private async capture(wanted: { audio?: boolean; video?: boolean }): Promise<MediaStream> {
    const { audio, video } = this.chosen
    try {
      return await navigator.mediaDevices.getUserMedia({
        audio: wanted.audio && { deviceId: audio ? { exact: audio } : undefined },
        video: wanted.video && { deviceId: video ? { exact: video } : undefined, ...pictureSize },
      })
    } catch (failure) {
      if ((failure as Error).name !== 'OverconstrainedError') throw failure
      // The chosen device is missing: uses the default devices.
      this.chosen = {}
      return this.capture(wanted)
    }
  }

  private take(line: Line, track: MediaStreamTrack) {
    // The user has switched it off again, or another track has arrived first.
    if (!this.wanted[line] || this.tracks[line]) return track.stop()
    this.tracks[line] = track
    // The device was unplugged, or the user has pressed the browser's own button.
    track.onended = () => this.tracks[line] === track && this.drop(line)
    this.changed(line)
  }

  private drop(line: Line) {
    this.wanted[line] = false
    const track = this.tracks[line]
    if (!track) return
    track.stop()
    delete this.tracks[line]
    this.changed(line)
  }
}
