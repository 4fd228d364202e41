import type { RouteRecordRaw } from 'vue-router'
import { blankPage } from '@/lists/blank-view'

const page = (path: string, name: string, adminAuths: string): RouteRecordRaw => ({
  ...blankPage(`/zozi-admin${path}`, `Zozi-Admin${name}`),
  meta: { adminAuths },
})

/** The staff console. */
export const adminRoutes: RouteRecordRaw[] = [
  page('', '', 'ADMIN,DEV,SALES'),
  page('/manage-users', '-Manage-Users', 'ADMIN,DEV'),
  page('/manage-orgs', '-Manage-Orgs', 'ADMIN,DEV'),
  page('/billing-support', '-Billing-Support', 'ADMIN,DEV,SALES'),
  page('/integrations', '-Integrations', 'ADMIN,DEV'),
  page('/miscellaneous', '-Miscellaneous', 'ADMIN,DEV,SALES'),
  page('/growth-chart', '-Growth-Chart', 'ADMIN,DEV,SALES'),
  page('/developer-tools', '-Developer-Tools', 'DEV'),
  page('/zozi-help-message', '-Help-Message', 'ZOZI_HELP_USER'),
]
