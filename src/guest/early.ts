import { connectEarly } from '@/core/socket/early'

/** Stands in the page itself, and runs before the app is even asked for. */

void connectEarly('web', { isGuestApp: true })
