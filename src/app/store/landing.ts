import { takeVisit } from '@/account/external/interrupted-visit'
import { stayAt } from '@/core/per-root'
import { askTwice, insist } from '@/core/persevere'
import { isSame } from '@/core/plain'
import type { MainRoot } from '@/core/root'
import { isLostReply } from '@/core/socket/messages'
import { wait } from '@/core/wait'
import { isUsed } from '@/shared/frame/fresh-page'

declare global {
  /** Whether this page has just registered a new user. */
  var newRegistration: boolean | undefined
}

/** Public pages that stay open after a sign-in. */
const staying = [
  'Confirm-Email',
  'Confirm-Change-Email',
  'Reset-password',
  'Logout',
  'App-Store',
  'External-Login',
  'Web Integration',
]

const patience = 5000

/** Gives the path if its page requires a sign-in. The path may be untrusted: it always leads to this app. */
function privatePath({ $router }: MainRoot, path = ''): string | undefined {
  const inside = path.replace(/^\/*/, '/')
  const { path: page, meta } = $router.resolve(inside)
  const isPublic = page === '/' || page.includes('/register') || meta.noLoginRequired
  return isPublic ? undefined : inside
}

/**
 * Whether the organisation accepts users from its registration link or its single sign-on. Assumes so if the
 * server does not answer, because the set-up asks again.
 */
async function acceptsNewcomers(root: MainRoot, org_uid: string, isDirect: boolean): Promise<boolean> {
  const reply = await Promise.race([askTwice(() => root.orgGet(org_uid)), wait(patience)])
  if (!reply || isLostReply(reply)) return true
  return !!(isDirect ? reply.data?.allow_direct_registration : reply.data?.sso_provisioning_token)
}

/** Gives the path to open after a sign-in, or nothing if the user stays on the page. */
export async function landingPath(root: MainRoot): Promise<string | undefined> {
  const visit = takeVisit(root)
  const usual = await usualPath(root)
  return visit ?? usual
}

async function usualPath(root: MainRoot): Promise<string | undefined> {
  const { name, params, query } = root.$route
  const isUpgrade = name === 'Register-Upgrade'
  if (isUpgrade) return globalThis.newRegistration ? '/account/profile' : undefined
  if (staying.includes(String(name))) return undefined

  const opened = privatePath(root, root.initPath)
  let target = opened ?? '/messages'
  let setupPath = opened ?? '/account/profile'
  const data = { ...root.userAttr.regoInitData }

  const isDirect = name === 'Org-Registration'
  if (isDirect || query.SAMLResponse) {
    data.directOrgUid = String(params.org_uid ?? query.org_uid)
    data.directValid = await acceptsNewcomers(root, data.directOrgUid, isDirect)
    target = data.directValid ? `/orgs/${encodeURIComponent(data.directOrgUid)}` : '/account/profile'
    setupPath = target
  }

  if (!root.regoComplete || !root.userObj.approved) {
    const saved = privatePath(root, data.path)
    target = saved ?? target
    data.path = saved ?? setupPath
  }
  if (!data.path) return target
  const keep = async () => !(await root.userAttrAdd('regoInitData', data)).error
  if (!isSame(data, root.userAttr.regoInitData)) {
    const saved = insist(keep, stayAt(root))
    // The app is about to load a new page, which knows only what the server has stored.
    if (isUsed(root)) await Promise.race([saved, wait(patience)])
  }
  return root.buildInfo.appType === 'app' ? '/messages' : target
}
