/** Tests a text in a worker, because a worker can be stopped. */
self.onmessage = ({ data: [pattern, text] }: MessageEvent<[pattern: string, text: string]>) =>
  self.postMessage(new RegExp(pattern).test(text))
