/*
 * Keeps the records of other users, the uids of contacts and the contact groups of the signed-in
 * user. Reading a record returns it at once and puts its uid into a shared look-up, which batches
 * requests and merges the answers into the same store. Contact lists hold uids only and are joined
 * with the records when read, so a list can be there before its people. Connections load the
 * lists, and server pushes change them in between; loaders therefore leave out of an answer
 * whatever a push has overtaken during the request.
 */
import { command } from '../command'
import { debounce } from '../debounce'
import { remove, upsert } from '../list'
import { LookUp } from '../look-up'
import { perRoot, perUser, stayAt } from '../per-root'
import { loadOnConnection } from '../persevere'
import type { ContactProfile, PeoplePushes, PeopleRequests, UserReport } from '../protocol/people'
import type { Envelope, PushHandlers, ReplyOf } from '../protocol'
import type { ContactGroup, KnownUser, OnlineStatus } from '../records/people'
import { addContactGroupLabel, KnownUsers } from '../records/people'
import type { KnownTeam } from '../records/teams'
import { isInTeam } from '../records/teams'
import { isSame } from '../plain'
import type { Root } from '../root'
import { askFor, takePush } from '../pushed'
import { rootMixin } from '../root-mixin'

/** Other users, contacts and contact groups. */
export interface UsersStore extends PushHandlers<PeoplePushes> {
  /**
   * Also holds empty records that wait for an answer, and transient users.
   */
  knownUserStore: KnownUser[]
  myContactsStore: string[]
  /**
   * Holds the uids as answered; the user's own teams and deleted ones are filtered out on reading.
   */
  myTeamContactsStore: string[]
  myContactGroupsStore: ContactGroup[]
  suggestedContactsStore: string[]

  knownUsers: KnownUser[]
  /** The contacts whose records have arrived. */
  myContacts: KnownUser[]
  /** Teams that are contacts, without the teams that the user is in. */
  myTeamContacts: KnownTeam[]
  myContactGroups: ContactGroup[]
  /** Uids of people the user may know. */
  suggestedContacts: string[]

  /** The record at once; its fields fill in when the server answers. */
  knownUser(uid: string | null | undefined): KnownUser
  /** Loads these, known or not, and settles when they are stored; `now` sends the request at once. */
  getKnownUsers(uids: string | string[], now?: boolean): Promise<boolean>
  /** Adds a user outside the network, who is known to this page only and never asked for. */
  pushTransientUsers(user: Partial<KnownUser> & { user_uid: string }): void
  /**
   * The look-up sends its batches through this and stores the reply itself.
   */
  getContactObjs(uids: string[]): Promise<ReplyOf<'get-contact-objs'>>

  /** Loads the contacts. They count as loaded only when the server has answered, not after a refusal. */
  getMyContacts(): Promise<Envelope<string[]>>
  /**
   * Calls close together share one request, through a 500 ms debounce.
   */
  getSuggestedContacts(): Promise<void>
  getMyContactGroups(): Promise<Envelope>
  /**
   * The profile goes to the caller and is not stored; profession and specialty are reduced to
   * their labels.
   */
  getContact(uid: string): Promise<Envelope<ContactProfile>>
  /** Always refused: connections are no longer made by hand. */
  addContact(uid: string): Promise<Envelope>
  /**
   * Leaves the contact lists alone: the entry goes when the 'remove-contact' push arrives.
   */
  removeContact(uid: string): Promise<Envelope>
  findContacts(query: PeopleRequests['find-contacts']['data']): Promise<ReplyOf<'find-contacts'>>
  reportUser(report: UserReport): Promise<Envelope>
  /** Without a status, it is cleared. */
  setOnlineStatus(status?: OnlineStatus | null): Promise<Envelope>

