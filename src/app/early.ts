import { providerAnswer } from '@/account/login/provider-answer'
import { connectEarly } from '@/core/socket/early'

/** Stands in the page itself, and runs before the app is even asked for. */

const { pathname, search } = location
const query = Object.fromEntries(new URLSearchParams(search))
/** Somebody else may be signed in in a moment. */
const isWayIn = pathname === '/external-login' || !!providerAnswer(query)

if (!isWayIn) void connectEarly('shared')

// The first comparison of names takes 15 ms. Nobody waits for them yet; later the lists would.
setTimeout(() => 'a'.localeCompare('b'))
