/*
 * Implements the phone shell on top of Capacitor plugins, so the rest of the app does not depend
 * on them. The objects for files and push are built once and are stateless; createCapacitorShell
 * combines them with the functions that depend on the platform. Plugin results are reshaped on the
 * way, for example pictures into data URLs and permission states into three values. Cosmetic calls
 * go through tryTo, while most others leave failures to the caller.
 */
import { App } from '@capacitor/app'
import { Browser } from '@capacitor/browser'
import { Camera } from '@capacitor/camera'
import { Capacitor, CapacitorHttp } from '@capacitor/core'
import { Device } from '@capacitor/device'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { Keyboard, KeyboardStyle } from '@capacitor/keyboard'
import { Motion } from '@capacitor/motion'
import { PushNotifications } from '@capacitor/push-notifications'
import { Share } from '@capacitor/share'
import { SplashScreen } from '@capacitor/splash-screen'
import { StatusBar, Style } from '@capacitor/status-bar'
import { NavigationBar } from '@capgo/capacitor-navigation-bar'
import type { PhoneFiles, PhonePush, PhoneShell } from '@/core/phone-shell'
import { asDataUrl } from '@/core/data-url'

/**
 * Capacitor has further states, such as prompt-with-rationale. They all mean that the user can
 * still be asked, so they become prompt.
 */
const known = (state: string) => (state === 'granted' || state === 'denied' ? state : 'prompt')

/** Only logs a failure. For cosmetic features, which some phones lack. */
const tryTo = (work: Promise<unknown>) => void work.catch((failure) => console.warn('The phone:', failure))

/**
 * Reads the file behind a web path completely into memory and gives it as a data URL.
 */
const pictureAt = async (path = '') => asDataUrl(await (await fetch(path)).blob())

/** Opens the file picker of the web view. */
const chooseFile = (accept: string) =>
  new Promise<File[]>((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept })
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    // Closing the picker without a choice fires cancel instead of change. Without this the promise
    // would stay pending.
    input.addEventListener('cancel', () => resolve([]))
    input.click()
  })

const files: PhoneFiles = {
  permissions: () => Camera.checkPermissions(),
  async requestPermission(source) {
    // The plugin answers with an object keyed by permission, from which only the requested one is
    // returned.
    return (await Camera.requestPermissions({ permissions: [source] }))[source]
  },
  async takePhoto({ allowEditing, ...settings }) {
    const { webPath } = await Camera.takePhoto({ ...settings, editable: allowEditing ? 'in-app' : 'no' })
    return pictureAt(webPath)
  },
  async choosePhotos(limit) {
    const { results } = await Camera.chooseFromGallery({ allowMultipleSelection: limit > 1, limit })
    // Cuts the list to the limit again before reading, so with a limit of 2 a third picture is
    // never loaded.
    return Promise.all(results.slice(0, limit).map(({ webPath }) => pictureAt(webPath)))
  },
  async chooseDocument(mime) {
    const chosen = await chooseFile(mime)
    // The paths are object URLs, which keep their files available until read revokes them.
    return chosen.map((file) => ({
      name: file.name,
      mime: file.type,
      size: file.size,
      path: URL.createObjectURL(file),
    }))
  },
  async read(path) {
    // Gives only the part after the comma of the data URL, so data:image/png;base64,QQ== yields
    // QQ==.
    const [, content = ''] = (await pictureAt(path)).split(',')
    // Releases the file after reading. An object URL from chooseDocument can therefore be read
    // only once.
    URL.revokeObjectURL(path)
    return content
  },
  async write(path, data) {
    return (await Filesystem.writeFile({ path, data, directory: Directory.Documents })).uri
  },
  append: (path, data) => Filesystem.appendFile({ path, data, directory: Directory.Documents }),
}

/**
 * Offered on Android only; on iOS the shell has no channels, so callers must check for them.
 */
const channels: PhonePush['channels'] = {
  create: ({ id, name, sound }) =>
    PushNotifications.createChannel({ id, name, description: name, sound, importance: 3 }),
  list: async () => (await PushNotifications.listChannels()).channels.map(({ id }) => id),
  remove: (id) => PushNotifications.deleteChannel({ id }),
}

