import { command } from '../command'
import type { DataOf, ReplyOf } from '../protocol'
import type { NewPatientCard, PatientRequests } from '../protocol/patients'
import type { PatientObj } from '../records/patients'
import { rootMixin } from '../root-mixin'
import { processText } from '../text'

type Command<N extends keyof PatientRequests> = (payload: DataOf<N>) => Promise<ReplyOf<N>>

/** The patient's card, access to it, referral and handover. */
export interface PatientCareStore {
  createPatient(patient: NewPatientCard): Promise<ReplyOf<'create-patient'>>
  updatePatient(patient_uid: string, patientObj: Partial<PatientObj>): Promise<ReplyOf<'update-patient'>>
  patientChangeOrg(
    patient_uid: string,
    change: Omit<DataOf<'update-patient-org'>, 'patient_uid'>,
  ): Promise<ReplyOf<'update-patient-org'>>
  copyPatient(patient_uid: string): Promise<ReplyOf<'copy-patient'>>
  patientArchive: Command<'patient-archive'>
  patientRestore: Command<'patient-restore'>

  subscribePatient: Command<'patient-subscribe'>
  patientUnsubscribe: Command<'patient-unsubscribe'>
  patientUnsubscribeKick: Command<'patient-unsubscribe-kick'>
  patientGrantAccess: Command<'patient-grant-access'>
  patientRemoveTeam: Command<'patient-remove-team'>

  referPatient: Command<'refer-patient'>
  editReferPatient: Command<'edit-refer-patient'>
  cancelReferPatient: Command<'cancel-refer-patient'>
  acceptReferPatient: Command<'accept-refer-patient'>
  declineReferPatient: Command<'decline-refer-patient'>
  handoverPatient: Command<'handover-patient'>
  editHandoverPatient: Command<'edit-handover-patient'>
  cancelHandoverPatient: Command<'cancel-handover-patient'>
  acceptHandoverPatient: Command<'accept-handover-patient'>
  declineHandoverPatient: Command<'decline-handover-patient'>
}

const withProcessedNotes = <T extends { notes?: string | null }>(request: T): T =>
  request.notes ? { ...request, notes: processText(request.notes) } : request

export const _patientCare = rootMixin<PatientCareStore>()({
  methods: {
    createPatient: command('create-patient'),

    async updatePatient(patient_uid, patientObj) {
      const reply = await this.wsApi('update-patient', { patient_uid, patientObj })
      // The card already has these values.
      return reply.error === 'Nothing to update' ? {} : reply
    },

    patientChangeOrg(patient_uid, { org_uid, org_available }) {
      return this.wsApi('update-patient-org', { patient_uid, org_uid, org_available })
    },

    copyPatient: command('copy-patient', 'patient_uid'),
    patientArchive: command('patient-archive'),
    patientRestore: command('patient-restore'),

    subscribePatient: command('patient-subscribe'),
    patientUnsubscribe: command('patient-unsubscribe'),
    patientUnsubscribeKick: command('patient-unsubscribe-kick'),
    patientGrantAccess: command('patient-grant-access'),
    patientRemoveTeam: command('patient-remove-team'),

    referPatient(payload) {
      return this.wsApi('refer-patient', { ...payload, referralObj: withProcessedNotes(payload.referralObj) })
    },
    editReferPatient(payload) {
      return this.wsApi('edit-refer-patient', {
        ...payload,
        referralObj: withProcessedNotes(payload.referralObj),
      })
    },
    cancelReferPatient: command('cancel-refer-patient'),
    acceptReferPatient: command('accept-refer-patient'),
    declineReferPatient: command('decline-refer-patient'),

    handoverPatient(payload) {
      return this.wsApi('handover-patient', {
        ...payload,
        handoverObj: withProcessedNotes(payload.handoverObj),
      })
    },
    editHandoverPatient(payload) {
      return this.wsApi('edit-handover-patient', {
        ...payload,
        handoverObj: withProcessedNotes(payload.handoverObj),
      })
    },
    cancelHandoverPatient: command('cancel-handover-patient'),
    acceptHandoverPatient: command('accept-handover-patient'),
    declineHandoverPatient: command('decline-handover-patient'),
  },
})
