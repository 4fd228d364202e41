import { connectEarly } from '@/core/socket/early'

/** Inlined in the page, so that it runs before the app is loaded. */

// Not with a key behind "#", because it may sign in another guest.
if (!location.hash) void connectEarly('web', { isGuestApp: true })
