import { readStoredSession } from '@/core/stored-session'

interface UserAgentData {
  platform: string
  getHighEntropyValues(names: string[]): Promise<{ platformVersion?: string; model?: string }>
}

async function describeBrowser() {
  const { userAgentData, vendor } = navigator as Navigator & { userAgentData?: UserAgentData }
  const { platformVersion, model } =
    (await userAgentData?.getHighEntropyValues(['platformVersion', 'model'])) ?? {}
  return {
    /** Assigned at the first sign-in. */
    get uuid() {
      return readStoredSession()?.deviceId
    },
    platform: 'web',
    operatingSystem: userAgentData?.platform,
    version: platformVersion,
    manufacturer: vendor,
    model,
  }
}

/** Sets the global `device`, which describes the browser or the phone. */
export async function describeDevice(): Promise<void> {
  const phone = await window.phoneShell?.describeDevice?.().catch((failure) => {
    console.warn('The phone does not describe itself:', failure)
  })
  const device = Object.assign(phone ?? (await describeBrowser()), { serial: 'unknown' })
  Object.assign(globalThis, { device })
}
