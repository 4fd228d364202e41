import type { LocationQuery } from 'vue-router'

/** Gives what a provider of single sign-on has sent back in the address of the page. */
export function providerAnswer({ org_uid, SAMLResponse, oidc, code }: LocationQuery) {
  if (org_uid && SAMLResponse) return { org_uid, SAMLResponse }
  if (oidc && code) return { oidc, code }
}
