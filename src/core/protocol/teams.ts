import type { CaseType } from '../records/cases'
import type { Identifier } from '../records/identifiers'
import type { Priority } from '../records/priority'
import type {
  CaseCategory,
  KnownTeam,
  TeamCaseKind,
  TeamLabelList,
  TeamLevel,
  TeamNotifications,
} from '../records/teams'
import type { Request } from './envelope'

/** A team as the server sends it; its cases come separately. */
export type TeamRecord = Partial<Omit<KnownTeam, 'cases'>> & { team_uid: string }

interface OneTeam {
  team_uid: string
}

/** The fields of a team in the settings form. */
export type TeamForm = Partial<Omit<KnownTeam, 'team_uid' | 'cases' | 'case_categories'>> & {
  /** If one of these is off, its text is cleared. */
  hasAvailability?: boolean | null
  hasAutoReply?: boolean | null
  hasDisclaimer?: boolean | null
}

export interface TeamLevelChange extends OneTeam {
  /** Without any, the change applies to the sender. */
  user_uids?: string[]
  level: TeamLevel
}

export interface TeamReport extends OneTeam {
  reason: string | null
  comment: string | null
  otherReason?: string | null
}

export interface CaseMetricsFilters {
  caseTypes: CaseType[]
  /** Epoch milliseconds; nothing or an empty text leaves the range open. */
  startDate: number | '' | null
  endDate: number | '' | null
}

/** One line of the report about a team's cases. */
export interface CaseMetrics {
  case_id: number
  state: string
  subject: string
  priority: Priority
  guest_name: { first_name: string; last_name: string } | null
  creator_name: string
  claimer_name: string | null
  last_change: number
  date_created: number
  date_claimed: number | null
  date_closed: number | null
  closing_notes: string | null
  labels: string[]
  identifiers: Pick<Identifier, 'label' | 'value' | 'type'>[]
}

export interface TeamRequests {
  'my-teams': Request<void, TeamRecord[]>
  'get-team-objs': Request<string[], TeamRecord[]>
  'team-get': Request<OneTeam, TeamRecord>
  'team-labels': Request<void, TeamLabelList[]>
  /** Answered by a "team-user-settings" push. */
  'team-user-settings': Request
  'update-team-user-settings': Request<OneTeam & { settings: { notifications?: TeamNotifications } }>
  'team-create': Request<
    TeamForm & { case_categories?: Record<TeamCaseKind, CaseCategory[]> },
    unknown,
    OneTeam
  >
  'team-update': Request<
    TeamForm &
      OneTeam & { case_categories?: CaseCategory[]; case_identifiers_config?: { required?: 'off' | 'warn' } }
  >
  /** The picture as a data URL. */
  'team-save-image': Request<OneTeam & { dataURI: string }>
  'team-set-mute': Request<OneTeam & { mute: boolean }>
  'team-change-level': Request<TeamLevelChange>
  'report-team': Request<TeamReport>
  /** Gives the uids of all people who share a team with the user. */
  'my-teams-members': Request<void, string[]>
  'team-case-metrics': Request<OneTeam & { filters: CaseMetricsFilters }, CaseMetrics[]>
}

export interface TeamPushes {
  'team-push': TeamRecord | TeamRecord[]
  /** The fields that changed in the user's relation to a team. */
  'team-user-context-push': TeamRecord
  'team-labels-update': TeamLabelList | TeamLabelList[]
  'team-user-settings': (OneTeam & { notifications: TeamNotifications })[]
}
