import type { RouteComponent } from 'vue-router'
import { besideList } from '@/lists/beside-list'

const beside = besideList(() => import('./AdminMenu.vue'))

const page = (path: string, name: string, adminAuths: string, screen: () => Promise<RouteComponent>) =>
  beside(`/zozi-admin${path}`, `Zozi-Admin${name}`, screen, { adminAuths })

export const adminRoutes = [
  page('', '', 'ADMIN,DEV,SALES', () => import('@/lists/BlankPage.vue')),
  page('/manage-users', '-Manage-Users', 'ADMIN,DEV', () => import('./users/AdminManageUsers.vue')),
  page('/manage-orgs', '-Manage-Orgs', 'ADMIN,DEV', () => import('./orgs/AdminManageOrgs.vue')),
  page(
    '/billing-support',
    '-Billing-Support',
    'ADMIN,DEV,SALES',
    () => import('./exports/AdminBillingSupport.vue'),
  ),
  page('/integrations', '-Integrations', 'ADMIN,DEV', () => import('./AdminIntegrations.vue')),
  page(
    '/miscellaneous',
    '-Miscellaneous',
    'ADMIN,DEV,SALES',
    () => import('./exports/AdminMiscellaneous.vue'),
  ),
  page('/growth-chart', '-Growth-Chart', 'ADMIN,DEV,SALES', () => import('./growth/AdminGrowthChart.vue')),
  page('/developer-tools', '-Developer-Tools', 'DEV', () => import('./AdminSearchIndex.vue')),
  page('/zozi-help-message', '-Help-Message', 'ZOZI_HELP_USER', () => import('./AdminHelpMessage.vue')),
]
