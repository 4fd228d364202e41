import type { KnownOrg, OrgMember } from '@/core/records/orgs'
import { useI18n } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { Role } from '@/shared/people/change-role'
import { requestChangeRole } from '@/shared/people/change-role'
import { requestLeaveOrg } from './leave'
import { acceptOrgMember, changeOrgRole, removeOrgMember } from './levels'
import { adminsOf } from './membership'

/** What an admin does about the people of an organisation. What the server refuses is shown. */
export function useOrgMemberActions(orgObj: () => KnownOrg) {
  const root = useRoot<MainRoot>()
  const { i18n } = useI18n()

  const isMe = ({ user_uid }: OrgMember) => user_uid === root.userObj.user_uid
  const isMeAndAdmin = (member: OrgMember) => isMe(member) && member.level === 'ADMIN'
  const isMeAndInvited = (member: OrgMember) => isMe(member) && member.level === 'PENDING_INVITE'
  const isDefaultAdmin = ({ user_uid, level }: OrgMember) =>
    level === 'ADMIN' && user_uid === orgObj().org_default_admin

  const nameOf = ({ user_uid }: OrgMember) => processHtmlTags(root.knownUser(user_uid).fullName)

  function requestRemoveOrgMember(member: OrgMember) {
    const org = orgObj()
    if (isMeAndAdmin(member)) return requestLeaveOrg(root, org)
    const name = nameOf(member)
    const question = `Are you sure you want to remove <strong>${name}</strong>?`
    const choice = `<label class="prompt-choice"><input type="checkbox" checked> Remove <strong>${name}</strong> from all teams?</label>`
    const { $inner, yes } = root.$prompt.yesNo(`Remove ${name}?`, `<p>${question}</p>${choice}`, {
      subTextTag: null,
    })
    yes(() => {
      const removeFromOrgTeams = !!$inner.querySelector<HTMLInputElement>('input')?.checked
      return removeOrgMember(root, org, member.user_uid, { removeFromOrgTeams })
    })
  }

  function uninvite(member: OrgMember) {
    const org = orgObj()
    root.$prompt
      .yesNo('Uninvite?', `Are you sure you want to uninvite <strong>${nameOf(member)}</strong>?`)
      .yes(() => removeOrgMember(root, org, member.user_uid))
  }

  function requestChangeOrgMemberRole(member: OrgMember, role: Role) {
    const org = orgObj()
    requestChangeRole(root, {
      member,
      role,
      what: i18n.value.org,
      admins: adminsOf(org).length,
      change: () => changeOrgRole(root, org, member.user_uid, role),
    })
  }

  return {
    isMeAndAdmin,
    isMeAndInvited,
    isDefaultAdmin,
    acceptOrgMember: (member: OrgMember) => acceptOrgMember(root, orgObj(), member.user_uid),
    removeOrgMember: (member: OrgMember) => removeOrgMember(root, orgObj(), member.user_uid),
    requestRemoveOrgMember,
    uninvite,
    requestChangeOrgMemberRole,
  }
}
