/*
 * Connects the buttons for an organisation's people with the requests in `levels`. The actions
 * that ask first take the organisation once, wait for the answer and only then send; a refusal
 * gives false and sends nothing. An admin who removes themselves is passed on to the leaving
 * procedure, which has its own questions. `acceptOrgMember` and `removeOrgMember` send at once.
 */
import type { KnownOrg, OrgMember } from '@/core/records/orgs'
import { useI18n } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { Outcome } from '@/shared/forms/submit'
import type { Role } from '@/shared/people/change-role'
import { requestChangeRole } from '@/shared/people/change-role'
import { whilePlaceStays } from '@/shared/people/place-question'
import { useOrgLeaving } from './leave'
import { acceptOrgMember, changeOrgRole, removeOrgMember } from './levels'
import { adminsOf } from './membership'

/** Gives an admin's actions on the people of an organisation. The caller shows their errors. */
export function useOrgMemberActions(orgObj: () => KnownOrg) {
  const root = useRoot<MainRoot>()
  const { i18n } = useI18n()
  const requestLeaveOrg = useOrgLeaving()

  const isMe = ({ user_uid }: OrgMember) => user_uid === root.userObj.user_uid
  const isMeAndAdmin = (member: OrgMember) => isMe(member) && member.level === 'ADMIN'
  const isMeAndInvited = (member: OrgMember) => isMe(member) && member.level === 'PENDING_INVITE'
  // Both conditions count: the default admin who has been made a member no longer matches.
  const isDefaultAdmin = ({ user_uid, level }: OrgMember) =>
    level === 'ADMIN' && user_uid === orgObj().org_default_admin

  // The name goes into prompts as markup, so its tags are processed first.
  const nameOf = ({ user_uid }: OrgMember) => processHtmlTags(root.knownUser(user_uid).fullName)

  async function requestRemoveOrgMember(member: OrgMember): Promise<Outcome> {
    // Kept for the whole action, so that the request goes to the organisation named in the
    // question even if `orgObj` gives another one by then.
    const org = orgObj()
    if (isMeAndAdmin(member)) return requestLeaveOrg(org)
    const name = nameOf(member)
    const question = `Are you sure you want to remove <strong>${name}</strong>?`
    const choice = `<label class="prompt-choice"><input type="checkbox" checked> Remove <strong>${name}</strong> from all teams?</label>`
    const { $inner, answer } = root.$prompt.yesNo(`Remove ${name}?`, `<p>${question}</p>${choice}`, {
      subTextTag: null,
      destructive: true,
      ...whilePlaceStays(root, member, () => org.members),
    })
    if (!(await answer)) return false
    // Read only after the answer, because the user may change the checkbox until then. It starts
    // checked, so an untouched prompt also removes the member from the teams.
    const removeFromOrgTeams = !!$inner.querySelector<HTMLInputElement>('input')?.checked
    return removeOrgMember(root, org, member.user_uid, { removeFromOrgTeams })
  }

  async function uninvite(member: OrgMember): Promise<Outcome> {
    const org = orgObj()
    const question = `Are you sure you want to uninvite <strong>${nameOf(member)}</strong>?`
    const { answer } = root.$prompt.yesNo('Uninvite?', question, {
      destructive: true,
      ...whilePlaceStays(root, member, () => org.members),
    })
    return (await answer) && removeOrgMember(root, org, member.user_uid)
  }

  function requestChangeOrgMemberRole(member: OrgMember, role: Role) {
    const org = orgObj()
    return requestChangeRole(root, {
      member,
      role,
      what: i18n.value.org,
      // The list is passed as a function and can be read again later, while the number of admins
      // is fixed at this moment.
      people: () => org.members,
      admins: adminsOf(org).length,
      // The request starts when `change` is called, not when the options are built.
      change: () => changeOrgRole(root, org, member.user_uid, role),
    })
  }

  return {
    isMeAndAdmin,
    isMeAndInvited,
    isDefaultAdmin,
    // Inside this arrow function the name means the import from `levels`, so it does not call
    // itself.
    acceptOrgMember: (member: OrgMember) => acceptOrgMember(root, orgObj(), member.user_uid),
    removeOrgMember: (member: OrgMember) => removeOrgMember(root, orgObj(), member.user_uid),
    requestRemoveOrgMember,
    uninvite,
    requestChangeOrgMemberRole,
  }
}
