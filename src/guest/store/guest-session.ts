import { rootMixin } from '@/core/root-mixin'
import { givingWay } from '@/core/store/sign-in'
import { beginPage, isLeaving, isUsed, loadAnew } from '@/shared/frame/fresh-page'
import { tellWhoseAccount } from '@/shared/frame/whose-account'
import { isStartOf, startPathOf } from '../new-chats'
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

/** Whoever presses such a link is its guest, although the browser may know another one. */
async function validateFastLogin(root: GuestRoot, key?: string) {
  if (!key) return
  const { path, query } = root.$route
  const ownChats = startPathOf(root)
  const before = root.userObj.user_uid
  try {
    const { data } = await root.validateLoginKey(key)
    if (data?.user_uid !== root.userObj.user_uid) await root.$router.replace(ownChats)
    else if (data?.user_uid !== before) tellWhoseAccount(root, data!)
  } catch (failure) {
    console.warn('The link does not sign in:', (failure as Error).message)
    if (root.userObj.token) await root.$router.replace({ path, query })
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

async function leave(root: GuestRoot) {
  const path = root.postLogoutPath
  root.postLogoutPath = undefined
  isLeaving.value = isUsed(root)
  if (isLeaving.value) await loadAnew(root, path ?? root.$route.fullPath)
  if (path) await root.$router.replace(path)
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
    beginPage(this)
    this.when(this, 'initialized', async () => {
      const key = loginKeyIn(this)
      // Keys and tokens are known in the region of the team.
      await this.followTeamRegion()
      if (!isLeaving.value) await validateFastLogin(this, key)
    })
    this.when(this, 'login-success', () => {
      clearTimeout(asking)
      asking = setTimeout(() => this.askNotificationPermission(), askAfter)
      // The key may belong to somebody else than the stored session.
      if (!this.isInitialized) return
      const { path, query } = this.$route
      if (isUsed(this)) void loadAnew(this, this.$router.resolve({ path, query }).fullPath)
      else if (loginKeyIn(this)) void this.$router.replace({ path, query })
    })
    this.when(this, 'logout-intent', () => clearTimeout(asking))
    this.when(this, 'logout-complete', (reason) => {
      if (reason === menuLogout) forgetLoginForm()
      clearTimeout(asking)
      if (reason !== givingWay) void leave(this)
    })
  },
})
