import { connectEarly } from '@/core/socket/early'

/** Stands in the page itself, and runs before the app is even asked for. */

// A key behind "#" may sign in another guest in a moment.
if (!location.hash) void connectEarly('web', { isGuestApp: true })
