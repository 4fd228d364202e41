import { readStoredSession } from '@/core/stored-session'

interface UserAgentData {
  platform: string
  getHighEntropyValues(names: string[]): Promise<{ platformVersion?: string; model?: string }>
}

/** Tells the server which device it sends notifications to. */
export async function describeDevice(): Promise<void> {
  const { userAgentData, vendor } = navigator as Navigator & { userAgentData?: UserAgentData }
  const { platformVersion, model } =
    (await userAgentData?.getHighEntropyValues(['platformVersion', 'model'])) ?? {}
  const device = {
    /** Given at the first sign-in. */
    get uuid() {
      return readStoredSession()?.deviceId
    },
    platform: 'web',
    operatingSystem: userAgentData?.platform,
    version: platformVersion,
    manufacturer: vendor,
    model,
    serial: 'unknown',
  }
  Object.assign(globalThis, { device })
}
