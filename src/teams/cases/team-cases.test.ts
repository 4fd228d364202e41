import { nextTick, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import type { TeamCasesQuery } from '@/core/protocol/cases'
import { Cases } from '@/core/records/cases'
import { KnownTeams } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { mount } from '@/shared/test-mount'
import { useTeamCases } from './team-cases'

/** Opens a work list with the unread cases "icu:1" (the newest) to "icu:6", in pages of three. */
async function openUnread() {
  const team = reactive(KnownTeams([]).get('icu', true))
  const unread = reactive({ keys: [1, 2, 3, 4, 5, 6].map((id) => `icu:${id}`) })
  const server = {
    getTeamCasesUnread: () => unread.keys,
    async getMyTeamCases({ paging }: TeamCasesQuery) {
      const { offset } = paging!
      const keys = unread.keys.slice(offset, offset + 3)
      for (const key of keys) {
        if (team.cases.some(({ case_key }) => case_key === key)) continue
        const date_created = 100 - Number(key.slice(4))
        team.cases.push({ ...Cases([]).get(key, true), state: 'OPEN', date_created })
      }
      return { keys, hasMore: offset + 3 < unread.keys.length, lastLoaded: {} }
    },
  }
  let screen!: ReturnType<typeof useTeamCases>
  const host = {
    setup() {
      screen = useTeamCases(() => team, {
        sort: () => undefined,
        paging: ({ offset }) => ({ limit: 3, offset }),
      })
      return () => null
    },
  }
  const { root } = mount(
    host,
    {},
    {
      ...server,
      wsConnected: true,
      teamCasesFilterObj: { textFind: null, selectFilter: { slug: 'UNREAD', text: 'Unread' } },
      userObj: { user_uid: 'amelia' },
      getKnownCase: vi.fn(),
    },
  )
  await vi.waitFor(() => expect(screen.list.rows).toHaveLength(3))
  return { team, unread, screen, root: root as MainRoot }
}

test('all other unread cases are loaded after the user has read some', async () => {
  const { unread, screen } = await openUnread()
  unread.keys = unread.keys.slice(2)
  await nextTick()
  screen.list.want(4)
  await vi.waitFor(() => expect(screen.list.end).toBe('done'))
  expect(screen.list.rows.map(({ case_key }) => case_key)).toEqual(['icu:3', 'icu:4', 'icu:5', 'icu:6'])
})
