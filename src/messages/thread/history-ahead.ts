import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'

/** The conversation in the address gets its messages before all that the menu shows, which takes a while over a long line. */
export const historyAhead = rootMixin<object, MainRoot>()({
  created() {
    this.when(this, 'connected', () => {
      const { name, params, hash } = this.$route
      const uid = String(params.group_uid)
      const isNew = name === 'Messages-View' && !hash && !this.chatThreadMessageStore[uid]
      if (isNew) this.loadGroupMessagesAhead(uid)
    })
  },
})