  /**
   * This and the four calls below that answer with a group store that group at once.
   */
  contactGroupCreate(contactUids: string[]): Promise<Envelope<ContactGroup>>
  contactGroupAddUser(groupUid: string, contactUids: string[]): Promise<Envelope<ContactGroup>>
  contactGroupRemoveUser(groupUid: string, contactUids: string[]): Promise<Envelope<ContactGroup>>
  contactGroupSaveMeta(changes: ContactGroup): Promise<Envelope<ContactGroup>>
  contactGroupSaveimage(
    image: PeopleRequests['contact-group-save-image']['data'],
  ): Promise<Envelope<ContactGroup>>
  contactGroupDelete(groupUid: string): Promise<Envelope<string>>
  pushContactGroup(group: ContactGroup): void
}

/**
 * These requests answer with plain uids. The type does not tie them to a store, so the caller of
 * `loadUids` must pass the matching one.
 */
type UidList = 'my-contacts-array' | 'my-team-contacts-array' | 'people-i-may-know'
type UidListStore = 'myContactsStore' | 'myTeamContactsStore' | 'suggestedContactsStore'

/** Loads a list of uids. An unchanged list is not replaced, so that no view re-renders. */
async function loadUids(root: Root, name: UidList, store: UidListStore): Promise<Envelope<string[]>> {
  const { reply, isOvertaken } = await askFor(root, 'contact', () => root.wsApi(name))
  // A removed contact may still be suggested.
  const isGone = (uid: string) => name !== 'people-i-may-know' && isOvertaken(uid)
  // Without data in the reply this is undefined and the stored list stays, while an empty answer
  // does empty it.
  const uids = reply.data?.filter((uid) => !isGone(uid))
  if (uids && !isSame(uids, root[store])) root[store] = uids
  return reply
}

/**
 * Collects the uids wanted by views and loaders into batches. The function returns the uids that
 * must be sent again: the whole batch after a refusal, none after an answer.
 */
const userLookUp = perUser((root) => {
  const known = KnownUsers(root.knownUserStore)
  return new LookUp(root, async (uids) => {
    // Checked when the batch is sent, because a user may be pushed as transient after the look-up
    // was queued.
    const inNetwork = uids.filter((uid) => !known.get(uid)?._transient)
    if (!inNetwork.length) return []
    const { reply, store, partly } = await askFor(root, 'user', () => root.getContactObjs(inNetwork))
    if (reply.error) return inNetwork
    // Must finish before the load states below are derived from the stored records. 'COMPARE'
    // keeps equal data from triggering watchers.
    await store((people) => known.upsert(people, 'COMPARE'))
    // Walks the uids asked for, not those answered: if Amelia and Tom are asked for and only
    // Amelia comes, Tom's empty record becomes 'NOT_FOUND'. Uids without a record are skipped.
    for (const user of inNetwork.flatMap((uid) => known.get(uid) ?? []))
      user._loadState = user.first_name ? 'OK' : 'NOT_FOUND'
    // Not awaited, so that this batch settles without the follow-up load.
    void root.getKnownUsers(partly(inNetwork))
    return []
  })
})

/**
 * One debounced function per root, so that a reconnect and a removed contact shortly after lead to
 * a single request.
 */
const suggestionsLoad = perRoot((root) =>
  debounce(async () => {
    await loadUids(root, 'people-i-may-know', 'suggestedContactsStore')
  }, 500),
)

const contactGroupsLoad = perRoot((root) =>
  debounce(async () => {
    const { reply, isOvertaken } = await askFor(root, 'contactGroup', () => root.wsApi('my-contact-groups'))
    // Returns before `wsCompleted`, so a refused list does not count as loaded.
    if (reply.error) return reply
    // The label has to be added before the comparison below, since stored groups carry it and
    // would otherwise always differ.
    const answered = reply.data?.filter((group) => !isOvertaken(group)).map(addContactGroupLabel)
    // Stored groups that a push changed during the request win over the answer. If g1 was pushed
    // meanwhile and the answer is [g1, g2], the result is g2 from the answer, then the stored g1.
    const groups = answered && [...answered, ...root.myContactGroupsStore.filter(isOvertaken)]
    if (groups && !isSame(groups, root.myContactGroupsStore)) root.myContactGroupsStore = groups
    root.wsCompleted('my-contact-groups')
    return reply
  }, 500),
)

