import { createApp } from 'vue'
import type { Root } from '@/core/root'
import type { QELogger } from '../qe/logger'
import QeHostLabel from './QeHostLabel.vue'

/** Mounts the panel as a separate app, so that it and the client do not affect each other. */
export function mountPanel(hostApp: Root, logger: QELogger): void {
  const place = Object.assign(document.createElement('div'), { id: 'qe' })
  document.body.append(place)
  createApp(QeHostLabel, { hostApp, logger }).mount(place)
}
