/*
 * Types the requests that list integrations, create one and change one; a creation or change is
 * answered with a single `Integration`.
 */
import type { Integration } from '../records/integrations'
import type { Request } from './envelope'

export interface IntegrationForm {
  editing: boolean
  alias: string | null
  type: string | null
  org_uid: string | null
  team_uids: string[]
  include_user_teams: boolean
}

/**
 * `int_key` is required again after `Partial`, because it names the integration to change.
 */
export type IntegrationChange = Partial<Integration> & { int_key: string; expired?: boolean }

export interface IntegrationRequests {
  'my-integrations': Request<void, Integration[]>
  'new-integration': Request<IntegrationForm, Integration>
  /** With `expired` the integration is removed. */
  'change-integration': Request<IntegrationChange, Integration>
  'change-integration-status': Request<{ int_key: string; disabled: boolean }, Integration>
}
