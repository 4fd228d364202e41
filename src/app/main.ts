import '@/shared/styles/index.css'
import { bootFailed } from '@/shared/frame/boot'
import { bootApp } from './boot'

bootApp().catch(bootFailed)
globalThis.bootComplete = true
