import type { OrgMember } from '@/core/records/orgs'

/** The flags that tell how the people of an organisation sign in. */
export const signInFlags = [
  { flag: 'sso_login', label: 'SSO', isSafe: true, description: 'Single Sign On Login' },
  { flag: 'no_sso_login', label: 'SSO', isSafe: false, description: 'Invalid Single Sign On Login' },
  { flag: 'mfa_enabled', label: 'MFA', isSafe: true, description: 'Login with MFA' },
  { flag: 'no_mfa_enabled', label: 'MFA', isSafe: false, description: 'Login without MFA' },
] as const

export type SignInFlag = (typeof signInFlags)[number]

export const flagsOf = ({ flags }: OrgMember): SignInFlag[] =>
  signInFlags.filter(({ flag }) => flags?.includes(flag))
