import { Upsertable } from './upsertable'

/** An endpoint through which an outside clinical system passes patients and studies into Zozi. */
export interface Integration {
  int_key: string
  integration: string | null
  /** The owner's own name for it. */
  alias: string | null
  endPointUrl: string | null
  type: string | null
  team_uids: string[]
  org_uid: string | null
  last_used: number | null
  disabled: boolean
  create_date: number | null
  /** The owner's own teams receive the patients too. */
  include_user_teams?: boolean
}

export const Integrations = Upsertable<Integration, 'int_key'>('int_key', {
  integration: null,
  alias: null,
  endPointUrl: null,
  type: null,
  team_uids: [],
  org_uid: null,
  last_used: null,
  disabled: false,
  create_date: null,
})
