import type { KnownOrg } from '@/core/records/orgs'
import { isColleague } from '@/core/records/orgs'
import type { MainRoot } from '@/core/root'
import type { PickerKind, PickerProps, Picked } from './picker'
import OrgResultItem from './OrgResultItem.vue'

/** Limits which organisations can be selected. */
export interface OrgSearch {
  /** Offers only the user's own organisations in which the user has one of these features. */
  features?: string[]
  /** Offers only the user's own organisations. */
  myOrgsOnly?: boolean
  /** Uids of the suggested organisations. */
  suggested?: string[]
  /** Kinds of organisations to exclude: "invite_only", "deleted". */
  exclude?: string[]
}

/** Defines the picker for organisations. */
export function orgKind(
  root: MainRoot,
  noun: string,
  props: OrgSearch & PickerProps<Picked>,
): PickerKind<KnownOrg> {
  const { features = [], exclude = [] } = props
  const isOwnOnly = !!props.myOrgsOnly || features.length > 0
  const isOwn = (org: KnownOrg) =>
    org.approved &&
    !org.deleted &&
    isColleague(org) &&
    (!features.length || root.hasFeatureAccess(features, org))

  return {
    entity: 'org',
    noun,
    hint: `Find by ${noun} Name`,
    fields: { searchText: '' },
    known: (uid) => root.knownOrg(uid),
    nameOf: (org) => org.org_name,
    row: OrgResultItem,
    rowProps: (orgObj) => ({ orgObj }),
    query: isOwnOnly
      ? undefined
      : ({ searchText }) => ({ searchText: searchText ?? '', only: 'orgs', exclude }),
    isClosed: isOwnOnly,
    isPaged: true,
    trustsSearch: true,
    suggested: () =>
      isOwnOnly
        ? root.myOrgs
            .filter(isOwn)
            .sort((one, other) => (one.org_name ?? '').localeCompare(other.org_name ?? ''))
            .map(({ org_uid }) => org_uid)
        : (props.suggested ?? []),
    isSuggested: ({ deleted }) => !(deleted && exclude.includes('deleted')),
    submitsNone: true,
  }
}
