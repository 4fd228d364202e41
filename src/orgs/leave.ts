import type { KnownOrg } from '@/core/records/orgs'
import { isColleague } from '@/core/records/orgs'
import { useI18n } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { checklist, warning } from '@/shared/dialogs/prompt-markup'
import { useLeaving } from '@/shared/forms/leaving'
import { beginStay } from '@/shared/forms/stay'
import { removeOrgMember } from './levels'
import { adminsOf, colleaguesOf } from './membership'

const { i18n } = useI18n()

const removeMe = (root: MainRoot, org: KnownOrg) => removeOrgMember(root, org, root.userObj.user_uid!)

/** Asks the last member to confirm, because leaving deletes the organisation. */
function askToDelete(root: MainRoot, org: KnownOrg) {
  const { org: word, Org } = i18n.value
  root.globalModals.deleteEntityModalData = {
    title: `Leave and delete ${Org}?`,
    desc: `${warning(`Leaving will delete the ${word}.`)}<br>To keep the ${word} add another admin.`,
    validate: { expected: org.org_name ?? '', label: `Enter ${word} name to delete` },
    async deleteFn() {
      if (colleaguesOf(org).length > 1) {
        root.$toaster.error(`Somebody else belongs to the ${word} by now`)
        return false
      }
      const { isHere } = beginStay(root)
      // Skips the request if an earlier one has succeeded but its answer was lost.
      if (!org.deleted && !root.succeeded(await removeMe(root, org))) return false
      root.$toaster.success(`${Org} Deleted`, { keepAlive: true })
      if (isHere()) void root.$router.replace(`/orgs/${org.org_uid}`)
      return true
    },
  }
}

/** Tells the only admin what is needed to leave or to delete the organisation. */
function explainStaying(root: MainRoot, isAlone: boolean, hasTeams: boolean) {
  const { org } = i18n.value
  const toLeave = checklist([{ text: `Make sure there is at least one other admin in the ${org}` }])
  const toDelete = checklist([
    { text: 'No other members or admins', isMet: isAlone },
    { text: `No teams managed by the ${org}`, isMet: !hasTeams },
  ])
  root.$prompt.ok(
    'Unable to leave',
    `<strong>To leave the ${org}</strong>${toLeave}<strong>You may delete the ${org} if there is</strong>${toDelete}`,
    { subTextTag: null },
  )
}

/** Gives the function with which the user leaves an organisation. */
export function useOrgLeaving() {
  const root = useRoot<MainRoot>()
  const leave = useLeaving({
    list: '/orgs',
    refresh: () => root.getMyOrgs(),
    isIn: (uid) => isColleague(root.knownOrg(uid)),
  })

  /** Gives whether the user has left. */
  return async (org: KnownOrg): Promise<boolean> => {
    const [admin, ...otherAdmins] = adminsOf(org)
    if (admin?.user_uid === root.userObj.user_uid && !otherAdmins.length) {
      const isAlone = colleaguesOf(org).length === 1
      // Checks all three, because the list and the counts may arrive one after the other.
      const hasTeams = !!(
        org.org_teams.length ||
        org.org_teams_active_count ||
        org.org_teams_without_admin_count
      )
      if (isAlone && !hasTeams) askToDelete(root, org)
      else explainStaying(root, isAlone, hasTeams)
      return false
    }
    const { org: word, Org } = i18n.value
    const { level } = org
    const question = `Are you sure you want to leave <strong>${processHtmlTags(org.org_name ?? '')}</strong>?<br>You will lose access to all the teams in this ${word}.`
    const { answer } = root.$prompt.yesNo(`Leave ${Org}?`, question, {
      destructive: true,
      while: () => org.level === level,
      outdated: 'Your membership has changed meanwhile',
    })
    return (await answer) && leave(org.org_uid, () => removeMe(root, org))
  }
}
