import { rootMixin } from '@/core/root-mixin'
import { givingWay } from '@/core/store/sign-in'
import { beginPage, isLeaving, isUsed, loadAnew } from '@/shared/frame/fresh-page'
import { tellWhoseAccount } from '@/shared/frame/whose-account'
import { isStartOf, startPathOf } from '../new-chats'
import type { GuestRoot } from '../root'
import { chatPathIn } from '../router'
import { forgetLoginForm } from '../sign-in/form'

/** The reason of a logout by the button in the menu. */
export const menuLogout = 'guest menu logout'

/** Delay between the sign-in and the question for permission to send notifications (ms). */
const askAfter = 20_000
let asking: ReturnType<typeof setTimeout> | undefined

/** Gives the key with which a link signs its guest in. Other hashes lead to a message of the thread. */
function loginKeyIn({ $route }: GuestRoot): string | undefined {
  const hash = $route.hash.slice(1)
  const isJump = hash.split(',').every((item) => /^\d*$/.test(item) || item === 'force-scroll-to-bottom')
  return isJump ? undefined : hash
}

/** Signs in the guest to whom the link was sent, also if another guest is signed in in this browser. */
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

/** Opens the chat that the token in the link stands for, once the guest is signed in. */
async function validateOutboundToken(root: GuestRoot) {
  const { $route, $router, userObj } = root
  const { guest_outbound_token: sent } = $route.query
  if (!userObj.token || typeof sent !== 'string') return
  const reply = await root.validateOutboundGuestToken(sent).catch(() => ({
    // Shows no error if the guest has the chat open already.
    error: isStartOf($route)
      ? 'The chat could not be opened. Please check your connection and use the link again.'
      : undefined,
    guest_case_link: undefined,
  }))
  // Stops if the guest has signed out or opened another page meanwhile.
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

/** Handles the beginning and the end of a guest's session. */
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
      // Changes to the team's region first, because only its server knows the key.
      await this.followTeamRegion()
      if (!isLeaving.value) await validateFastLogin(this, key)
    })
    this.when(this, 'login-success', () => {
      clearTimeout(asking)
      asking = setTimeout(() => this.askNotificationPermission(), askAfter)
      // Keeps the key while the stored session is being restored, because it may belong to another guest.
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
