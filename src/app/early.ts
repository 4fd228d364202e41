import { providerAnswer } from '@/account/login/provider-answer'
import { connectEarly } from '@/core/socket/early'

/** This script is inlined in the page, so that it runs before the app is loaded. */

const { pathname, search } = location
const query = Object.fromEntries(new URLSearchParams(search))
/** Whether the page completes a sign-in, after which another user may be signed in. */
const isWayIn = pathname === '/external-login' || !!providerAnswer(query)

if (!isWayIn) void connectEarly('shared')

// The first `localeCompare` takes 15 ms. Called here, it does not delay the lists later.
setTimeout(() => 'a'.localeCompare('b'))
