import type { KnownOrg } from '@/core/records/orgs'
import { useI18n } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { checklist, warning } from '@/shared/dialogs/prompt-markup'
import { removeOrgMember } from './levels'
import { adminsOf, colleaguesOf } from './membership'

const { i18n } = useI18n()

const removeMe = (root: MainRoot, org: KnownOrg) => removeOrgMember(root, org, root.userObj.user_uid!)

/** The last one to leave deletes the organisation. */
function askToDelete(root: MainRoot, org: KnownOrg) {
  const { org: word, Org } = i18n.value
  root.globalModals.deleteEntityModalData = {
    title: `Leave and delete ${Org}?`,
    desc: `${warning(`Leaving will delete the ${word}.`)}<br>To keep the ${word} add another admin.`,
    validate: { expected: org.org_name ?? '', label: `Enter ${word} name to delete` },
    async deleteFn() {
      if (!(await removeMe(root, org))) return false
      root.$toaster.success(`${Org} Deleted`, { keepAlive: true })
      void root.$router.replace(`/orgs/${org.org_uid}`)
      return true
    },
  }
}

/** Why the only admin has to stay. */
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

export function requestLeaveOrg(root: MainRoot, org: KnownOrg): void {
  const [admin, ...otherAdmins] = adminsOf(org)
  if (admin?.user_uid === root.userObj.user_uid && !otherAdmins.length) {
    const isAlone = colleaguesOf(org).length === 1
    // Either may be known before the other.
    const hasTeams = !!(
      org.org_teams.length ||
      org.org_teams_active_count ||
      org.org_teams_without_admin_count
    )
    if (isAlone && !hasTeams) return askToDelete(root, org)
    return explainStaying(root, isAlone, hasTeams)
  }
  const { org: word, Org } = i18n.value
  const name = processHtmlTags(org.org_name ?? '')
  root.$prompt
    .yesNo(
      `Leave ${Org}?`,
      `Are you sure you want to leave <strong>${name}</strong>?<br>You will lose access to all the teams in this ${word}.`,
    )
    .yes(async () => (await removeMe(root, org)) && root.$router.push('/orgs'))
}
