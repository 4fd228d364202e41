import { perUser } from '../per-root'
import { insist } from '../persevere'
import type { OrgPatientsQuery } from '../protocol/orgs'
import type { OrgPatient, PatientOrg } from '../records/orgs'
import { OrgPatients, PatientOrgs } from '../records/orgs'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'

/** One page of the patients that are shared with each organisation. */
export interface OrgPatientsStore {
  patientOrgStore: PatientOrg[]
  /** The rows of those pages. */
  orgPatientStore: OrgPatient[]

  patientOrgData(org_uid: string): PatientOrg
  orgPatientsCount(org_uid: string): number
  orgPatientData(patient_uid: string): OrgPatient | undefined
  /** The stored rows of the page, last edited first. */
  orgPatients(org_uid: string): OrgPatient[]
  /** The stored rows at once; asks for the page when it is missing or when the first one is wanted again. */
  knownOrgPatients(org_uid: string, opts: OrgPatientsQuery): OrgPatient[]
  /** Loads a page. Gives false after a refusal, unless a later request has replaced this one. */
  getOrgPatients(org_uid: string, opts?: OrgPatientsQuery): Promise<boolean>
  resetOrgPatients(org_uid: string): void
  patientOrgDisconnect(org_uid: string): void
}

/** The latest page request of each organisation, until it has succeeded. */
const requests = perUser(() => new Map<string, OrgPatientsQuery>())

/** Loads a page. Gives false after a refusal, unless a later request has replaced this one. */
async function load(root: Root, org_uid: string, request: OrgPatientsQuery): Promise<boolean> {
  const { data, total = 0 } = await root.wsApi('org-patients', { org_uid, opts: request })
  const isLatest = requests(root).get(org_uid) === request
  const pages = PatientOrgs(root.patientOrgStore)
  if (data) OrgPatients(root.orgPatientStore).upsert(data, 'COMPARE')
  if (!isLatest) return true
  if (!data) {
    pages.upsert({ org_uid, patient_uids: [], fetched: false }, 'COMPARE')
    return false
  }
  requests(root).delete(org_uid)
  const { offset = 0, limit = 5, filters = {} } = request
  const patient_uids = data.map((row) => row.patient_uid)
  pages.upsert({ org_uid, fetched: true, patient_uids, total, offset, limit, filters }, 'COMPARE')
  return true
}

export const _orgPatients = rootMixin<OrgPatientsStore>()({
  ofUser: () => ({ patientOrgStore: [], orgPatientStore: [] }),

  created() {
    this.when(this, 'connected', () => {
      for (const [org_uid, opts] of requests(this)) void this.getOrgPatients(org_uid, opts)
    })
  },

  methods: {
    patientOrgData(org_uid) {
      return PatientOrgs(this.patientOrgStore).get(org_uid, true)
    },

    orgPatientsCount(org_uid) {
      return this.patientOrgData(org_uid).total
    },

    orgPatientData(patient_uid) {
      return OrgPatients(this.orgPatientStore).get(patient_uid)
    },

    orgPatients(org_uid) {
      return this.patientOrgData(org_uid)
        .patient_uids.flatMap((uid) => this.orgPatientData(uid) ?? [])
        .sort((a, b) => (b.date_edited ?? 0) - (a.date_edited ?? 0))
    },

    knownOrgPatients(org_uid, opts) {
      const page = this.patientOrgData(org_uid)
      const isMissing = !page.fetched || (opts.offset === 0 && page.offset !== 0)
      if (isMissing && !requests(this).has(org_uid)) void this.getOrgPatients(org_uid, opts)
      return this.orgPatients(org_uid)
    },

    getOrgPatients(org_uid, opts = {}) {
      const request = { ...opts }
      requests(this).set(org_uid, request)
      return insist(
        () => load(this, org_uid, request),
        () => requests(this).get(org_uid) === request,
      )
    },

    resetOrgPatients(org_uid) {
      requests(this).delete(org_uid)
      this.patientOrgData(org_uid).fetched = false
    },

    patientOrgDisconnect(org_uid) {
      requests(this).delete(org_uid)
      PatientOrgs(this.patientOrgStore).remove(org_uid)
    },
  },
})
