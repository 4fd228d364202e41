/*
 * Derives the entries that wait for the user's decision from the organisations and teams in the
 * root. One pass over each collection sorts the entries by kind, and the computed list joins these
 * groups in a fixed order, so it follows the records without being updated by hand. Only the
 * request to join an organisation is stored: a watcher sets it after a delay and clears it when
 * the need changes. Names go through `processHtmlTags` first, because the texts are HTML.
 */
import { isColleague } from '@/core/records/orgs'
import { useI18n } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { processHtmlTags } from '@/core/text'

/** Something that waits for the user's decision. */
export interface NotificationCenterItem {
  path?: string
  /**
   * The entry for joining an organisation has this and no `path`; the entries built from
   * organisations and teams have a `path` instead.
   */
  fn?(): unknown
  /** HTML. */
  text: string
  /** HTML of a tag. */
  label?: string
  org_uid?: string
  team_uid?: string
}

export interface NotificationCenterStore {
  /** Asks a user without an organisation to join one. */
  mandateOrgsItem: NotificationCenterItem | null
  /**
   * True as soon as one organisation has a level other than `REMOVED`, even a pending invitation.
   * The request to join is due while this is false.
   */
  readonly showMandateOrgs: boolean
  /** In this order: organisation to join, invitations, requests, positions to set, teams without an admin. */
  readonly notificationCenter: NotificationCenterItem[]
}

const joinItem = (root: MainRoot): NotificationCenterItem => ({
  text: `Please join an ${useI18n().i18n.value.Org}`,
  fn: () => root.trigger('awiz-open', { slideName: 'ChooseOrg', storeUpdates: { forceCloseBtn: 'always' } }),
})

/**
 * Adds the plural to the noun: 1 gives `REQUEST`, 2 gives `REQUESTS`. Callers leave out the entry
 * when the count is 0.
 */
const counted = (count: number, what: string) =>
  `<span data-count-item="${count}"></span> ${what}${count > 1 ? 'S' : ''}`

const requestsIn = (members: { level: string }[]) =>
  members.filter(({ level }) => level === 'PENDING_REQUEST').length

function orgItems({ myOrgs, userObj }: MainRoot) {
  const items = { invites: [], requests: [], positions: [], withoutAdmin: [] } as Record<
    'invites' | 'requests' | 'positions' | 'withoutAdmin',
    NotificationCenterItem[]
  >
  for (const { org_uid, org_name, members, level, approved, org_teams_without_admin_count } of myOrgs) {
    // An empty member list skips the whole organisation, including its entry for teams without an
    // admin.
    if (!members.length) continue
    const path = `/orgs/${org_uid}`
    const text = processHtmlTags(org_name ?? '')
    const me = members.find(({ user_uid }) => user_uid === userObj.user_uid)
    const requests = level === 'ADMIN' ? requestsIn(members) : 0

    if (me?.level === 'PENDING_INVITE') items.invites.push({ path, text, org_uid, label: 'INVITED' })
    // The checks are independent, so one organisation can give several entries: an approved admin
    // without a position who has two requests waiting gets both.
    if (approved && me && isColleague(me) && !me.org_position)
      items.positions.push({
        path,
        text: `Set your position<small> at ${text}</small>`,
        org_uid,
      })
    if (requests)
      items.requests.push({ path: `${path}/people`, text, org_uid, label: counted(requests, 'REQUEST') })
    if (org_teams_without_admin_count)
      items.withoutAdmin.push({
        path: `${path}/teams?noadmin`,
        text,
        org_uid,
        label: `${counted(org_teams_without_admin_count, 'TEAM')} WITHOUT ADMIN`,
      })
  }
  return items
}

function teamItems({ myTeams }: MainRoot) {
  const invites: NotificationCenterItem[] = []
  const requests: NotificationCenterItem[] = []
  for (const { team_uid, name, members, myLevel } of myTeams) {
    const path = `/teams/${team_uid}`
    const text = processHtmlTags(name ?? '')
    const count = myLevel === 'ADMIN' ? requestsIn(members) : 0
    if (myLevel === 'PENDING_INVITE') invites.push({ path, text, team_uid, label: 'INVITED' })
    if (count) requests.push({ path: `${path}/people`, text, team_uid, label: counted(count, 'REQUEST') })
  }
  return { invites, requests }
}

export const notificationCenterMixin = rootMixin<NotificationCenterStore, MainRoot>()({
  ofUser: () => ({ mandateOrgsItem: null }),

  computed: {
    showMandateOrgs() {
      return this.myOrgs.some(({ level }) => level !== 'REMOVED')
    },

    notificationCenter() {
      const orgs = orgItems(this)
      const teams = teamItems(this)
      return [
        ...(this.mandateOrgsItem ? [this.mandateOrgsItem] : []),
        ...orgs.invites,
        ...teams.invites,
        ...orgs.requests,
        ...teams.requests,
        ...orgs.positions,
        ...orgs.withoutAdmin,
      ]
    },
  },

  created() {
    let timer: ReturnType<typeof setTimeout> | undefined
    const needsOrg = () => this.wsReady('my-orgs') && !this.showMandateOrgs
    // Runs only when the need changes, and each change cancels the pending timer. If an
    // organisation arrives 400 ms after the need arose, the entry never appears.
    this.$watch(needsOrg, (isNeeded) => {
      clearTimeout(timer)
      this.mandateOrgsItem = null
      // Waits a moment, because the organisations may still be on their way.
      if (isNeeded) timer = setTimeout(() => (this.mandateOrgsItem = joinItem(this)), 1000)
    })
  },
})
