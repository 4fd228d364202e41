import '@/shared/styles/index.css'
import { bootFailed } from '@/shared/boot'
import { bootApp } from './boot'

bootApp().catch(bootFailed)
globalThis.bootComplete = true
