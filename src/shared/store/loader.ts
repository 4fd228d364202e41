import { rootMixin } from '@/core/root-mixin'

/** The running work for which the page's loader is shown. Each task has a key. */
export interface LoaderStore {
  /** Each key once, the latest last. */
  loadingState: string[]
  /** Keys for which the page no longer waits, although their work has not ended. */
  givenUpLoading: string[]
  /** When the latest key was switched on. */
  lastLoading: number | null
  showLoading: boolean

  /** Switches a key on or off. `loading(false)` stops waiting for all of them. */
  loading(key: string | boolean, on?: boolean): void
  /**
   * Whether the work of a key is running, also if the page no longer waits for it, so that forms are not sent
   * twice.
   */
  isLoading(key: string): boolean
}

const without = (keys: string[], key: string) => keys.filter((other) => other !== key)

export const loader = rootMixin<LoaderStore>()({
  ofPage: () => ({ loadingState: [], givenUpLoading: [], lastLoading: null }),

  computed: {
    showLoading() {
      return this.loadingState.length > 0
    },
  },

  methods: {
    loading(key, on) {
      if (key === true) return
      if (key === false) {
        this.givenUpLoading = [...this.givenUpLoading, ...this.loadingState]
        this.loadingState = []
        this.lastLoading = null
        return
      }
      this.loadingState = without(this.loadingState, key)
      this.givenUpLoading = without(this.givenUpLoading, key)
      if (!on) return
      this.loadingState.push(key)
      this.lastLoading = Date.now()
    },

    isLoading(key) {
      return this.loadingState.includes(key) || this.givenUpLoading.includes(key)
    },
  },
})
