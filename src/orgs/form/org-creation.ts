/*
 * Creates an organisation unless an earlier attempt has already made it. The mark keeps the uids
 * known beforehand, and `find` refreshes the user's list before it looks there. A uid found this
 * way becomes the reply, so no second request is sent.
 */
import { once } from '@/core/once'
import type { ReplyOf } from '@/core/protocol'
import type { OrgForm } from '@/core/protocol/orgs'
import type { Root } from '@/core/root'

const makingOrg = once<OrgForm, string[], string>({
  kind: 'org',
  mark: (root) => root.myOrgs.map(({ org_uid }) => org_uid),
  async find(root, { org_name }, known) {
    const { error } = await root.getMyOrgs()
    // An older organisation of the same name is passed over, because its uid is in `known`.
    const made = root.myOrgs.find((org) => !known.includes(org.org_uid) && org.org_name === org_name)
    return { error, made: made?.org_uid }
  },
  names: (root, uid, { org_name }) => ({
    there: root.knownOrg(uid).org_name ?? '',
    path: `/orgs/${uid}/settings`,
    wanted: org_name ?? '',
  }),
})

/** Makes an organisation once. `writing` is the key of its draft. */
export const makeOrg = (root: Root, writing: string, form: OrgForm) =>
  makingOrg.send(root, writing, form, async (made): Promise<ReplyOf<'org-create'>> =>
    made ? { org_uid: made } : root.orgCreate(form),
  )
