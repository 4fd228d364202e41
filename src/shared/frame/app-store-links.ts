import { buildInfo } from '@/core/build-info'
import { storeLinks } from '@/core/deployment'

const { IOS_STORE, ANDROID_STORE, DESKTOP_APP } = storeLinks
const { appType, iOS, android } = buildInfo

const neitherPlatform = !iOS && !android

const shortText = `Join me on Zozi for compliant instant messaging and real time clinical collaboration.%0D%0AiOS: ${IOS_STORE}%0D%0AAndroid: ${ANDROID_STORE}`
const longText = `Join me on Zozi for compliant instant messaging and real time clinical collaboration. Zozi was built for Healthcare professionals to connect and share clinical information.%0D%0A%0D%0AYou can sign up for free here:%0D%0A%0D%0ADesktop:%0D%0A${DESKTOP_APP}%0D%0A%0D%0AMobile:%0D%0AiOS: ${IOS_STORE}%0D%0AAndroid: ${ANDROID_STORE}`

/** Store links for this device, and a link that opens an invitation message. */
export const appStoreLinks = {
  neitherPlatform,
  iOSLink: iOS || neitherPlatform ? IOS_STORE : undefined,
  androidLink: android || neitherPlatform ? ANDROID_STORE : undefined,
  appStoreMessageLink:
    appType === 'app'
      ? `sms:${android ? '?' : '&'}body=${shortText}`
      : `mailto:?subject=Join me on Zozi&body=${longText}`,
}
