/*
 * Builds the entries of the filter menus for messages, patients and cases, most with a count of
 * unread records. Small helpers turn a text and a count into HTML, `casePills` joins the choices
 * of './case-choices' with their counts, and `teamPills` adds the categories and labels of a team.
 * The computed lists put these together from the root's unread records. For cases, `choiceOf`
 * later reads the `slug`, `isTag` and `isCategory` of the selected pill, so these fields decide
 * what the server is asked for. Texts are HTML, which is why names that users entered go through
 * `name` first.
 */
import type { DropDownItem } from '@/shared/controls/drop-down'
import { TeamLabels } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { processHtmlTags } from '@/core/text'
import { naming } from '@/shared/forms/submit'
import type { CaseChoices } from './case-choices'
import { inboxChoices, sentChoices, teamChoices } from './case-choices'

/** A choice by which a list can be filtered. */
export interface FilterPill extends DropDownItem {
  /**
   * The slug is a label or tag itself, not the key of a fixed choice. `choiceOf` checks this
   * before `isCategory`.
   */
  isTag?: boolean
  /** The tag in its original spelling; the slug is in lower case. */
  originalTag?: string
  /**
   * The slug is the uid of a category. A case pill with neither flag needs a slug that is a key of
   * its list's choices, because `choiceOf` looks it up there.
   */
  isCategory?: boolean
  /** The HTML of the badge alone. */
  unreadCountItem?: string
  /** Omits the pill from the list. */
  EXCLUDE?: boolean
}

/** The choices that each list offers, with the number of unread records. */
export interface FilterPillsStore {
  /**
   * These three are state of the page, whereas the readonly members below are computed.
   */
  messageArchiveFilter: FilterPill
  patientArchivedFilter: FilterPill
  casesClosedFilter: FilterPill

  readonly messageFilterSelectList: FilterPill[]
  readonly patientFilterSelectList: FilterPill[]
  readonly patientFilterDesktopTags: FilterPill[]
  readonly patientFilterTagsList: FilterPill[]
  readonly patientIncomingFilter: FilterPill
  readonly patientIncomingCount: number
  readonly casesCreatedSelectList: FilterPill[]
  readonly casesInboxSelectList: FilterPill[]
  /**
   * Undefined if the route belongs to no team.
   */
  readonly teamCasesTeamContextFilters: { unread: FilterPill } | undefined
  readonly teamsCasesFilterSelectList: FilterPill[]

  /** Asks the user before deleting. */
  deletePatientTag(tag: string): void
}

/**
 * The element has no content: the number is in the attribute alone. A count of 0 gives a badge
 * too, unlike with `badgeIfAny`.
 */
const badge = (count: number) => `<span data-count-item="${count}"></span>`
const badgeIfAny = (count: number) => (count ? badge(count) : '')
const withBadge = (text: string, count: number) => `${text} ${badge(count)}`
const withBadgeIfAny = (text: string, count: number) => (count ? withBadge(text, count) : text)
/**
 * Begins with a space, so that it can be appended to another class.
 */
const highlight = (count: number) => (count ? ' highlight' : '')

/** Escapes a name, because it is text that a user entered. */
const name = (text: string) => `<span>${processHtmlTags(text)}</span>`

/**
 * Has no slug, so `choiceOf` applies no restriction. The badge stays at a count of 0.
 */
const all = (count: number): FilterPill => ({
  text: withBadge('All', count),
  class: 'unread-filter count-all',
  default: true,
})

const offered = (pills: FilterPill[]) => pills.filter((pill) => !pill.EXCLUDE)

/** Gives the uid of the team whose cases the current route lists. */
const listedTeam = ({ $route, userObj }: MainRoot): string | undefined => {
  // On the user's own case pages the individual team counts, whatever the parameters of the route
  // say.
  const uid = $route.path.startsWith('/cases') ? userObj.individual_team_uid : $route.params.team_uid
  return uid ? String(uid) : undefined
}

