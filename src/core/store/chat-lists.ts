import { computed, reactive, shallowRef, toRaw } from 'vue'
import { perRoot } from '../per-root'
import type { CaseRecord } from '../records/cases'
import type { ChatGroup } from '../records/messages'
import { ChatThreadGroups } from '../records/messages'
import { joinNames } from '../records/people'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'

/** A conversation of the side menu. */
export interface MenuThread extends ChatGroup {
  /** It is on the screen. */
  active: boolean
  unread: boolean
}

/** A conversation about a case. */
export interface CaseThread extends ChatGroup {
  cases: CaseRecord[]
  /** The last known case, if the user can no longer see any case of the conversation. */
  _caseObjMissingTeams?: CaseRecord
}

/** The lists of conversations that the screens show. */
export interface ChatListsStore {
  /** All but private notes and conversations about cases; newest last message first. */
  readonly myChatGroups: ChatGroup[]
  /** Sorted by name as soon as all names have loaded; those without a name last. */
  readonly pinnedMsgGroups: MenuThread[]
  /** The user's private notes. */
  readonly soloThread: MenuThread | null
  /** The conversation with the support account. */
  readonly helpThread: ChatGroup | undefined
  readonly allCaseThreads: CaseThread[]
  /** The case conversations that the user created. */
  readonly caseThreads: CaseThread[]
  /** About cases that the user claimed or has to act on. */
  readonly teamCaseThreads: CaseThread[]
}

/** The name to show, and the one to sort by. */
function nameOf(
  root: Root,
  { label, multi, _members }: ChatGroup,
): { shown: string | null; sorted: string | null } {
  if (label) return { shown: label, sorted: label }
  const people = _members.map((member) => root.knownUser(member.user_uid))
  if (multi) {
    const names = people
      .map((user) => user.first_name)
      .filter(Boolean)
      .join(', ')
    return { shown: names, sorted: names }
  }
  const [other] = people
  if (!other) return { shown: null, sorted: null }
  return { shown: other.fullName, sorted: joinNames(other.first_name, other.last_name) }
}

const isListed = (group: ChatGroup) => !group.solo && !group.is_case && !!group.date_created
const isCase = (group: ChatGroup) => group.is_case

const newestFirst = (a: ChatGroup, b: ChatGroup) =>
  (b._lastMessage.timestamp ?? 0) - (a._lastMessage.timestamp ?? 0)

/** Whether the user has pinned the conversation. Archived ones, and those the user has left, do not count. */
const isPinned = (root: Root, { group_uid, isArchived, _myRemoved }: ChatGroup) =>
  !isArchived && !_myRemoved && !!root.userAttr.pinnedMsgGroups?.includes(group_uid)

const completed = new WeakSet<object>()

/**
 * Adds the fields that depend on other records. Each is computed only when a row shows it, because a thousand
 * conversations may arrive at once.
 */
function complete(root: Root, group: ChatGroup) {
  if (completed.has(toRaw(group))) return
  completed.add(toRaw(group))
  const follow = (field: keyof CaseThread, getter: () => unknown) => {
    const value = computed(getter)
    const accessor = { get: () => value.value, set: () => {}, enumerable: true, configurable: true }
    Object.defineProperty(toRaw(group), field, accessor)
  }
  if (group.is_case) {
    const thread = group as CaseThread
    // Leaves out cases that were deleted or that the user may no longer see.
    follow('cases', () =>
      root.knownCase(group.case_keys).filter(({ _loadState }) => _loadState !== 'NOT_FOUND'),
    )
    follow('_caseObjMissingTeams', () => {
      const last = group.last_known_case_key ?? group.case_keys.at(-1)
      return last && !thread.cases.length ? root.knownCase(last) : undefined
    })
    follow('_label', () => thread.cases[0]?.subject)
  } else {
    follow('_label', () => nameOf(root, group).shown)
    follow('_s', () => nameOf(root, group).sorted)
    follow('_pinned', () => isPinned(root, group))
  }
}

/** The sorted lists. Each is replaced only when its order changes: most messages re-render one row. */
const orders = perRoot(
  () => ({ chats: shallowRef<ChatGroup[]>([]), cases: shallowRef<ChatGroup[]>([]) }),
  (root) => root.chatThreadGroupsStore,
)

const isInPlace = (list: ChatGroup[], group: ChatGroup) => {
  const at = list.indexOf(group)
  const newer = list[at - 1] ?? group
  const older = list[at + 1] ?? group
  return at >= 0 && newestFirst(newer, group) <= 0 && newestFirst(group, older) <= 0
}

/** Sorts the lists after conversations have changed or were removed. */
export function arrangeGroups(root: Root, changed: ChatGroup[] = []): void {
  for (const group of changed) complete(root, group)
  const { chats, cases } = orders(root)
  const isInOrder = (group: ChatGroup) => isInPlace((group.is_case ? cases : chats).value, group)
  if (changed.length && changed.length < 5 && changed.every(isInOrder)) return
  for (const [list, belongs] of [
    [chats, isListed],
    [cases, isCase],
  ] as const) {
    const groups = toRaw(root.chatThreadGroupsStore).filter(belongs).sort(newestFirst)
    const isSame =
      groups.length === list.value.length && groups.every((group, at) => group === toRaw(list.value[at]))
    if (!isSame) list.value = groups.map((group) => reactive(group))
  }
}

const menuThread = (root: Root, group: ChatGroup): MenuThread => {
  const active = root.$route?.params.group_uid === group.group_uid
  return { ...group, active, unread: !active && root.unreads.groups.all.includes(group.group_uid) }
}

export const _chatLists = rootMixin<ChatListsStore>()({
  computed: {
    myChatGroups() {
      return orders(this).chats.value
    },
    pinnedMsgGroups() {
      const groups = ChatThreadGroups(this.chatThreadGroupsStore)
      const pinned = (this.userAttr.pinnedMsgGroups ?? []).flatMap((group_uid) => {
        const group = groups.get(group_uid)
        return group?._pinned && isListed(group) ? menuThread(this, group) : []
      })
      const isNamed = ({ user_uid }: { user_uid: string }) => {
        const { first_name, _loadState } = this.knownUser(user_uid)
        return !!first_name || _loadState === 'NOT_FOUND'
      }
      // Not sorted until all names have loaded: otherwise rows would move while the user aims at one.
      if (!pinned.every(({ label, _members }) => label || _members.every(isNamed))) return pinned
      const named = pinned.filter((group) => group._s).sort((a, b) => a._s!.localeCompare(b._s!))
      return [...named, ...pinned.filter((group) => !group._s)]
    },
    soloThread() {
      const solo = this.chatThreadGroupsStore.find((group) => group.solo)
      return solo ? menuThread(this, solo) : null
    },
    helpThread() {
      const pair = [this.userObj.user_uid, this.adminHelpAccount]
      if (!this.adminHelpAccount) return undefined
      return this.myChatGroups.find(
        ({ multi, isArchived, members }) =>
          !multi &&
          !isArchived &&
          members.length === pair.length &&
          pair.every((uid) => members.some((member) => member.user_uid === uid)),
      )
    },
    allCaseThreads() {
      return orders(this).cases.value as CaseThread[]
    },
    caseThreads() {
      return this.allCaseThreads.filter((thread) => thread.creator_uid === this.userObj.user_uid)
    },
    teamCaseThreads() {
      const toAction = new Set(this.toActionCases.map((one) => one.group_uid))
      return this.allCaseThreads.filter(
        ({ cases, group_uid }) =>
          toAction.has(group_uid) || (!!cases[0] && cases[0].claimed_by === this.userObj.user_uid),
      )
    },
  },
})
