import { accountByEmail, profileOf, startSession } from './accounts'
import { personUid } from './people'
import type { Routes } from '../http'
import { provider, providerCode, providerReturn } from './sign-in'

/** Signing in from Microsoft Teams and from the phone app, and the pharmacy's identity provider. */
export const otherSystemsRoutes: Routes = {
  /**
   * The token is the user's e-mail address. Without an account, the answer links to the registration page.
   */
  'POST /api/sso/ms-teams/auth': ({ world, body, origin }) => {
    const email = String(body.teamsToken)
    if (!email.includes('@')) return { status: 401, body: { message: 'This token is not valid.' } }
    const [uid] = accountByEmail(world, email) ?? []
    if (!uid)
      return { body: { type: 'register', regoLink: `${origin}/register#email=${encodeURIComponent(email)}` } }
    return { body: { data: { ...profileOf(world, uid), token: startSession(world, uid) } } }
  },
  'POST /api/sso/ms-teams/logout': ({ world, body }) => {
    const { user_uid, token } = body.user ?? {}
    if (world.sessions.get(token)?.user_uid !== user_uid)
      return { status: 401, body: { error: 'Unknown session' } }
    world.endSessions([token])
    return { body: {} }
  },

  /** Stands in for the provider's pages: signs in Olivia, in the browser or for the phone app. */
  'GET /api/sso/oidc/medadvisor/login': ({ world, query, origin }) => {
    const channel = query.get('channel')
    const uid = personUid('Olivia')
    if (!channel) return { status: 302, location: providerReturn(origin, uid) }
    world.signInChannels.set(channel, uid)
    return { body: 'You are signed in and can close this page.' }
  },
  'GET /api/sso/check': ({ world, query }) => {
    const uid = world.signInChannels.get(query.get('channel') ?? '')
    if (!uid) return { body: { event: 'SSO_LOGIN_IN_PROGRESS' } }
    return { body: { event: 'SSO_LOGIN_SUCCESS', type: 'oidc', oidc: provider, code: providerCode(uid) } }
  },
}