/** Gives the pill for a choice of cases, with the number of unread ones. */
const casePill = <C extends CaseChoices>(choices: C, slug: keyof C & string, count = 0): FilterPill => {
  const { text, icon } = choices[slug]!
  // With 3 unread cases the class is "highlight" and the text ends in a badge; with 0 the class is
  // empty and the text stays plain.
  return { text: withBadgeIfAny(text, count), class: highlight(count).trim(), slug, icon }
}

/**
 * The pills appear in the order in which the choices are written. A choice without a count, such
 * as `CLOSED`, gets no badge.
 */
const casePills = <C extends CaseChoices>(
  choices: C,
  unread: { [Word in keyof C]?: number } = {},
): FilterPill[] => Object.keys(choices).map((slug) => casePill(choices, slug, unread[slug]))

const teamPills = (root: MainRoot): FilterPill[] => {
  // The server keeps deleted categories for the cases that have them.
  const categories = (root.activeTeamObj?.case_categories ?? []).filter(({ deleted }) => !deleted)
  // The labels follow the team of the route, while the categories above come from `activeTeamObj`.
  const labels = TeamLabels(root.teamLabels).get(listedTeam(root) ?? '')?.labels ?? []
  return [
    ...categories.map(({ category, category_uid }) => ({
      text: name(category),
      slug: category_uid,
      icon: 'icon-files',
      isCategory: true,
    })),
    ...labels
      .filter(({ in_use, flags }) => in_use !== false && !flags?.includes('hidden_list'))
      .map(({ label }) => ({ text: name(label), slug: label, icon: 'icon-tags', isTag: true })),
  ]
}

