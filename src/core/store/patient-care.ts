import type { DataOf, ReplyOf, RequestArguments } from '../protocol'
import type { NewPatientCard, PatientRequests } from '../protocol/patients'
import type { PatientObj } from '../records/patients'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { processText } from '../text'

/** Sends one request and gives its answer. */
type Command<N extends keyof PatientRequests> = (payload: DataOf<N>) => Promise<ReplyOf<N>>

/** The card itself, who may see it, referral and handover. */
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

type CommandName = Exclude<keyof PatientRequests, 'my-patients-tags'>

const command = <N extends CommandName>(name: N, prepare = (payload: DataOf<N>) => payload) =>
  function (this: Root, payload: DataOf<N>): Promise<ReplyOf<N>> {
    return this.wsApi(name, ...([prepare(payload)] as unknown as RequestArguments<N>))
  }

const withProcessedNotes = <T extends { notes?: string | null }>(request: T): T =>
  request.notes ? { ...request, notes: processText(request.notes) } : request

const prepareReferral = (payload: DataOf<'refer-patient'>) => ({
  ...payload,
  referralObj: withProcessedNotes(payload.referralObj),
})

const prepareHandover = (payload: DataOf<'handover-patient'>) => ({
  ...payload,
  handoverObj: withProcessedNotes(payload.handoverObj),
})

export const _patientCare = rootMixin<PatientCareStore>()({
  methods: {
    createPatient(patient) {
      return this.wsApi('create-patient', patient)
    },

    async updatePatient(patient_uid, patientObj) {
      const reply = await this.wsApi('update-patient', { patient_uid, patientObj })
      // The card has what was sent already.
      return reply.error === 'Nothing to update' ? {} : reply
    },

    patientChangeOrg(patient_uid, { org_uid, org_available }) {
      return this.wsApi('update-patient-org', { patient_uid, org_uid, org_available })
    },

    copyPatient(patient_uid) {
      return this.wsApi('copy-patient', { patient_uid })
    },

    patientArchive: command('patient-archive'),
    patientRestore: command('patient-restore'),

    subscribePatient: command('patient-subscribe'),
    patientUnsubscribe: command('patient-unsubscribe'),
    patientUnsubscribeKick: command('patient-unsubscribe-kick'),
    patientGrantAccess: command('patient-grant-access'),
    patientRemoveTeam: command('patient-remove-team'),

    referPatient: command('refer-patient', prepareReferral),
    editReferPatient: command('edit-refer-patient', prepareReferral),
    cancelReferPatient: command('cancel-refer-patient'),
    acceptReferPatient: command('accept-refer-patient'),
    declineReferPatient: command('decline-refer-patient'),

    handoverPatient: command('handover-patient', prepareHandover),
    editHandoverPatient: command('edit-handover-patient', prepareHandover),
    cancelHandoverPatient: command('cancel-handover-patient'),
    acceptHandoverPatient: command('accept-handover-patient'),
    declineHandoverPatient: command('decline-handover-patient'),
  },
})
