import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Gives the path of the first of these programs that is installed. */
export function onPath(...names: string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names
    .flatMap((name) => folders.map((folder) => join(folder, name)))
    .find((path) => {
      try {
        accessSync(path, constants.X_OK)
        return true
      } catch {
        return false
      }
    })
}

const findChromium = () =>
  process.env.ZOZI_CHROMIUM ||
  onPath('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome.exe')

function installChromium() {
  if (process.getuid?.() !== 0 || !onPath('apt-get')) return
  console.log('Installing Chromium for the browser tests…')
  const run = (...args: string[]) =>
    spawnSync('apt-get', args, {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
  run('update', '-qq')
  run('install', '-qq', '-y', '--no-install-recommends', 'chromium')
}

const unusedFeatures = [
  // The suggestions below the address field: they load two invisible pages in each window and cause half of
  // its work.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  // Chromium accepts only one such list, so this repeats Playwright's own.
  'AimEnabled',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
]

/**
 * Gives the arguments for Chromium. Pages use the ports 6001, 6011 (guests), 6021 and 7021 (the servers of
 * Australia and the United States), which are mapped to the real ports.
 */
export const chromiumArgs = (sitePort: number, serverPort: number, americanPort = 7021) => [
  `--host-resolver-rules=${[
    `MAP localhost:6001 127.0.0.1:${sitePort}`,
    `MAP localhost:6011 127.0.0.1:${sitePort}`,
    `MAP localhost:6021 127.0.0.1:${serverPort}`,
    `MAP localhost:7021 127.0.0.1:${americanPort}`,
  ].join(', ')}`,
  '--disable-background-networking',
  '--disable-sync',
  `--disable-features=${unusedFeatures.join()}`,
  // Without a graphics card, emulating one is slower than drawing in software.
  '--disable-gpu',
  '--no-first-run',
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  // Lets calls connect on a machine without a network.
  '--allow-loopback-in-peer-connection',
]

/**
 * Gives the path of Chromium for the browser tests: from the setting or from PATH; otherwise tries to install
 * it.
 */
export function chromiumPath(): string {
  const path = findChromium() ?? (installChromium(), findChromium())
  if (!path)
    throw new Error('The browser tests need Chromium. Install it, or set ZOZI_CHROMIUM to the path of one.')
  return path
}
