import './guest.css'
import { bootFailed } from '@/shared/boot'
import { bootGuestApp } from './boot'

bootGuestApp().catch(bootFailed)
globalThis.bootComplete = true