const push: PhonePush = {
  permission: async () => known((await PushNotifications.checkPermissions()).receive),
  askPermission: async () => known((await PushNotifications.requestPermissions()).receive),
  register: () => PushNotifications.register(),
  async onRegistration(handler, failed) {
    // Both listeners are in place when the promise resolves. A caller that waits for it before
    // calling register misses neither the token nor the error.
    await PushNotifications.addListener('registrationError', failed)
    await PushNotifications.addListener('registration', ({ value }) => handler(value))
  },
  async onTap(handler) {
    await PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) =>
      handler(notification.data),
    )
  },
  removeListeners: () => PushNotifications.removeAllListeners(),
  clearDelivered: () => PushNotifications.removeAllDeliveredNotifications(),
}

/** Creates the shell from Capacitor's own packages, which have no live update and no service for calls. */
export function createCapacitorShell(): PhoneShell | undefined {
  // In a browser there is no shell, and callers have to handle undefined.
  if (!Capacitor.isNativePlatform()) return undefined
  const isApple = Capacitor.getPlatform() === 'ios'
  return {
    platform: isApple ? 'ios' : 'android',
    appInfo: () => App.getInfo(),
    async describeDevice() {
      const [{ identifier }, info] = await Promise.all([Device.getId(), Device.getInfo()])
      // The own fields come after the spread, so version is the version of the system whatever the
      // plugin names so.
      return { ...info, uuid: identifier, version: info.osVersion }
    },
    // The cast only satisfies the overloads of addListener; at run time the actual event name is
    // passed.
    on: (event, handler) => void App.addListener(event as 'pause', handler),
    // Also called with the URL that has started the app.
    onUrlOpen: (handler) => void App.addListener('appUrlOpen', ({ url }) => handler(url)),
    async followKeyboard({ willShow, didShow, willHide, didHide }) {
      // Removes earlier listeners first, so following the keyboard again does not call handlers
      // twice.
      await Keyboard.removeAllListeners()
      await Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => willShow(keyboardHeight))
      await Keyboard.addListener('keyboardDidShow', ({ keyboardHeight }) => didShow(keyboardHeight))
      await Keyboard.addListener('keyboardWillHide', willHide)
      await Keyboard.addListener('keyboardDidHide', didHide)
    },
    watchMovement(handler) {
      const listener = Motion.addListener('accel', ({ accelerationIncludingGravity: movement }) =>
        handler({ x: movement.x, y: movement.y, z: movement.z, timestamp: Date.now() }),
      )
      // The listener is registered asynchronously, so stopping waits for its handle. A few
      // movements may still arrive after the call.
      return () => void listener.then(({ remove }) => remove())
    },
    push: { ...push, channels: isApple ? undefined : channels },
    // Takes credentials out of the options, so that they are not handed to the native request.
    async request({ credentials: _, ...options }) {
      const { status, data } = await CapacitorHttp.request(options)
      return { status, data }
    },
    hideSplashScreen: () => tryTo(SplashScreen.hide()),
    files,
    openBrowser(url, onExit) {
      const listener = Browser.addListener('browserFinished', () => {
        // The listener removes itself, so a later browser window does not call this onExit again.
        void listener.then(({ remove }) => remove())
        onExit()
      })
      // A browser that fails to open also counts as an exit, so the caller is not left waiting.
      void Browser.open({ url, toolbarColor: '#ffffff' }).catch(onExit)
      return { close: () => void Browser.close().catch(onExit) }
    },
    share: async (file) => void (await Share.share(file)),
    setBars(scheme, color) {
      tryTo(StatusBar.setStyle({ style: scheme === 'dark' ? Style.Dark : Style.Light }))
      // Without a colour only the style of the status bar changes and both backgrounds stay as
      // they are.
      if (!color) return
      tryTo(StatusBar.setBackgroundColor({ color }))
      tryTo(NavigationBar.setNavigationBarColor({ color, darkButtons: scheme === 'light' }))
    },
    setKeyboard(look) {
      const styles = { default: KeyboardStyle.Default, light: KeyboardStyle.Light, dark: KeyboardStyle.Dark }
      tryTo(Keyboard.setStyle({ style: styles[look] }))
      tryTo(Keyboard.setAccessoryBarVisible({ isVisible: true }))
    },
  }
}
