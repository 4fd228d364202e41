import type { PatientSub } from '@/core/records/patients'

export const hasAccess = ({ level }: PatientSub): boolean => level !== 'REMOVED' && level !== 'READ_ONLY'

export const isRestricted = ({ level }: PatientSub): boolean => level === 'VIEW_EXTRA_PENDING'
