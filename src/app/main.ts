/*
 * Boots the app after the early worker step; failures reach bootFailed.
 */
import '@/shared/styles/index.css'
import { bootFailed } from '@/shared/frame/boot'
import { earlyWorkerRuns } from '@/core/socket/early'
import { bootApp } from './boot'

earlyWorkerRuns().then(bootApp).catch(bootFailed)
globalThis.bootComplete = true
