import listenerPath from './listener.worklet?worker&url'
import { encodeWav } from './wav'

export const recordingStarted = 'recording started'
const noMicrophone = 'Microphone access has not been granted. Please enable your microphone to record'

const noSoundSystem =
  'Recording could not start. Please check that this device has a sound output, and try again'
/** How long the sound system may take to start (ms). Without a sound output, some browsers never start it. */
const patience = 5000

interface Recorder {
  stream: MediaStream
  context: AudioContext
  listener: AudioWorkletNode
  heard: Float32Array[]
}

let recorder: Recorder | undefined

const release = (stream: MediaStream) => stream.getTracks().forEach((track) => track.stop())

async function listenTo(stream: MediaStream): Promise<Recorder> {
  const context = new AudioContext()
  try {
    await context.audioWorklet.addModule(listenerPath)
    const listener = new AudioWorkletNode(context, 'listener')
    const heard: Float32Array[] = []
    listener.port.onmessage = ({ data }) => heard.push(data)
    // A node gets sound only if it leads to an output. This one passes none on, so the output stays silent.
    context.createMediaStreamSource(stream).connect(listener).connect(context.destination)
    const isLate = new Promise<never>((_, reject) =>
      setTimeout(reject, patience, new Error('No sound system')),
    )
    await Promise.race([context.resume(), isLate])
    return { stream, context, listener, heard }
  } catch (failure) {
    void context.close()
    throw failure
  }
}

/** Records the microphone as a WAV file, one recording at a time. */
export const webAudioRecorder = {
  /** Gives `recordingStarted`, or a text that says why not. */
  async start(): Promise<string> {
    let stream: MediaStream
    try {
      stream = await navigator.mediaDevices.getUserMedia({ audio: true })
    } catch {
      return noMicrophone
    }
    try {
      recorder = await listenTo(stream)
      return recordingStarted
    } catch (failure) {
      release(stream)
      console.warn('The recording could not start', failure)
      return noSoundSystem
    }
  },

  async stop(): Promise<Blob | undefined> {
    if (!recorder) return undefined
    const { stream, context, listener, heard } = recorder
    recorder = undefined
    const isComplete = new Promise<void>((resolve) => {
      listener.port.onmessage = ({ data }) => (data ? heard.push(data) : resolve())
    })
    listener.port.postMessage('stop')
    release(stream)
    await isComplete
    void context.close()
    return encodeWav(heard, context.sampleRate)
  },
}
