import '@/shared/styles/index.css'
import { bootApp, bootFailed } from './boot'

declare global {
  /** The code has arrived; the page's own script waits for it. */
  var bootComplete: boolean
}

bootApp().catch(bootFailed)
globalThis.bootComplete = true