/**
 * Stores the group from the reply without waiting for a push; a reply without data changes
 * nothing. The caller gets the reply either way.
 */
async function takeContactGroup<R extends Envelope<ContactGroup>>(root: Root, request: Promise<R>) {
  const reply = await request
  if (reply.data) root.pushContactGroup(reply.data)
  return reply
}

/**
 * Gives 'Nurse' for both { label: 'Nurse' } and 'Nurse'; null and undefined pass through.
 */
const labelOf = (entry: unknown) =>
  entry && typeof entry === 'object' ? (entry as { label?: string }).label : entry

/**
 * Checks the length only, not the form of the uid.
 */
const isUid = (uid: unknown): uid is string => typeof uid === 'string' && uid.length === 36

export const _users = rootMixin<UsersStore>()({
  ofUser: () => ({
    knownUserStore: [],
    myContactsStore: [],
    myTeamContactsStore: [],
    myContactGroupsStore: [],
    suggestedContactsStore: [],
  }),

  computed: {
    knownUsers() {
      return this.knownUserStore
    },
    myContacts() {
      // Skips contacts that are still loading, because `knownUser` would create thousands of empty records.
      const known = KnownUsers(this.knownUserStore)
      // The last name tells a loaded record from an empty one that `knownUser` has created. The
      // order is that of the uid list.
      return this.myContactsStore.flatMap((uid) => known.get(uid) ?? []).filter((user) => user.last_name)
    },
    myTeamContacts() {
      // Being listed in `myTeams` is not enough: a team is left out only if the user's level there
      // counts as membership.
      const ownTeams = this.myTeams.filter((team) => isInTeam(team.myLevel))
      const ownUids = new Set(ownTeams.map((team) => team.team_uid))
      // Teams whose record has no name yet are left out until it arrives.
      return this.myTeamContactsStore
        .filter((uid) => !ownUids.has(uid))
        .map((uid) => this.knownTeam(uid))
        .filter((team) => team.name && !team.deleted)
    },
    myContactGroups() {
      return this.myContactGroupsStore
    },
    suggestedContacts() {
      return this.suggestedContactsStore
    },
  },

  created() {
    this.when(this, 'connected', () => {
      // Asks again for people without a first name, those marked 'NOT_FOUND' included. Transient
      // users may pass this test, but the batch drops them.
      userLookUp(this).retry((uid) => !KnownUsers(this.knownUserStore).get(uid)?.first_name)
      if (!this.config.isGuestApp) void this.getSuggestedContacts()
    })
    // The guest app looks up single users but loads no contacts, groups or suggestions.
    if (this.config.isGuestApp) return
    loadOnConnection(this, () => this.getMyContacts())
    loadOnConnection(this, () => this.getMyContactGroups())
  },

  methods: {
    knownUser(uid) {
      // This object is not stored, so it stays empty.
      if (!isUid(uid)) return {} as KnownUser
      // Creates the record if there is none, so that the later answer fills the object the view
      // already holds.
      const user = KnownUsers(this.knownUserStore).get(uid, true)
      // Reported on every read, even for a known user, because a look can bring a planned refresh
      // forward.
      userLookUp(this).want(uid, !!user.first_name)
      return user
    },

    getKnownUsers(uids, now) {
      return userLookUp(this).load([uids].flat(), now)
    },

    pushTransientUsers(user) {
      // The flag comes last so that it wins over the given fields; it keeps the uid out of every
      // batch.
      KnownUsers(this.knownUserStore).upsert({ ...user, _transient: true })
    },

    getContactObjs: command('get-contact-objs'),

    async getMyContacts() {
      // Has to be taken before the first await, while the user who asked is still signed in.
      const isHere = stayAt(this)
      const reply = await loadUids(this, 'my-contacts-array', 'myContactsStore')
      await loadUids(this, 'my-team-contacts-array', 'myTeamContactsStore')
      // Skipped if the user has signed out meanwhile.
      if (reply.data && isHere()) {
        const known = KnownUsers(this.knownUserStore)
        // People without a name load now, while `refresh` spreads the rest over time. With 2000
        // known contacts and one newcomer, a single uid is sent at once.
        void this.getKnownUsers(reply.data.filter((uid) => !known.get(uid)?.first_name))
        void userLookUp(this).refresh(reply.data)
        // Means that the list is there; the records may still be on their way.
        this.wsCompleted('my-contacts')
      }
      return reply
    },

    getSuggestedContacts() {
      return suggestionsLoad(this)()
    },

    getMyContactGroups() {
      return contactGroupsLoad(this)()
    },

    async getContact(uid) {
      const reply = await this.wsApi('contact-profile', { contact_uid: uid })
      const { data } = reply
      if (data) {
        // Undefined if no location is marked as primary.
        data.location = data.locations?.find((location) => location.primary)
        data.profession = labelOf(data.profession) as string
        data.specialty = labelOf(data.specialty) as string
      }
      return reply
    },

    async addContact() {
      return { error: 'No longer available' }
    },

    async removeContact(uid) {
      const reply = await this.wsApi('remove-contact', { contact_uid: uid })
      // Runs after a refusal too, and is not awaited, so the caller gets the reply without the
      // debounce delay.
      void this.getSuggestedContacts()
      return reply
    },

    findContacts: command('find-contacts'),
    reportUser: command('report-user'),

    setOnlineStatus(status) {
      return this.wsApi('set-user-online-status', status ?? null)
    },

    contactGroupCreate(contactUids) {
      return takeContactGroup(this, this.wsApi('contact-group-create', { contact_uids: contactUids }))
    },

    contactGroupAddUser(groupUid, contactUids) {
      const members = { contact_group_uid: groupUid, contact_uids: contactUids }
      return takeContactGroup(this, this.wsApi('contact-group-add-user', members))
    },

    contactGroupRemoveUser(groupUid, contactUids) {
      const members = { contact_group_uid: groupUid, contact_uids: contactUids }
      return takeContactGroup(this, this.wsApi('contact-group-remove-user', members))
    },

    contactGroupSaveMeta(changes) {
      return takeContactGroup(this, this.wsApi('contact-group-save-meta', changes))
    },

    contactGroupSaveimage(image) {
      return takeContactGroup(this, this.wsApi('contact-group-save-image', image))
    },

    async contactGroupDelete(groupUid) {
      const reply = await this.wsApi('contact-group-delete', groupUid)
      // Takes the same way as a push from the server. The uid passed in stands in when the reply
      // carries none.
      if (!reply.error) takePush(this, 'remove-contact-group', reply.data ?? groupUid)
      return reply
    },

    pushContactGroup(group) {
      upsert(this.myContactGroupsStore, addContactGroupLabel(group), 'contact_group_uid')
    },

    'on-add-contact'() {
      console.error('this should not happen, do nothing')
    },

    'on-push-contact-group'(groups) {
      for (const group of [groups].flat()) this.pushContactGroup(group)
    },

    'on-remove-contact-group'(groupUid) {
      const index = this.myContactGroupsStore.findIndex((group) => group.contact_group_uid === groupUid)
      // Without this check an unknown uid would give -1, and `splice` would remove the last group.
      // A repeated push is thus harmless.
      if (index >= 0) this.myContactGroupsStore.splice(index, 1)
    },

    'on-update-contact'(user) {
      KnownUsers(this.knownUserStore).upsert(user, 'COMPARE')
      // Triggered after the record is stored, so that listeners read the new state.
      this.trigger('contact-updated', user.user_uid!)
    },

    'on-remove-contact'(uid) {
      // The uid may be that of a person or of a team, so both lists are tried. The record itself
      // stays.
      remove(this.myContactsStore, uid)
      remove(this.myTeamContactsStore, uid)
    },
  },
})
