import type { Ref } from 'vue'
import type { ContactGroup, KnownUser } from '@/core/records/people'
import { useRoot } from '@/core/root'
import { useSubmit } from '../forms/submit'

type Person = Pick<KnownUser, 'user_uid'>

/** Actions on a contact or a group of contacts. `panItemKey` names the row whose actions are open. */
export function useContactsActions(panItemKey?: Ref<string | number | null | undefined>) {
  const root = useRoot()
  const { submit } = useSubmit(undefined, { inParallel: true })
  /** The contact pressed last; only the conversation with this one is opened. */
  let wanted: Person | ContactGroup | undefined

  const closeRow = () => {
    if (panItemKey) panItemKey.value = null
  }
  const suggest = () => root.trigger('contact-list:suggest-contacts')

  async function removeContactGroup({ contact_group_uid }: ContactGroup) {
    closeRow()
    const { error } = await root.contactGroupDelete(contact_group_uid)
    if (error) root.$toaster.error('Unable to delete group at this time')
    else suggest()
  }

  async function removeContact(contact: Person | ContactGroup) {
    if ('contact_group_uid' in contact) return removeContactGroup(contact)
    closeRow()
    if (root.succeeded(await root.removeContact(contact.user_uid))) suggest()
  }

  async function startChat(contact: Person | ContactGroup) {
    const isGroup = 'contact_group_uid' in contact
    const members = isGroup ? (contact.contact_uids ?? []) : [contact.user_uid]
    if (isGroup && !members.length)
      return root.$router.push(`/contacts/group/${contact.contact_group_uid}/add`)
    closeRow()
    wanted = contact
    const reply = await submit(() => root.newChatGroup(members))
    if (reply && wanted === contact) await root.$router.replace(`/messages/${reply.data!.group_uid}`)
  }

  return { removeContact, removeContactGroup, startChat }
}
