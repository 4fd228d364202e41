import { command } from '../command'
import { unique } from '../list'
import { LookUp } from '../look-up'
import type { LoadStates, Page } from '../paged-list'
import { loadPage, pageOf } from '../paged-list'
import { perUser } from '../per-root'
import type { DataOf, Envelope, PushHandlers, ReplyOf } from '../protocol'
import type { CaseCursor, CasePushes, TeamCasesQuery } from '../protocol/cases'
import type { CaseRecord } from '../records/cases'
import { Cases } from '../records/cases'
import { KnownTeams } from '../records/teams'
import type { Root } from '../root'
import { askFor } from '../pushed'
import { rootMixin } from '../root-mixin'
import { fileCases, ownCases } from './case-index'

/** Cases and their lists. */
export interface CasesStore extends PushHandlers<CasePushes> {
  casesStore: CaseRecord[]
  casesLoadStates: LoadStates<CaseCursor>

  /** The open cases that the user has claimed, and all cases of the user's individual team. */
  readonly myClaimedAndIncomingCases: CaseRecord[]
  readonly unreadIncomingCasesCount: number
  /** The cases with an active actionable for the user. */
  readonly toActionCases: CaseRecord[]
  readonly toActionCaseKeys: string[]

  pushCase(cases: Partial<CaseRecord> | Partial<CaseRecord>[]): void
  /** The record at once; its fields fill in when the server answers. */
  knownCase(case_key: string | null | undefined): CaseRecord
  knownCase(case_keys: string[]): CaseRecord[]
  /** Adds empty records for unknown cases without asking the server. */
  bulkCaseInit(case_keys: string[]): void
  /** Loads these cases, known or not. Settles when they are stored, with whether the server answered. */
  getKnownCase(case_keys: string | string[]): Promise<boolean>
  getCaseObjs(query: DataOf<'get-case-objs'>): Promise<ReplyOf<'get-case-objs'>>
  /** One page of cases. A page that was loaded before is not asked for again unless forced. */
  getMyTeamCases(query: TeamCasesQuery, options?: { forceFetch?: boolean }): Promise<Page<CaseCursor>>
  syncClosedTeamCases(team_uid: string): Promise<void>
  /** Forgets the loaded pages, so that every list asks the server again. */
  resetCasesLoadStates(): void
  caseAddLabel(team_uid: string, case_id: number, label: string): Promise<Envelope>
  caseRemoveLabel(team_uid: string, case_id: number, label: string): Promise<Envelope>
}

const teamOf = (case_key: string) => case_key.split(':')[0]!

/** The running list requests, by team. */
const listLoads = perUser(() => new Map<string, Promise<unknown>>())

/** Loads a list of cases. Single cases of the same team are not asked for until it is there. */
async function fetchTeamCases(root: Root, query: TeamCasesQuery | { team_uid: string; state: 'CLOSED' }) {
  const loading = askFor(root, 'case', () => root.getCaseObjs(query)).then(
    async ({ reply, store, partly }) => {
      await store((cases) => root.pushCase(cases))
      void root.getKnownCase(partly(reply.data ?? []))
      return reply
    },
  )
  const loads = listLoads(root)
  const { team_uid } = query
  if (team_uid) loads.set(team_uid, loading)
  try {
    return await loading
  } finally {
    if (team_uid && loads.get(team_uid) === loading) loads.delete(team_uid)
  }
}

/** Loads these cases. Gives the keys that were refused. */
async function fetchCases(root: Root, case_keys: string[]): Promise<string[]> {
  if (!case_keys.length) return []
  const { reply, store, isOvertaken, partly } = await askFor(root, 'case', () =>
    root.getCaseObjs({ case_keys }),
  )
  const { data, hasMore } = reply
  if (!data) return case_keys
  // A case that a complete answer lacks was deleted, or the user may no longer see it.
  const known = Cases(root.casesStore)
  const answered = new Set(data.map((item) => item.case_key))
  const isLacking = (key: string) => !hasMore && !answered.has(key) && !isOvertaken(key)
  const lacking = case_keys.filter(isLacking)
  const gone = lacking.flatMap((key) => known.get(key) ?? [])
  for (const record of gone) record._loadState = 'NOT_FOUND'
  fileCases(root, gone)
  await store((cases) => root.pushCase(cases))
  void root.getKnownCase(partly(case_keys))
  return []
}

const isLoaded = (root: Root, case_key: string) => !!Cases(root.casesStore).get(case_key)?.subject

async function fetchAfterLists(root: Root, case_keys: string[]) {
  await Promise.allSettled(case_keys.map((key) => listLoads(root).get(teamOf(key))))
  return fetchCases(
    root,
    case_keys.filter((key) => !isLoaded(root, key)),
  )
}

const caseLookUp = perUser(
  (root) =>
    new LookUp(root, async (keys) => {
      // An unknown case mostly comes with its team's list if that is being loaded.
      const comesWithList = (key: string) => !isLoaded(root, key) && listLoads(root).has(teamOf(key))
      const later = keys.filter(comesWithList)
      const now = keys.filter((key) => !comesWithList(key))
      return (await Promise.all([fetchCases(root, now), fetchAfterLists(root, later)])).flat()
    }),
)

