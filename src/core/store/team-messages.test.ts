import { beforeEach, expect, it, vi } from 'vitest'
import type { TeamMessage } from '../records/messages'
import { KnownTeams } from '../records/teams'
import { teamMessages } from './team-messages'
import { testRoot } from './test-root'

const team_uid = 'icu'

beforeEach(() => {
  for (const kind of ['warn', 'log'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
})

const message = (msg_id: number, fields: Partial<TeamMessage> = {}): TeamMessage => ({
  team_uid,
  msg_id,
  timestamp: msg_id * 10,
  user_uid: 'tom',
  body: { message: `${msg_id}` },
  history: [],
  edit_timestamp: null,
  pending: false,
  ...fields,
})

function setUp(answers: Parameters<typeof testRoot>[0]['answers'] = {}, members = {}) {
  const test = testRoot({
    slices: [teamMessages],
    answers: { 'team-message-history': { data: [message(8), message(9)] }, ...answers },
    members: {
      userObj: { user_uid: 'amelia' },
      userAttr: {},
      knownTeamsStore: [],
      myTeams: [],
      isMobile: false,
      activeTeamObj: null,
      ...members,
    },
  })
  const readers = [{ user_uid: 'tom', last_read: 1 }, { user_uid: 'amelia' }]
  const teams = KnownTeams(test.root.knownTeamsStore)
  const team = teams.upsert({ team_uid, last_msg_id: 9, members: readers as never })
  return { ...test, team }
}

it('shows a failed message until it is sent, also after the list was reset', async () => {
  const { root, push, team, sentData } = setUp({ 'send-team-message': { error: 'No room' } })
  const failed = await root.sendTeamMessage(team_uid, 'Bed 4', { meta: { reply: 9 } })
  expect(failed).toEqual({ error: 'No room' })
  expect(team.last_msg_id).toBe(9)

  root.resetTeamMessages(team_uid)
  const shown = root.teamMessages(team_uid)
  await vi.waitFor(() => expect(shown.map(({ body }) => body.message)).toEqual(['8', '9', 'Bed 4']))
  const { key } = sentData('send-team-message')[0]!
  expect(sentData('send-team-message')).toEqual([
    { team_uid, message: 'Bed 4', key: shown.at(-1)!.msg_id, meta: { reply: 9 } },
  ])
  push('new-team-message', message(10, { key, user_uid: 'amelia' }))
  expect(shown.map(({ msg_id }) => msg_id)).toEqual([8, 9, 10])
  expect(team).toMatchObject({ last_msg_id: 10, last_message_timestamp: 100 })
})

it.each([
  ['nothing', {}, undefined],
  ['the log', { isMobile: true }, 10],
  ['the log and new cases beside a work list', { activeTeamObj: { powerlist_enabled: true } }, 12],
])('leaves out %s', async (_, members, excluded) => {
  const userAttr = { hide_team_logs: excluded !== undefined }
  const { root, sentData } = setUp({}, { userAttr, ...members })
  await root.getChunkTeamMessages(team_uid, { beforeMsgId: 8 })
  const [query] = sentData('team-message-history')
  expect(query).toMatchObject({ team_uid, beforeMsgId: 8 })
  expect(query!.exclude?.types.length).toBe(excluded)
})

it("stores read marks, and sends them only for the user's own teams", () => {
  const { root, push, team, sentData } = setUp()
  const [tom, amelia] = team.members
  push('team-message-last-read', { team_uid, user_uid: 'amelia', last_read: 7 })
  push('team-message-last-read', { team_uid: 'unknown', user_uid: 'tom', last_read: 7 })
  expect([tom!.last_read, amelia!.last_read, team._myLastRead]).toEqual([1, 7, 7])

  root.markTeamMessagesRead(team_uid)
  expect(sentData('mark-team-messages-read')).toEqual([])
  ;(root as { myTeams: unknown[] }).myTeams = [team]
  root.markTeamMessagesRead(team_uid)
  expect(sentData('mark-team-messages-read')).toEqual([team_uid])
})
