/*
 * Remembers the latest path in some list sections and, on desktop, returns to it when the user
 * comes to the bare list from another section. A watcher on the route does both, so the redirect
 * it starts passes through it again and is stored anew.
 */
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'

/** Reopens what the user last viewed in a list. */
export interface LastViewedStore {
  /** Paths that are never reopened. */
  readonly lastViewedExclusion: string[]
  resetLastViewed(): void
  /** The last path of each list section. */
  lastViewedPaths: Record<string, string>
}

const sections = ['messages', 'patients', 'contacts', 'cases']

const sectionOf = (path = '') => path.split('/')[1] ?? ''

export const lastViewedMixin = rootMixin<LastViewedStore, MainRoot>()({
  ofUser: () => ({ lastViewedPaths: {} }),

  computed: {
    lastViewedExclusion() {
      return [
        `/contacts/${this.userObj.user_uid}`,
        '/contacts/find',
        '/messages/new',
        '/patients/new',
        '/cases/new',
        '/teams/new',
        '/orgs/new',
      ]
    },
  },

  watch: {
    '$route.path'(path: string, oldPath?: string) {
      const section = sectionOf(path)
      if (!sections.includes(section)) return
      const paths = this.lastViewedPaths
      const remembered = paths[section]
      // From /patients to /messages is an arrival. From /messages/a to /messages is not, so the
      // bare list is then stored and the next arrival stays on it.
      const isArrival = section !== sectionOf(oldPath) && path === `/${section}`
      if (this.isDesktop && isArrival && remembered && remembered !== path) {
        // Forgotten before the redirect, so that a path that leads back to the list cannot be
        // reopened again and again.
        delete paths[section]
        void this.$router.replace(remembered)
      } else if (!this.lastViewedExclusion.includes(path)) {
        // An excluded path does not get here, and the path remembered before it stays.
        paths[section] = path
      }
    },
  },

  created() {
    this.when(this, 'tierChange', (tier) => {
      if (tier === 'mobile') this.resetLastViewed()
    })
  },

  methods: {
    resetLastViewed() {
      this.lastViewedPaths = {}
    },
  },
})
