import type { MainRoot } from '@/core/root'
import type { OrgSection } from '@/orgs/permissions'
import { orgViewPermissions } from '@/orgs/permissions'
import type { AppRouter } from '../routing'
import { arrival } from './arrival'
import { installRecordGuard } from './record-guard'

const sectionOfRoute: Record<string, OrgSection> = {
  'Org-People': 'people',
  'Org-Teams': 'teams',
  'Org-Patients': 'patients',
  'Org-Settings': 'settings',
  'Org-Avatar': 'settings',
}

export function installOrgRouteGuard(router: AppRouter, root: MainRoot): void {
  installRecordGuard(router, root, {
    async prepare({ params }) {
      const uid = String(params.org_uid ?? '')
      if (uid && root.preloadOrgObj?.org_uid === uid) return
      root.preloadOrgObj = uid ? root.knownOrg(uid) : null
      await arrival(root, () => root.preloadOrgObj)
    },

    redirect({ path, name, params, query }) {
      const org = root.preloadOrgObj
      if (!path.startsWith('/orgs') || !params.org_uid || !org) return
      const base = `/orgs/${params.org_uid}`
      if (org._loadState === 'NOT_FOUND') return path === base ? undefined : base
      if (!root.isInitialized || org._loadState !== 'OK') return
      const section = sectionOfRoute[String(name)]
      const isOpen = name !== 'Org-Index' && (!section || orgViewPermissions(org)[section])
      if (isOpen) return
      // The links in notifications name a post in the query.
      return query.announcement ? `${base}/feed#${String(query.announcement)}` : `${base}/feed`
    },

    watched() {
      const { org_uid, _loadState, level, approved, org_patients_count } = root.preloadOrgObj ?? {}
      return [root.isInitialized, org_uid, _loadState, level, approved, org_patients_count].join()
    },
  })
}
