import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'

/** Requests the messages of the opened conversation first, before the many records that the menu needs. */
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