const cursorOf = (last: Partial<CaseRecord>): CaseCursor => ({
  case_key: last.case_key!,
  group_uid: last.group_uid ?? null,
  team_uid: last.team_uid ?? null,
  case_id: last.case_id ?? null,
  date_created: last.date_created ?? null,
  last_message_timestamp: last.last_message_timestamp ?? null,
})

export const _cases = rootMixin<CasesStore>()({
  ofUser: () => ({ casesStore: [], casesLoadStates: {} }),

  computed: {
    myClaimedAndIncomingCases() {
      const known = Cases(this.casesStore)
      const claimed = [...ownCases(this).claimed].map((key) => known.get(key, true))
      const { individual_team_uid } = this.userObj
      const incoming = KnownTeams(this.knownTeamsStore).get(individual_team_uid)?.cases ?? []
      return unique([...claimed, ...incoming])
    },

    unreadIncomingCasesCount() {
      const { cases, teamCases } = this.unreads
      return unique([...cases.incomingMyCases, ...teamCases.claimed]).length
    },

    toActionCases() {
      const known = Cases(this.casesStore)
      return this.toActionCaseKeys.map((key) => known.get(key, true))
    },

    toActionCaseKeys() {
      return [...ownCases(this).toAction]
    },
  },

  created() {
    this.when(this, 'connected', () => {
      // The loaded pages lack what the server pushed while the connection was lost.
      this.resetCasesLoadStates()
      const known = Cases(this.casesStore)
      caseLookUp(this).retry((key) => known.has(key) && known.get(key)?._loadState !== 'OK')
      // The pages do not tell whether a colleague has taken over one of the user's cases.
      const own = this.myClaimedAndIncomingCases.filter((record) => record.state === 'OPEN')
      void this.getKnownCase([...own.map((record) => record.case_key), ...this.toActionCaseKeys])
    })
  },

  methods: {
    pushCase(cases) {
      const known = Cases(this.casesStore)
      const list = [cases].flat().map((item): Partial<CaseRecord> => {
        const stored = known.get(item.case_key)
        const isThere = (item.subject ?? stored?.subject) && !(item.deleted ?? stored?.deleted)
        return { ...item, _loadState: isThere ? 'OK' : 'NOT_FOUND' }
      })
      const { user_uid } = this.userObj
      const changesHands = ({ case_key, claimed_by, state }: Partial<CaseRecord>) =>
        claimed_by === user_uid
          ? state === 'OPEN' && known.get(case_key)?.state === 'CLOSED'
          : claimed_by && ownCases(this).claimed.has(case_key!)
      const passed = list.filter(changesHands).map(({ case_key }) => known.get(case_key!, true))
      fileCases(this, known.upsert(list, 'COMPARE'))
      for (const record of passed) this.trigger('case-changed-hands', record)
    },

    knownCase: function (this: Root, key: string | string[] | null | undefined) {
      if (Array.isArray(key)) return key.map((one) => this.knownCase(one))
      // Without a key, gives an empty record that is not stored.
      if (!key) return Cases([]).get('', true)
      const record = Cases(this.casesStore).get(key, true)
      caseLookUp(this).want(key, !!record.subject)
      return record
    } as CasesStore['knownCase'],

    bulkCaseInit(case_keys) {
      Cases(this.casesStore).bulkInit(case_keys)
    },

    getKnownCase(case_keys) {
      return caseLookUp(this).load([case_keys].flat().filter(Boolean))
    },

    getCaseObjs: command('get-case-objs'),

    getMyTeamCases(query, { forceFetch } = {}) {
      const load = async () => {
        const reply = await fetchTeamCases(this, query)
        const error = reply.data ? reply.error : (reply.error ?? 'Something went wrong.')
        return pageOf({ ...reply, error }, (record) => record.case_key!, cursorOf)
      }
      return loadPage(this.casesLoadStates, query, load, forceFetch)
    },

    async syncClosedTeamCases(team_uid) {
      await fetchTeamCases(this, { team_uid, state: 'CLOSED' })
    },

    resetCasesLoadStates() {
      this.casesLoadStates = {}
    },

    caseAddLabel: command('team-case-add-label', 'team_uid', 'case_id', 'label'),
    caseRemoveLabel: command('team-case-remove-label', 'team_uid', 'case_id', 'label'),

    'on-case-push'(cases) {
      this.pushCase(cases)
      const known = Cases(this.casesStore)
      for (const item of [cases].flat()) {
        const record = known.get(item.case_key!, true)
        const { case_key, team_uid, group_uid, date_created, status_weight, priority_weight } = record
        this.trigger('on-case-update', { team_uid, case_key, date_created, status_weight, priority_weight })
        if (group_uid) this.knownChatThreadGroup(group_uid)
      }
    },
  },
})
