import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Where the first of these programs lies, if one is installed. */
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
  // The suggestions below the address field: two pages in each window that nobody sees, and half of its work.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  // Chromium takes one list alone: these are Playwright's own.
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
 * Pages believe themselves on port 6001, guests on 6011, and their server on 6021, whichever ports the two really have,
 * and the server of the United States on 7021.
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
  // Without a graphics card, pretending to have one costs more than drawing.
  '--disable-gpu',
  '--no-first-run',
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  // Calls connect also on a machine without a network.
  '--allow-loopback-in-peer-connection',
]

/** The Chromium for the browser tests: from the setting, from PATH, or installed where that is possible. */
export function chromiumPath(): string {
  const path = findChromium() ?? (installChromium(), findChromium())
  if (!path)
    throw new Error('The browser tests need Chromium. Install it, or set ZOZI_CHROMIUM to the path of one.')
  return path
}
