import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { modals } from '@/shared/store/modals'
import { mount, unguarded } from '@/shared/test-mount'
import VoiceRecord from './VoiceRecord.vue'
import { recordingStarted, webAudioRecorder } from './web-audio-recorder'

vi.mock('./listener.worklet?worker&url', () => ({ default: '' }))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

async function setUp(started: Promise<string>) {
  vi.spyOn(webAudioRecorder, 'start').mockReturnValue(started)
  const stop = vi.spyOn(webAudioRecorder, 'stop').mockResolvedValue(new Blob(['sound']))
  const services = {
    beforeCreate(this: object) {
      Object.assign(this, { $router: unguarded })
    },
  }
  const { app } = mount(VoiceRecord, {}, { isMobile: false, isDesktop: true }, undefined, [services, modals])
  await vi.advanceTimersByTimeAsync(0)
  const dialog = document.querySelector('#voice-record')!
  dialog.querySelector<HTMLElement>('[data-qe-new="action:record"]')!.click()
  await vi.advanceTimersByTimeAsync(0)
  return { app, dialog, stop }
}

test('a recording stops after two minutes and can be played', async () => {
  const { dialog, stop } = await setUp(Promise.resolve(recordingStarted))
  await vi.advanceTimersByTimeAsync(119_000)
  expect(dialog.textContent).toContain('01:59')
  expect(stop).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(stop).toHaveBeenCalledOnce()
  expect(dialog.textContent).toContain('02:00')
  expect(dialog.querySelector('audio')!.getAttribute('src')).toMatch(/^blob:/)
})

test('the microphone is released when the user allows it after the dialog has closed', async () => {
  let allow = (_answer: string) => {}
  const { app, stop } = await setUp(new Promise((resolve) => (allow = resolve)))
  app.unmount()
  allow(recordingStarted)
  await vi.advanceTimersByTimeAsync(0)
  expect(stop).toHaveBeenCalledOnce()
})
