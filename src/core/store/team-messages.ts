import { isPlainObj } from '../list'
import { perRoot } from '../per-root'
import type { Envelope, PushHandlers } from '../protocol'
import type { ChunkQuery, TeamChatPushes } from '../protocol/messages'
import type { AttachedMedia, MessageBody, TeamMessage } from '../records/messages'
import { TeamThreadContent, teamTypesOf } from '../records/messages'
import { KnownTeams } from '../records/teams'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { processHtmlTags, processText } from '../text'
import type { SendOptions } from './chat-messages'
import type { SendReply } from './thread-engine'
import { Threads } from './thread-engine'
import { threadSharing } from './thread-sharing'

/** The chat inside each team. */
export interface TeamMessagesStore extends PushHandlers<TeamChatPushes> {
  /** The loaded messages of each team: one unbroken run, oldest first, unconfirmed ones last. */
  teamThreadMessageStore: Record<string, TeamMessage[]>
  /** Messages that were asked for one by one. */
  searchTeamThreadMessageStore: Record<string, TeamMessage[]>
  /** Whether the latest load brought messages. */
  teamMessagesSynced: Record<string, boolean>

  pushTeamMessage(messages?: TeamMessage | TeamMessage[], team_uid?: string): void
  /** Gives the team's list at once, and loads its newest messages, or those around one. */
  teamMessages(team_uid: string, aroundMsgId?: number): TeamMessage[]
  /** Loads messages without storing them. */
  getChunkTeamMessages(team_uid: string, query?: ChunkQuery): Promise<TeamMessage[]>
  /** Gives the message if it is loaded; otherwise asks for it. */
  knownTeamMessage(team_uid: string, msg_id: number): TeamMessage | undefined
  syncKnownTeamMessage(team_uid: string, msg_id: number): Promise<void>
  /** Empties the team's list, except for unsent messages. */
  resetTeamMessages(team_uid: string): void

  /** As `sendChat`. */
  sendTeamMessage(
    team_uid: string,
    text: string,
    options?: SendOptions | number,
  ): Promise<SendReply<TeamMessage> | undefined>
  editTeamMessage(team_uid: string, msg_id: number, body: MessageBody): Promise<Envelope>
  sendTeamMedia(team_uid: string, media: AttachedMedia): Promise<Envelope>
  sendTeamSharePatient(team_uid: string, patient_uid: string | string[]): Promise<Envelope>

  markTeamMessagesRead(team_uid: string): void
  updateTeamLastRead(mark: TeamChatPushes['team-message-last-read']): void
}

/** The message types hidden with the log; also those about cases while a work list shows them. */
function excludeTeamMsgTypes(root: Root): string[] {
  const besideWorkList = !root.isMobile && root.activeTeamObj?.powerlist_enabled
  return [...teamTypesOf('thread-line-log'), ...(besideWorkList ? teamTypesOf('thread-line-case') : [])]
}

const history = (root: Root, team_uid: string, query?: ChunkQuery) =>
  root.wsApi('team-message-history', {
    team_uid,
    ...query,
    ...(root.userAttr.hide_team_logs && { exclude: { types: excludeTeamMsgTypes(root) } }),
  })

/** The chats of all teams. */
export const teamThreads = perRoot(
  (root) => {
    const storedTeam = (team_uid: string) => KnownTeams(root.knownTeamsStore).get(team_uid)
    return new Threads<TeamMessage>({
      root,
      name: 'team',
      records: TeamThreadContent,
      lists: root.teamThreadMessageStore,
      singles: root.searchTeamThreadMessageStore,
      synced: root.teamMessagesSynced,
      nameOf: (team_uid) => storedTeam(team_uid)?.name,
      fetchChunk: (team_uid, query) => history(root, team_uid, query),
      fetchSingle: (team_uid, msg_id) => root.wsApi('get-team-message', { team_uid, msg_id }),
      newestId: (team_uid) => storedTeam(team_uid)?.last_msg_id ?? 0,
      raiseNewest(team_uid, { msg_id, timestamp, user_uid }) {
        const team = storedTeam(team_uid)
        if (!team || msg_id <= (team.last_msg_id ?? 0)) return
        team.last_msg_id = msg_id
        team.last_message_timestamp = timestamp
        // The author of a message has read all earlier ones.
        if (user_uid) root.updateTeamLastRead({ team_uid, user_uid, last_read: timestamp })
      },
      deliver: ({ team_uid, key, body: { message, meta } }) =>
        root.wsApi('send-team-message', { team_uid: team_uid!, message: message!, key: key!, meta }),
      edit: (team_uid, msg_id, body) => root.editTeamMessage(team_uid, msg_id, body),
    })
  },
  (root) => root.teamThreadMessageStore,
)

