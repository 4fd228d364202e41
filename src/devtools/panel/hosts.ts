/*
 * Offers the servers that a page may switch to and carries out the switch. The choice is stored
 * under one key and takes effect through a reload, after the session has ended.
 */
import type { Config } from '@/core/config'
import { productDomain } from '@/core/deployment'
import { guestAliasesByEnv, guestEnvByHostStr, guestLocationStrType } from '@/core/guest-hosts'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import { wait } from '@/core/wait'

/** Gives the hosts whose servers the page can use. */
export function hostOptions({ actualHost, staticHost, host }: Config): string[] {
  const kind = guestLocationStrType(actualHost, guestAliasesByEnv(guestEnvByHostStr(actualHost)))
  // An empty list means no choice: within a frame, or on a host of the alias kind.
  if (window.top !== window.self || kind === 'alias') return []
  const named = (environment: string) =>
    `https://${kind === 'zozi' ? 'guest' : 'app'}${environment}.${productDomain}`
  const preproduction = named('-preproduction')
  const rare = [actualHost, staticHost].includes(preproduction) ? [preproduction] : []
  // The set drops repeated hosts and keeps the first position of each.
  return [...new Set([named('-staging'), named(''), ...rare, actualHost, host])]
}

/** Signs out before the page changes to another server. */
export async function changeHost(root: Root, chosen: string): Promise<void> {
  if (root.userObj.token) void root.userLogout('another host was chosen')
  // The logout is not awaited; the loop watches for the token to go, and reloads only then.
  while (root.userObj.token) await wait(100)
  persist.setItem('qe:forceHost', chosen === root.config.actualHost ? null : chosen)
  location.reload()
}
