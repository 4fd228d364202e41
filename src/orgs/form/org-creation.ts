import type { ReplyOf } from '@/core/protocol'
import type { OrgForm } from '@/core/protocol/orgs'
import type { MainRoot } from '@/core/root'
import { correctSameThing } from '@/core/same-thing'
import { sendOnce } from '@/core/send-once'

/** Makes an organisation once. What has been changed since the answer was lost is changed in it. */
export const useOrgCreation = (root: MainRoot) =>
  sendOnce<OrgForm, ReplyOf<'org-create'>, string[], string>(root, 'org', {
    mark: () => root.myOrgs.map(({ org_uid }) => org_uid),
    async search(known, { org_name }) {
      const { error } = await root.getMyOrgs()
      const made = root.myOrgs.find((org) => !known.includes(org.org_uid) && org.org_name === org_name)
      return { error, made: made?.org_uid }
    },
    send: (form) => root.orgCreate(form),
    found(org_uid, form, isCertain) {
      if (isCertain) return { org_uid }
      const made = root.knownOrg(org_uid).org_name ?? ''
      return correctSameThing<ReplyOf<'org-create'>>(root, made, form.org_name ?? '', async () => ({
        ...(await root.orgUpdate({ ...form, org_uid })),
        org_uid,
      }))
    },
  })
