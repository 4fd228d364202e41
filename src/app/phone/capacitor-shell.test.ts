/*
 * Runs the real Capacitor packages against a simulated native bridge, to check what the shell
 * sends to the phone and how it passes events back. The test prepares answers by plugin and
 * method, then reads the recorded calls and fires the collected listeners by hand. The bridge must
 * be in place before the shell is imported.
 */
import { expect, test, vi } from 'vitest'

/** Simulates the bridge that Capacitor adds to the web view of an Android phone. */
function playBridge(answers: Record<string, unknown>) {
  const listeners: Record<string, (data: unknown) => void> = {}
  const calls: unknown[][] = []
  // Splits each key into plugin and method, so Device.getId becomes Device and getId. The headers
  // below then declare just the methods that have an answer.
  const promises = Object.keys(answers).map((name) => name.split('.') as [string, string])
  const headers = [
    'App',
    'PushNotifications',
    'Camera',
    'Browser',
    'Device',
    'StatusBar',
    'NavigationBar',
  ].map((name) => ({
    name,
    methods: [
      { name: 'addListener', rtype: 'callback' },
      { name: 'removeListener' },
      ...promises
        .filter(([plugin]) => plugin === name)
        .map(([, method]) => ({ name: method, rtype: 'promise' })),
    ],
  }))
  // Capacitor recognises Android by this global, which is why the shell reports android below.
  vi.stubGlobal('androidBridge', {})
  vi.stubGlobal('Capacitor', {
    PluginHeaders: headers,
    // Records the call before answering. A key with the answer undefined still counts as a method
    // that succeeds without a result.
    async nativePromise(plugin: string, method: string, options: unknown) {
      calls.push([`${plugin}.${method}`, options])
      return answers[`${plugin}.${method}`]
    },
    // Keeps one listener for each plugin and event; a later one replaces the earlier.
    nativeCallback(plugin: string, _: string, { eventName }: { eventName: string }, hear: () => void) {
      listeners[`${plugin}.${eventName}`] = hear
      return eventName
    },
  })
  return { listeners, calls }
}

test('the shell forwards the events of the phone and calls its plugins', async () => {
  const { listeners, calls } = playBridge({
    'PushNotifications.checkPermissions': { receive: 'prompt-with-rationale' },
    'PushNotifications.createChannel': undefined,
    'Camera.chooseFromGallery': { results: [{ webPath: 'data:image/png;base64,QQ==' }] },
    'Browser.open': undefined,
    'Device.getId': { identifier: 'phone-1' },
    'Device.getInfo': { platform: 'android', model: 'Pixel 9', osVersion: '16' },
    'StatusBar.setStyle': undefined,
    'StatusBar.setBackgroundColor': undefined,
    'NavigationBar.setNavigationBarColor': undefined,
  })
  // Imported only now because Capacitor picks up its global object while its module loads. A
  // static import would run before the stubs exist.
  const { createCapacitorShell } = await import('./capacitor-shell')
  const shell = createCapacitorShell()!
  expect(shell.platform).toBe('android')

  const opened = vi.fn()
  shell.onUrlOpen(opened)
  // The listener reaches the bridge asynchronously. Until then the entry is undefined and the call
  // throws, so waitFor tries again.
  await vi.waitFor(() => listeners['App.appUrlOpen']!({ url: 'https://app.zozi.example/cases' }))
  expect(opened).toHaveBeenLastCalledWith('https://app.zozi.example/cases')

  const token = vi.fn()
  await shell.push.onRegistration(token, () => {})
  listeners['PushNotifications.registration']!({ value: 'device-1' })
  expect(token).toHaveBeenCalledWith('device-1')
  // The phone answered prompt-with-rationale, which the shell reduces to prompt.
  expect(await shell.push.permission()).toBe('prompt')
  await shell.push.channels!.create({ id: 'bell', name: 'Bell', sound: 'bell.wav' })
  expect(calls.at(-1)).toEqual([
    'PushNotifications.createChannel',
    { id: 'bell', name: 'Bell', description: 'Bell', sound: 'bell.wav', importance: 3 },
  ])

  // The uuid comes from getId and the version from osVersion, two separate calls merged into one
  // description.
  expect(await shell.describeDevice!()).toMatchObject({
    uuid: 'phone-1',
    platform: 'android',
    version: '16',
    model: 'Pixel 9',
  })
  shell.setBars('dark', '#101010')
  // The shell does not wait for the bars, so the test polls for the call. A dark scheme asks for
  // light buttons, hence darkButtons is false.
  await vi.waitFor(() =>
    expect(calls).toContainEqual([
      'NavigationBar.setNavigationBarColor',
      { color: '#101010', darkButtons: false },
    ]),
  )

  expect(await shell.files.choosePhotos(2)).toEqual(['data:image/png;base64,QQ=='])
  const left = vi.fn()
  shell.openBrowser('https://provider.example', left)
  // Firing the event stands for the user closing the browser, which must report the exit once.
  await vi.waitFor(() => listeners['Browser.browserFinished']!({}))
  expect(left).toHaveBeenCalledTimes(1)
})
