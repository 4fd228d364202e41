import { connection } from './connection'
import { requests } from './requests'
import { signIn } from './sign-in'

/** Everything between the root and the server. */
export const _api = { mixins: [connection, requests, signIn] }
