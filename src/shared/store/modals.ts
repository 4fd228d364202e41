import { rootMixin } from '@/core/root-mixin'

/** A deletion that the user must confirm; with `validate`, by typing the expected text. */
export interface DeleteRequest {
  /** Markup. */
  title?: string
  /** Markup. */
  desc?: string
  validate?: { expected: string; label?: string }
  /** Gives whether the deletion succeeded; shows the reason if not. */
  deleteFn(): Promise<boolean>
}

/** A slot that holds a value shows its modal; emptying it closes the modal. */
export interface GlobalModals {
  profilePreviewUID?: string | null
  teamPreviewUID?: string | null
  orgPreviewUID?: string | null
  newMessage: boolean | null
  /** The organisation or team that people are invited to. */
  orgInvite?: string | null
  teamInvite?: string | null
  /** The team in whose name the user writes to others. */
  teamCaseOutgoingUID?: string | null
  deleteEntityModalData: DeleteRequest | null
}

/** The modals that any screen can open, and the stack of all open ones. */
export interface ModalsStore {
  globalModals: GlobalModals
  /** Ids in opening order; the last one is on top. */
  openModals: string[]
  /** Ids of the modals that the next `requestEscModals` does not close. */
  keepAliveModals: string[]
  closingModals: boolean
  /** Asks the open modals to close. */
  requestEscModals(): void
}

const closingTime = 300

export const modals = rootMixin<ModalsStore>()({
  ofUser: () => ({
    globalModals: {
      profilePreviewUID: null,
      teamPreviewUID: null,
      orgPreviewUID: null,
      newMessage: null,
      orgInvite: null,
      teamInvite: null,
      teamCaseOutgoingUID: null,
      deleteEntityModalData: null,
    },
  }),
  ofPage: () => ({ openModals: [], keepAliveModals: [], closingModals: false }),

  created() {
    const slots = () => this.globalModals as unknown as Record<string, unknown>
    // Cancels dialogs that are still loading, because they would open over the next page.
    this.$router.beforeEach((to, from) => {
      if (to.path === from.path || to.redirectedFrom || this.openModals.length) return
      for (const slot in slots()) slots()[slot] = null
    })
    document.addEventListener('keydown', (event) => {
      const top = this.openModals.at(-1)
      if (event.key !== 'Escape' || !top || document.querySelector('.prompt-outer')) return
      // Prevents the same key from also closing the modal below.
      event.stopImmediatePropagation()
      this.trigger('esc-modal', top)
    })
  },

  methods: {
    requestEscModals() {
      if (this.closingModals) return
      this.closingModals = true
      for (const id of [...this.openModals].reverse()) {
        if (!this.keepAliveModals.includes(id)) setTimeout(() => this.trigger('esc-modal', id))
      }
      setTimeout(() => {
        this.closingModals = false
        this.keepAliveModals = []
      }, closingTime)
    },
  },
})
