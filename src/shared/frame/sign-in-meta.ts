import type { BuildInfo } from '@/core/build-info'

/** What the server notes about the device on which somebody signs in. */
export const signInMeta = (buildInfo: BuildInfo) => ({
  resWidth: screen.width,
  resHeight: screen.height,
  userAgent: navigator.userAgent,
  ...buildInfo,
})
