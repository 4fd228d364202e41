import { Upsertable } from './upsertable'

export interface Integration {
  int_key: string
  integration: string | null
  alias: string | null
  endPointUrl: string | null
  type: string | null
  team_uids: string[]
  org_uid: string | null
  last_used: number | null
  disabled: boolean
  create_date: number | null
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
