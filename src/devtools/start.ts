import { isUnknownHost } from '@/core/build-info'
import { loadPart } from '@/core/lazy'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import type { QELogger } from './qe/logger'
import { qeLogSetup } from './qe/logger'

/** Once shown, the panel stays when a tester switches to the server of a host where people work. */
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

/** For whoever looks at a test host from the browser's console. */
function publish(root: Root, qeLogger: QELogger) {
  Object.assign(window, { root, router: root.$router, qeLogger })
  publishOldName('bus', root, 'DEPRECATED: `window.bus` just use `window.root` instance')
  publishOldName('vrouter', root.$router, 'use window.router')
}

/** Everywhere the record of what is pressed, on test hosts the panel of the testers too. */
export async function startTools(root: Root): Promise<void> {
  const logger = qeLogSetup(root)
  root.getQeData = logger.getQeData
  if (!hasPanel(root)) return
  publish(root, logger)
  const { mountPanel } = await loadPart(() => import('./panel/mount'))
  mountPanel(root, logger)
}
