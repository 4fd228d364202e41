/** A feature that can be switched on for an organisation or a user. */
export interface Feature {
  /**
   * The identifier that all functions here compare and return. `needGuestTeams` repeats some of
   * these strings, so a renamed value has to be changed there too.
   */
  value: string
  label: string
  /**
   * Decides for which kind of entity `featuresFor` offers the feature.
   */
  entities: ('org' | 'user')[]
  icons: string[]
}

/**
 * The order matters: `featuresFor` keeps it, and so do the lists of added and removed features.
 */
export const adminFeatureOptions: Feature[] = [
  {
    value: 'GUEST_TEAMS',
    label: 'Guest Teams',
    entities: ['org'],
    icons: ['icon-teams', 'icon-single-message'],
  },
  {
    value: 'PATIENT_CASES',
    label: 'Patient Cases',
    entities: ['org'],
    icons: ['icon-teams', 'icon-patient', 'icon-single-message'],
  },
  {
    value: 'OUTBOUND_CASES',
    label: 'Outbound Cases',
    entities: ['org'],
    icons: ['icon-new-message', 'icon-single-message'],
  },
  { value: 'WEB_CALL', label: 'Web Call', entities: ['org', 'user'], icons: ['icon-call-phone'] },
  {
    value: 'SINGLE_SIGN_ON',
    label: 'Single Sign-On (Azure Entra ID, Okta)',
    entities: ['org'],
    icons: ['icon-windows-logo'],
  },
  { value: 'TRACE_EVENTS', label: 'Trace events', entities: ['user'], icons: ['icon-search'] },
  { value: 'TEAM_POWERLIST', label: 'Team Powerlist', entities: ['org'], icons: ['icon-teams', 'icon-list'] },
  {
    value: 'FOCUS_MODE',
    label: 'Preview Focus Mode',
    entities: ['org'],
    icons: ['icon-visible-eye', 'icon-focus-mode'],
  },
  {
    value: 'OUTBOUND_CASE_PREVIEW',
    label: 'Preview Outbound Case UI',
    entities: ['org'],
    icons: ['icon-visible-eye', 'icon-new-message', 'icon-single-message'],
  },
  {
    value: 'PREVIEW_CASE_IDENTIFIERS',
    label: 'Preview Case Identifiers',
    entities: ['org'],
    icons: ['icon-visible-eye', 'icon-edit'],
  },
  {
    value: 'AI_CASE_SUMMARY',
    label: 'Preview AI Summary',
    entities: ['org', 'user'],
    icons: ['icon-visible-eye', 'icon-zozi-stroke'],
  },
]

export const featuresFor = (entity: 'org' | 'user') =>
  adminFeatureOptions.filter(({ entities }) => entities.includes(entity))

/** Features of an organisation that work only with `GUEST_TEAMS`. */
const needGuestTeams = ['PATIENT_CASES', 'OUTBOUND_CASES']
/**
 * With only `WEB_CALL` chosen, this is true for `PATIENT_CASES` and false for `TEAM_POWERLIST`,
 * which does not depend on guest teams.
 */
export const lacksGuestTeams = (value: string, chosen: string[]): boolean =>
  needGuestTeams.includes(value) && !chosen.includes('GUEST_TEAMS')

/**
 * Gives the features to add and to remove. Untouched ones are left out, because another member of staff may
 * have changed them meanwhile.
 */
export function featureChanges(entity: 'org' | 'user', before: string[], chosen: string[]) {
  // Starting from the offered features leaves alone values that the list does not know for this
  // entity, even if they are in `before`.
  const offered = featuresFor(entity).map(({ value }) => value)
  const add = offered.filter((value) => chosen.includes(value) && !before.includes(value))
  const remove = offered.filter((value) => !chosen.includes(value) && before.includes(value))
  // Users are exempt, because the dependent features are offered only for organisations.
  const hasGuestTeams = entity === 'user' || chosen.includes('GUEST_TEAMS')
  // Without guest teams, both dependent features are removed even where `before` lacks them, since
  // it may be out of date. Clearing `GUEST_TEAMS` and `PATIENT_CASES` thus also removes
  // `OUTBOUND_CASES`; the set drops the second `PATIENT_CASES`.
  return { add, remove: hasGuestTeams ? remove : [...new Set([...remove, ...needGuestTeams])] }
}
