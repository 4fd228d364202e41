/** The part of the browser's scope for audio worklets that is used here. */
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void

/** Passes on the sound of the microphone until it gets a message, then sends null as its last message. */
class Listener extends AudioWorkletProcessor {
  private isListening = true

  constructor() {
    super()
    this.port.onmessage = () => {
      this.isListening = false
      this.port.postMessage(null)
    }
  }

  process([input]: Float32Array[][]) {
    const heard = input?.[0]?.slice()
    if (heard && this.isListening) this.port.postMessage(heard, [heard.buffer])
    return this.isListening
  }
}

registerProcessor('listener', Listener)
