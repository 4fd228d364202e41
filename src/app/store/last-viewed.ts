import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'

/** Brings people back to what they last looked at in a list. */
export interface LastViewedStore {
  /** Paths that are never opened again by themselves. */
  readonly lastViewedExclusion: string[]
  resetLastViewed(): void
}

const sections = ['messages', 'patients', 'contacts', 'cases']

/** By list section; read while navigating only, so no view follows it. */
let paths: Record<string, string> = {}

const sectionOf = (path = '') => path.split('/')[1] ?? ''

export const lastViewedMixin = rootMixin<LastViewedStore, MainRoot>()({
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
      const remembered = paths[section]
      const isArrival = section !== sectionOf(oldPath) && path === `/${section}`
      if (this.isDesktop && isArrival && remembered && remembered !== path) {
        delete paths[section]
        void this.$router.replace(remembered)
      } else if (!this.lastViewedExclusion.includes(path)) {
        paths[section] = path
      }
    },
  },

  created() {
    this.resetLastViewed()
    this.when(this, 'tierChange', (tier) => {
      if (tier === 'mobile') this.resetLastViewed()
    })
  },

  methods: {
    resetLastViewed() {
      paths = {}
    },
  },
})
