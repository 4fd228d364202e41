import { rootMixin } from '@/core/root-mixin'
import { isStartOf } from '../new-chats'
import type { GuestRoot } from '../root'
import { chatPathIn } from '../router'
import { forgetLoginForm } from '../sign-in/form'

/** Why somebody is signed out who has pressed "Logout". */
export const menuLogout = 'guest menu logout'

/** Whoever has just arrived has other things to do. */
const askAfter = 20_000
let asking: ReturnType<typeof setTimeout> | undefined

/** The key with which a link signs its guest in. Other hashes lead to a message of the thread. */
function loginKeyIn({ $route }: GuestRoot): string | undefined {
  const hash = $route.hash.slice(1)
  const isJump = hash.split(',').every((item) => /^\d*$/.test(item) || item === 'force-scroll-to-bottom')
  return isJump ? undefined : hash
}

async function validateFastLogin(root: GuestRoot, key?: string) {
  if (root.userObj.token || !key) return
  try {
    await root.validateLoginKey(key)
  } catch (failure) {
    console.warn('The link does not sign in:', (failure as Error).message)
  }
}

/** The token in a link to a sent case tells which chat it is, once its guest is signed in. */
async function validateOutboundToken(root: GuestRoot) {
  const { $route, $router, userObj } = root
  const { guest_outbound_token: sent } = $route.query
  if (!userObj.token || typeof sent !== 'string') return
  const reply = await root.validateOutboundGuestToken(sent).catch(() => ({
    // Who reads the chat already needs no link.
    error: isStartOf($route)
      ? 'The chat could not be opened. Please check your connection and use the link again.'
      : undefined,
    guest_case_link: undefined,
  }))
  // Whoever has signed out or moved on meanwhile is not led back.
  if (root.userObj.token !== userObj.token || root.$route.query.guest_outbound_token !== sent) return
  const path = reply.error ? undefined : chatPathIn($router, reply.guest_case_link)
  if (reply.error) root.$toaster.error(reply.error)
  await $router.replace(path ?? $route.path)
}

/** What happens when a guest's session begins or ends. */
export const guestSessionMixin = rootMixin<Pick<GuestRoot, 'postLogoutPath'>, GuestRoot>()({
  ofPage: () => ({ postLogoutPath: undefined }),

  watch: {
    'userObj.token'(this: GuestRoot) {
      void validateOutboundToken(this)
    },
  },

  created() {
    this.when(this, 'initialized', async () => {
      const key = loginKeyIn(this)
      // Keys and tokens are known in the region of the team.
      await this.followTeamRegion()
      await validateFastLogin(this, key)
    })
    this.when(this, 'login-success', () => {
      clearTimeout(asking)
      asking = setTimeout(() => this.askNotificationPermission(), askAfter)
      if (loginKeyIn(this)) void this.$router.replace({ path: this.$route.path, query: this.$route.query })
    })
    this.when(this, 'logout-intent', () => clearTimeout(asking))
    this.when(this, 'logout-complete', (reason) => {
      if (reason === menuLogout) forgetLoginForm()
      clearTimeout(asking)
      const path = this.postLogoutPath
      this.postLogoutPath = undefined
      if (path) void this.$router.replace(path)
    })
  },
})
