import { connectEarly } from '@/core/socket/early'

/** Inlined in the page, so that it runs before the app is loaded. */

// Does not connect early if the address has a key after "#", because it may sign in another guest.
if (!location.hash) void connectEarly('web', { isGuestApp: true })