export const filterPills = rootMixin<FilterPillsStore, MainRoot>()({
  ofPage: () => ({
    messageArchiveFilter: { text: 'Archived', icon: 'icon-archive', slug: 'ARCHIVED' },
    patientArchivedFilter: { text: 'Archived', icon: 'icon-archive', slug: 'ARCHIVED' },
    casesClosedFilter: casePill(teamChoices, 'CLOSED'),
  }),

  computed: {
    messageFilterSelectList() {
      // Until this is done the menu has no entries at all, not even "All".
      if (!this.onboardingStatusMessages.isDone) return []
      const { groups } = this.unreads
      const pinned = this.pinnedMsgGroups
      return offered([
        all(groups.all.length),
        {
          text: withBadgeIfAny('Single Messages', groups.single.length),
          slug: 'SINGLE',
          icon: 'icon-single-message blue',
        },
        {
          text: withBadgeIfAny('Group Messages', groups.multi.length),
          slug: 'GROUP',
          icon: 'icon-group-message blue',
        },
        {
          text: withBadge('Pinned Message', pinned.filter(({ unread }) => unread).length),
          slug: 'PINNED',
          icon: 'icon-pin pinned',
          EXCLUDE: !this.isMobile || !pinned.length,
        },
        this.messageArchiveFilter,
      ])
    },

    patientFilterSelectList() {
      if (!this.onboardingStatusPatients.isDone) return []
      const { total, myPatients, handovers, referrals, unread } = this.unreads.patients
      // Keeps the "Unread" pill while it is selected. Otherwise it would vanish from the menu as
      // soon as the last unread patient was read, although the list was still filtered by it.
      const isUnreadSelected = this.patientsFilterObj.selectFilter?.slug === 'UNREAD'
      return offered([
        all(total.length),
        this.patientIncomingFilter,
        {
          text: withBadgeIfAny('My Patients', myPatients.length),
          slug: 'my-patient',
          icon: 'icon-star blue',
        },
        {
          text: withBadgeIfAny('Handovers', handovers.length),
          slug: '_HANDOVER',
          icon: 'icon-handover blue',
        },
        { text: withBadgeIfAny('Referrals', referrals.length), slug: '_REFERRAL', icon: 'icon-refer blue' },
        {
          text: withBadge('Unread', unread.length),
          slug: 'UNREAD',
          icon: 'icon-hidden-eye',
          EXCLUDE: !unread.length && !isUnreadSelected,
        },
        this.patientArchivedFilter,
        ...this.patientFilterTagsList,
      ])
    },

    patientFilterDesktopTags() {
      return [{ text: 'Tags', default: true }, ...this.patientFilterTagsList]
    },

    patientFilterTagsList() {
      // A tag "Knee" gets the slug "knee", while deleting passes on "Knee", the spelling by which
      // `onlyKnownPatientTags` lists it.
      return this.onlyKnownPatientTags.map((tag) => ({
        text: name(tag),
        slug: tag.toLowerCase(),
        icon: 'icon-tags',
        isTag: true,
        originalTag: tag,
        otherActions: [{ icon: 'icon-trash', click: () => this.deletePatientTag(tag) }],
      }))
    },

    patientIncomingFilter() {
      const count = this.patientIncomingCount
      return {
        text: withBadgeIfAny('Incoming Patients', count),
        class: `incoming-filter${highlight(count)}`,
        slug: 'PENDING_',
        icon: 'icon-incoming-patient blue',
      }
    },

    patientIncomingCount() {
      return this.unreads.patients.incoming.length
    },

    casesCreatedSelectList() {
      const { cases } = this.unreads
      return [
        all(cases.all.length),
        ...casePills(sentChoices, { CLAIMED: cases.claimed.length, UNCLAIMED: cases.unclaimed.length }),
      ]
    },

    casesInboxSelectList() {
      const mine = this.unreadIncomingCasesCount
      const sentToMe = this.unreads.cases.incomingSendToMe.length
      // The sum counts no case twice as long as the two counts stay apart, as the tests of
      // `MY_CLAIMED` and `SENT_TO_ME` do: with 2 and 3 unread cases "All" shows 5.
      const total = all(mine + sentToMe)
      return [
        { ...total, class: total.class + highlight(mine + sentToMe) },
        ...casePills(inboxChoices, { MY_CLAIMED: mine, SENT_TO_ME: sentToMe }),
        ...teamPills(this),
      ]
    },

    teamCasesTeamContextFilters() {
      const team = listedTeam(this)
      if (!team) return undefined
      // This count serves twice: in the pill itself, which is left out at 0, and as a bare badge
      // for the "All" entry of the team's list.
      const count = this.getTeamCasesUnread(team).length
      return {
        unread: {
          ...casePill(teamChoices, 'UNREAD', count),
          unreadCountItem: badgeIfAny(count),
          EXCLUDE: !count,
        },
      }
    },

    teamsCasesFilterSelectList() {
      // The pills made from `teamChoices` carry no counts here. The one for unread cases is
      // swapped for the counted pill, whose `EXCLUDE` lets `offered` drop it when nothing is
      // unread. Without a team there is no such pill, and the list stays empty.
      const { unread } = this.teamCasesTeamContextFilters ?? {}
      if (!unread) return []
      return offered([
        { text: `All ${unread.unreadCountItem}`.trim(), default: true },
        ...casePills(teamChoices).map((pill) => (pill.slug === unread.slug ? unread : pill)),
        ...teamPills(this),
      ])
    },
  },

  methods: {
    deletePatientTag(tag) {
      // The question is HTML, as the `strong` element shows, so the tag has to be escaped here as
      // well.
      const shown = `<strong>${processHtmlTags(tag)}</strong>`
      this.$prompt
        .yesNo(
          `Are you sure you want to delete the tag: ${shown}?`,
          `This will remove the tag ${shown} from all patient cards`,
          {
            destructive: true,
            // Turns false once the tag is gone from the list, for example because a colleague
            // deleted it while the question was open. The text below is for that case.
            while: () => this.onlyKnownPatientTags.includes(tag),
            outdated: 'This tag has been deleted already',
          },
        )
        .yes(async () => this.succeeded(naming(tag, await this.patientsDeleteTag({ tag }))))
    },
  },
})
