import './guest.css'
import { bootFailed } from '@/shared/frame/boot'
import { bootGuestApp } from './boot'

bootGuestApp().catch(bootFailed)
globalThis.bootComplete = true
