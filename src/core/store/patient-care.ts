import type { DataOf, Envelope, ReplyOf, RequestArguments } from '../protocol'
import type { PatientRequests } from '../protocol/patients'
import type { PatientObj } from '../records/patients'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { processText } from '../text'
import { orFail } from './or-fail'

/** Sends one request and gives its answer. A refusal is shown already; the caller only looks whether there is an `error`. */
type Command<N extends keyof PatientRequests> = (payload: DataOf<N>) => Promise<ReplyOf<N>>

/** The card itself, who may see it, referral and handover. */
export interface PatientCareStore {
  /** Rejects with the server's answer when it holds an error. */
  createPatient(patient: Partial<PatientObj>): Promise<ReplyOf<'create-patient'>>
  /** Rejects with the server's answer when it holds an error. */
  updatePatient(patient_uid: string, patientObj: Partial<PatientObj>): Promise<void>
  /** Fails with the server's error. */
  patientChangeOrg(
    patient_uid: string,
    change: Omit<DataOf<'update-patient-org'>, 'patient_uid'>,
  ): Promise<Envelope>
  copyPatient(patient_uid: string): Promise<Envelope>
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
  async function (this: Root, payload: DataOf<N>): Promise<ReplyOf<N>> {
    const reply = await this.wsApi(name, ...([prepare(payload)] as unknown as RequestArguments<N>))
    this.succeeded(reply as Envelope)
    return reply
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
    async createPatient(patient) {
      const reply = await this.wsApi('create-patient', patient)
      if (reply.error) throw reply
      return reply
    },

    async updatePatient(patient_uid, patientObj) {
      const reply = await this.wsApi('update-patient', { patient_uid, patientObj })
      if (reply.error) throw reply
    },

    async patientChangeOrg(patient_uid, { org_uid, org_available }) {
      return orFail(await this.wsApi('update-patient-org', { patient_uid, org_uid, org_available }))
    },

    async copyPatient(patient_uid) {
      const reply = await this.wsApi('copy-patient', { patient_uid })
      this.succeeded(reply)
      return reply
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
