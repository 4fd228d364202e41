import { isColleague } from '@/core/records/orgs'
import type { KnownTeam } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useWarnExternal } from './external'
import type { CustomSearch, Picked, PickerKind, PickerProps } from './picker'
import TeamResultItem from './TeamResultItem.vue'

/** Props of all pickers for teams and their form fields. */
export interface TeamPickerProps<Value extends Picked = Picked> extends PickerProps<Value> {
  maxPicks?: number | false
  warnExternal?: boolean
  customSearchHandler?: CustomSearch | null
  /** Organisations to which the search is limited. */
  orgPool?: string[]
  /** Lists all teams of `orgPool` at once. */
  autoSearchBlank?: boolean
  /** Lets the user limit the search to one organisation; `suggest` defines the suggested ones. */
  orgSelection?: false | { suggest?: 'suggestedTeams' | 'myOrgs' | string[] }
  /** Teams for which it gives false are not listed. */
  extraValidation?: ((team: KnownTeam) => boolean) | null
}

/** Defines the picker for teams. */
export function useTeamKind(props: TeamPickerProps): PickerKind<KnownTeam> {
  const root = useRoot<MainRoot>()
  const { isExternalTeam } = useWarnExternal(props)
  const orgPool = props.orgPool ?? []

  function orgsToSuggest(teams: KnownTeam[]): string[] {
    const suggest = (props.orgSelection || {}).suggest ?? []
    if (suggest === 'suggestedTeams') return teams.flatMap(({ org_uid }) => org_uid ?? [])
    if (suggest !== 'myOrgs') return suggest
    return root.myOrgs.filter(isColleague).map(({ org_uid }) => org_uid)
  }

  return {
    entity: 'team',
    noun: 'Team',
    hint: 'Find by Team Name',
    fields: { searchText: '', org_uid: null },
    known: (uid) => root.knownTeam(uid),
    nameOf: (team) => team.name,
    row: TeamResultItem,
    rowProps: (teamObj) => ({ teamObj, hideMeta: true }),
    query: ({ searchText, org_uid }) => ({
      searchText: searchText ?? '',
      only: 'teams',
      orgPool: org_uid ? [org_uid] : orgPool,
    }),
    searchesBlank: props.autoSearchBlank && orgPool.length > 0,
    isSuggested: ({ team_uid, name, org_uid, deleted, individual_uid, ...team }) =>
      !name ||
      (!deleted &&
        !individual_uid &&
        (team.public ||
          root.myOrgs.some((org) => org.org_uid === org_uid) ||
          root.myTeams.some((own) => own.team_uid === team_uid && own.myLevel !== 'REMOVED'))),
    isListed: (team) => props.extraValidation?.(team) ?? true,
    sorted: (teams, { hasText }) =>
      hasText ? [...teams].sort((one, other) => (one.name ?? '').localeCompare(other.name ?? '')) : teams,
    isExternal: ({ team_uid }) => isExternalTeam(team_uid),
    orgFilter: (teams) => (props.orgSelection ? { suggested: orgsToSuggest(teams) } : undefined),
  }
}