export const teamSharing = threadSharing('team', teamThreads)

/** Marks the loaded messages as incomplete, because the user no longer receives new ones. */
export const interruptTeamThread = (root: Root, team_uid: string): void =>
  teamThreads(root).interrupt(team_uid)

export const teamMessages = rootMixin<TeamMessagesStore>()({
  ofUser: () => ({
    teamThreadMessageStore: {},
    searchTeamThreadMessageStore: {},
    teamMessagesSynced: {},
  }),

  created() {
    this.when(this, 'connected', () => teamThreads(this).reconnected())
  },

  methods: {
    pushTeamMessage(messages, team_uid) {
      const list = [messages ?? []].flat()
      const uid = team_uid ?? list[0]?.team_uid
      if (uid) teamThreads(this).receive(uid, list)
    },

    teamMessages(team_uid, aroundMsgId) {
      return teamThreads(this).load(team_uid, aroundMsgId)
    },

    async getChunkTeamMessages(team_uid, query) {
      return (await history(this, team_uid, query)).data ?? []
    },

    knownTeamMessage(team_uid, msg_id) {
      return teamThreads(this).known(team_uid, msg_id)
    },

    async syncKnownTeamMessage(team_uid, msg_id) {
      await teamThreads(this).fetchSingle(team_uid, msg_id)
    },

    resetTeamMessages(team_uid) {
      if (!team_uid) return console.warn('Missing team_uid parameter in resetTeamMessages')
      teamThreads(this).reset(team_uid)
      this.teamMessagesSynced[team_uid] = false
    },

    sendTeamMessage(team_uid, text, options = {}) {
      const isOlderForm = typeof options === 'number'
      if (isOlderForm) console.warn('sendTeamMessage takes the message to resend as an option')
      const { resendMsgId, meta }: SendOptions = isOlderForm ? { resendMsgId: options } : options
      return teamThreads(this).send(team_uid, text, resendMsgId, {
        team_uid,
        user_uid: this.userObj.user_uid,
        body: isPlainObj(meta) ? { meta } : {},
      })
    },

    editTeamMessage(team_uid, msg_id, body) {
      const message = processText(body.message ?? '')
      const changed = { ...body, message }
      const answer = teamSharing.correct(this, team_uid, msg_id, changed, () =>
        this.wsApi('edit-team-message', { team_uid, msg_id, body: changed }),
      )
      return teamThreads(this).edited(team_uid, msg_id, changed, answer)
    },

    sendTeamMedia(team_uid, media) {
      return teamSharing.shareFiles(this, team_uid, media, () => {
        const note = media.note && processHtmlTags(media.note)
        return this.wsApi('send-team-media', { team_uid, media: { ...media, note } })
      })
    },

    sendTeamSharePatient(team_uid, patient_uid) {
      return teamSharing.sharePatients(this, team_uid, [patient_uid].flat(), (uids) =>
        this.wsApi('send-team-share-patient', { team_uid, patient_uid: uids }),
      )
    },

    markTeamMessagesRead(team_uid) {
      if (!this.myTeams.some((team) => team.team_uid === team_uid)) return
      console.log('Mark Team Messages Read OK: ', team_uid)
      void this.wsApi('mark-team-messages-read', team_uid, true)
    },

    updateTeamLastRead({ team_uid, user_uid, last_read }) {
      const team = KnownTeams(this.knownTeamsStore).get(team_uid)
      const member = team?.members.find((one) => one.user_uid === user_uid)
      if (!team || !member) return console.log('no team found')
      member.last_read = last_read
      if (user_uid === this.userObj.user_uid) team._myLastRead = last_read
    },

    'on-new-team-message'(message) {
      this.pushTeamMessage(message)
    },

    'on-updated-team-message'(message) {
      if (message.team_uid) teamThreads(this).correct(message.team_uid, message)
    },

    'on-team-message-last-read'(mark) {
      this.updateTeamLastRead(mark)
    },
  },
})
