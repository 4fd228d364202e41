import type { BuildInfo } from '@/core/build-info'

/** Details of the device that the server records at sign-in. */
export const signInMeta = (buildInfo: BuildInfo) => ({
  resWidth: screen.width,
  resHeight: screen.height,
  userAgent: navigator.userAgent,
  ...buildInfo,
})
