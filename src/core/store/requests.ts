import type { ToastOptions } from '@/shared/frame/notifications/toaster'
import { command } from '../command'
import { useEventTracer } from '../event-tracer'
import { httpApi } from '../http'
import type { Envelope, ReplyOf, RequestArguments, RequestName } from '../protocol'
import type {
  EntityContext,
  FeedbackForm,
  ListQuery,
  NetworkQuery,
  NewMedicalLocation,
  PickLists,
  SearchQuery,
} from '../protocol/lookups'
import { rootMixin } from '../root-mixin'
import { withError } from '../refusal'
import { scrubLinks } from '../scrub'
import { lostReply } from '../socket'
import { wait } from '../wait'

/** `wsApi`, the one request call of every store, and the requests that belong to no store. */
export interface RequestsStore {
  /**
   * Sends one request. Never throws: the caller gets an envelope, with `error` after a refusal, also of
   * single fields, and when the connection or the answer was lost.
   */
  wsApi<N extends RequestName>(name: N, ...args: RequestArguments<N>): Promise<ReplyOf<N>>
  /** Whether an answer is a success; otherwise shows its error. Always false if the user has changed. */
  succeeded(reply: Envelope | void, options?: ToastOptions): boolean
  /** Loads a list of choices, also before signing in. */
  wsFetchList<L extends keyof PickLists>(list: L, query: ListQuery): Promise<Envelope<PickLists[L][]>>

  addMedicalLocation(location: NewMedicalLocation): Promise<ReplyOf<'add-medical-location'>>
  /** For `{ getBucket: 'feedback' }` the answer is the name of the bucket that takes attachments. */
  submitFeedback(form: FeedbackForm): Promise<ReplyOf<'feedback-form'>>
  searchNetwork(query: NetworkQuery): Promise<ReplyOf<'search-network'>>
  suggestedEntities(
    interactWith: EntityContext['interactWith'],
    interactions: string[],
  ): Promise<ReplyOf<'suggested-entities'>>
  search(query: SearchQuery): Promise<ReplyOf<'search'>>
}

/** The answers that came after their user had signed out. */
const tooLate = new WeakSet<Envelope>()

export const requests = rootMixin<RequestsStore>()({
  methods: {
    async wsApi(name, ...[data, noReply]) {
      const { trace } = useEventTracer()
      const { user_uid } = this.userObj
      while (!this.yarv) await wait(100)
      try {
        const copy = data === undefined ? undefined : JSON.parse(JSON.stringify(data))
        trace(`yarv:send:${name}`, copy, noReply ? { noReply } : {})
        const answer = this.yarv.send(name, copy, noReply)
        if (noReply) return undefined as never
        const reply = withError((await answer) ?? lostReply())
        trace(`yarv:response:${name}`, reply)
        // Logs no details, because the server's message may name a patient.
        if ((reply as Envelope).error) console.warn(`"${name}" failed`)
        if (user_uid && user_uid !== this.userObj.user_uid) tooLate.add(reply as Envelope)
        return reply as never
      } catch (failure) {
        console.error(`"${name}" could not be sent`, failure)
        return lostReply() as never
      }
    },

    succeeded(reply, options) {
      if (reply && tooLate.has(reply)) return false
      if (reply && !reply.error) return true
      this.$toaster.response(reply ?? lostReply(), options)
      return false
    },

    async wsFetchList(list, query) {
      if (this.wsConnected) return this.wsApi(list, query as never) as never
      const search = encodeURIComponent(query.searchText ?? '')
      return httpApi(`${this.config.apiHost}/api/lists/${list}?search=${search}`) as never
    },

    addMedicalLocation: command('add-medical-location'),
    submitFeedback(form) {
      return this.wsApi('feedback-form', { ...form, url: scrubLinks(window.location.href) })
    },
    searchNetwork: command('search-network'),
    suggestedEntities: command('suggested-entities', 'interactWith', 'interactions'),
    search(query) {
      return this.wsApi('search', {
        ...query,
        page: query.page || 1,
        order: query.order || 'RELEVANCE',
        itemTypes: ['chat_message', 'case_message', 'team_message', 'patient_data'],
      })
    },
  },
})
