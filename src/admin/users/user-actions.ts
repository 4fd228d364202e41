import type { Envelope } from '@/core/protocol'
import type { AdminRequests, AdminUser } from '@/core/protocol/admin'
import { joinNames } from '@/core/records/people'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'

type Change = (command: () => Promise<Envelope>) => Promise<boolean>
type UserRequest = Extract<keyof AdminRequests, `admin-${string}-user`>

const nameOf = ({ title_name, first_name, last_name }: AdminUser) =>
  joinNames(title_name, first_name, last_name)

/** Gives the commands of an account. Those that cannot be undone ask first. */
export function useUserActions(user: () => AdminUser, change: Change) {
  const root = useRoot<MainRoot>()
  const send = (name: UserRequest) => {
    const { user_uid } = user()
    return change(() => root.wsApi(name, { user_uid }))
  }

  /** Asks before a command. The account's name is escaped, because it is text that a user entered. */
  function ask(title: string, question: string, after: string, name: UserRequest, destructive = false) {
    const { email, usernames, user_uid } = user()
    const whom = processHtmlTags(`${nameOf(user())} (${email || usernames[0] || user_uid})`)
    root.$prompt
      .yesNo(title, `Are you sure you want to ${question} ${whom} ${after}`, { destructive })
      .yes(() => send(name))
  }

  return {
    approve: () => send('admin-approve-user'),
    activate: () => send('admin-activate-user'),
    deactivate: () => send('admin-deactivate-user'),
    resetPassword: () => send('admin-reset-password-for-user'),
    upgrade: () => send('admin-upgrade-guest-user'),
    requestDelete: () =>
      ask(
        'Delete User Account',
        'remove the user account for',
        'from Zozi? This action can not be (fully) reversed.',
        'admin-delete-user',
        true,
      ),
    requestRestore: () =>
      ask('Restore User Account', 'restore the user account for', 'in Zozi?', 'admin-restore-user'),
  }
}
