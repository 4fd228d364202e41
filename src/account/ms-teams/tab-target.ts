/** The page that a link to the tab opens. */
export interface TabPage {
  type?: string
  team_uid?: string
  case_id?: number | string
  /** The uid of the user who sent the case, for whom it opens under `/cases`. */
  case_creator?: string
  group_uid?: string
  patient_uid?: string
  org_uid?: string
  hash?: string
}

/** Reads the page from the text that the host passes on from the link. */
export function readTabPage(subPageId: unknown): TabPage {
  try {
    return (typeof subPageId === 'string' ? JSON.parse(subPageId) : subPageId) ?? {}
  } catch {
    return {}
  }
}

/** Gives the path at which the main app opens. */
export function tabTarget(page: TabPage, user_uid?: string): string {
  const { type, case_creator, hash } = page
  const part = (name: keyof TabPage) => encodeURIComponent(page[name] ?? '')
  const fragment = hash ? `#${hash}` : ''
  const teamCase = `/teams/${part('team_uid')}/case/${part('case_id')}`
  switch (type) {
    case 'chat-message':
      return `/messages/${part('group_uid')}${fragment}`
    case 'case-message':
      return (case_creator === user_uid ? `/cases/${part('group_uid')}` : teamCase) + fragment
    case 'team-message':
      return `/teams/${part('team_uid')}/chat${fragment}`
    case 'new-case':
      return teamCase + fragment
    case 'patient-update':
    case 'patient-create-remote':
      return `/patients/${part('patient_uid')}${fragment}`
    case 'org-post':
      return `/orgs/${part('org_uid')}/feed${fragment}`
    case 'case-actionable':
      return teamCase
    default:
      return '/messages'
  }
}
