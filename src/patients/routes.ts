import type { RouteRecordRaw } from 'vue-router'
import { besideList } from '@/lists/beside-list'

const page = besideList(() => import('./PatientsList.vue'))

export const patientsRoutes: RouteRecordRaw[] = [
  page('/patients', 'Patients', () => import('./PatientsIndexPage.vue'), { blankTitle: 'Patients' }),
  page('/patients/new', 'Patient-Create', () => import('./PatientsCreate.vue')),
  page('/patients/:patient_uid', 'Patient-View', () => import('./PatientsCard.vue')),
  page('/patients/:patient_uid/edit', 'Patient-Edit', () => import('./PatientsEdit.vue')),
  page(
    '/patients/:patient_uid/:action(refer|handover)/:mode(new|edit|add)',
    'Patient-Out',
    () => import('./PatientOut.vue'),
  ),
]
