import { isUnknownHost } from '@/core/build-info'
import { loadPart } from '@/core/lazy'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import type { QELogger } from './qe/logger'
import { qeLogSetup } from './qe/logger'

/**
 * Whether to show the testers' panel. Once shown, it stays when the tester changes to the production server.
 */
function hasPanel({ config, isMicrosoftTeams }: Root) {
  const forced = 'qe:forceMount'
  if (isUnknownHost(config.actualHost) || (config.isProdHost && !persist.getItem(forced))) return false
  if (!config.isProdHost) persist.setItem(forced, true)
  return !isMicrosoftTeams
}

function publishOldName(name: string, value: unknown, advice: string) {
  const get = () => {
    console.error(advice)
    return value
  }
  Object.defineProperty(window, name, { configurable: true, get })
}

/** Makes the root and the logger available in the browser's console. */
function publish(root: Root, qeLogger: QELogger) {
  Object.assign(window, { root, router: root.$router, qeLogger })
  publishOldName('bus', root, 'DEPRECATED: `window.bus` just use `window.root` instance')
  publishOldName('vrouter', root.$router, 'use window.router')
}

/** Starts the logger of presses and, on test hosts, the testers' panel. */
export async function startTools(root: Root): Promise<void> {
  const logger = qeLogSetup(root)
  root.getQeData = logger.getQeData
  if (!hasPanel(root)) return
  publish(root, logger)
  const { mountPanel } = await loadPart(() => import('./panel/mount'))
  mountPanel(root, logger)
}
