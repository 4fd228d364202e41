import type { RouteRecordRaw } from 'vue-router'
import { blankPage } from '@/lists/blank-view'

export const patientsRoutes: RouteRecordRaw[] = [
  { ...blankPage('/patients', 'Patients'), meta: { blankTitle: 'Patients' } },
  blankPage('/patients/new', 'Patient-Create'),
  { path: '/patients/:patient_uid', name: 'Patient-View', component: () => import('./PatientsCard.vue') },
  blankPage('/patients/:patient_uid/edit', 'Patient-Edit'),
  blankPage('/patients/:patient_uid/:action(refer|handover)/:mode(new|edit|add)', 'Patient-Out'),
]
