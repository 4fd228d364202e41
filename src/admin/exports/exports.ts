/*
 * Turns rows of the admin protocol into tables for CSV files: a name, a header and one array of
 * cells per record. The functions work independently of each other and keep the order of the rows
 * they get. Cells belong to headings by position alone, so a column has to be added, moved or
 * removed at the same place in `header` and in `rows`. An empty list gives a table with a header
 * and no rows.
 */
import type {
  AdminIntegration,
  BillingRow,
  CaseActivityRow,
  GuestCaseRow,
  OrgCountsRow,
  PharmacyRow,
  UserActivityRow,
} from '@/core/protocol/admin'
import type { Words } from '@/core/region'
import { fullCaseNumber } from '@/core/records/case-label'
import type { Table } from '@/shared/files/csv'
import { csvDuration, csvStamp, csvTime, quoted } from '@/shared/files/csv'

/**
 * A user of several organisations still takes one row: the uids `a` and `b` become the single cell
 * `a,b`. The joined text goes through `quoted` because it contains commas itself.
 */
export const billingTable = (rows: BillingRow[]): Table => ({
  name: `billing_export_${csvStamp()}`,
  header: [
    'First name',
    'Last name',
    'Date Registered',
    'Org Uids',
    'Org names',
    'Teams',
    'Last Login',
    'Week Active',
    'Month Active',
  ],
  rows: rows.map((row) => [
    quoted(row.first_name),
    quoted(row.last_name),
    csvTime(row.date_registered),
    quoted(row.org_uids.join(',')),
    quoted(row.org_names.join(',')),
    quoted(row.teams),
    csvTime(row.last_login),
    row.week_active,
    row.month_active,
  ]),
})

/**
 * Both durations start at `date_created`: for a case created at 9:00, claimed at 9:10 and closed
 * at 10:00 they cover 10 and 60 minutes. An empty claimer name or closing note is turned into
 * null, so it is treated like a missing one. `host` is put before the path unchanged, so it must
 * not end with a slash.
 */
export const guestVolumeTable = (rows: GuestCaseRow[], { Org }: Words, host: string): Table => ({
  name: `guest_case_volume_${csvStamp()}`,
  header: [
    Org,
    'Team',
    'Case Number',
    'Case Type',
    'Case State',
    'Case subject',
    'Case origin',
    'Creator',
    'Claimer',
    'Date Created',
    'Date Claimed',
    'Time to claim',
    'Date Closed',
    'Time to close',
    'Closing notes',
    'URL',
  ],
  rows: rows.map((row) => [
    row.org_name,
    row.team_name,
    fullCaseNumber(row.case_prefix, row.case_id),
    row.case_type,
    row.state,
    quoted(row.subject),
    row.case_origin,
    quoted(row.creator_name),
    quoted(row.claimer_name || null),
    csvTime(row.date_created),
    csvTime(row.date_claimed),
    csvDuration(row.date_created, row.date_claimed),
    csvTime(row.date_closed),
    csvDuration(row.date_created, row.date_closed),
    quoted(row.closing_notes || null),
    `${host}/teams/${row.team_uid}/case/${row.case_id}`,
  ]),
})

/**
 * The heading of the organisation comes from the region's words, so it can differ between regions
 * while the others are fixed.
 */
export const userActivityTable = (rows: UserActivityRow[], { Org }: Words): Table => ({
  name: `user_activity_${csvStamp()}`,
  header: ['user_uid', 'email', 'First Name', 'Last Name', Org, 'Active Last Week', 'Active Last Month'],
  rows: rows.map((row) => [
    row.user_uid,
    row.email,
    row.first_name,
    row.last_name,
    row.org_name,
    row.active_last_week,
    row.active_last_month,
  ]),
})

/**
 * The name has no stamp, so repeated exports share it.
 */
export const pharmacyTable = (rows: PharmacyRow[]): Table => ({
  name: 'medadvisor-pharmacy-list',
  header: [
    'Date Created',
    'Org UID',
    'Org Name',
    'Address',
    'State',
    'Members Count',
    'Pharmacy Members',
    'Medadvisor Reference ID',
  ],
  rows: rows.map((row) => [
    row.date_created,
    row.org_uid,
    row.org_name,
    row.address,
    row.state,
    row.members_count,
    row.pharmacy_members,
    row.medadvisor_reference_id,
  ]),
})

/**
 * `receiver` changes only the wording, not the choice of rows or cells: "Patient" ends the name in
 * `patients` and gives headings such as "Patient Email". The caller has to pass rows that belong
 * to that kind of receiver.
 */
export function caseActivityTable(rows: CaseActivityRow[], receiver: 'GP' | 'Patient'): Table {
  return {
    name: `medadvisor-case-activity-${receiver.toLowerCase()}s`,
    header: [
      'Date Sent',
      'Org Name',
      'User Email',
      'User Name',
      'Case Subject',
      'Pharmacy States',
      ...['Name', 'Email', 'Mobile', 'Registered', 'Last Read'].map((column) => `${receiver} ${column}`),
    ],
    rows: rows.map((row) => [
      row.case_sent,
      row.org_name,
      row.user_email,
      `${row.first_name} ${row.last_name}`,
      row.case_subject,
      row.pharmacy_states.join(', '),
      row.receiver_name,
      row.receiver_email,
      row.receiver_mobile,
      row.receiver_date_registered,
      row.receiver_last_read,
    ]),
  }
}

/**
 * The text follows the locale and time zone of the browser, so the same time can read differently
 * on two machines.
 */
const shortDate = (time: number) => new Date(time).toLocaleDateString()

/**
 * The two dates only go into the name; nothing is filtered or counted here. They have to be the
 * range for which `rows` was requested.
 */
export const orgCountsTable = (rows: OrgCountsRow[], startDate: number, endDate: number): Table => ({
  name: `orgs-counts-${shortDate(startDate)}-${shortDate(endDate)}`,
  header: [
    'org_uid',
    'Org Name',
    'Parent Org Name',
    'Org Reference UID',
    'Org Deleted/inactive',
    'Total Org Members',
    'Total New Org Members',
    'Total Active Org Members',
    'Total Teams',
    'Total New Teams',
    'Total Standard Cases',
    'Total Referrer Cases (Inbound)',
    'Total Referrer Cases (Outbound)',
    'Total Patient Cases (Inbound)',
    'Total Patient Cases (Outbound)',
  ],
  rows: rows.map((row) => [
    row.org_uid,
    row.org_name,
    row.parent_org_name,
    row.reference_uid,
    row.deleted ? 'YES' : 'NO',
    row.total_org_members,
    row.total_new_org_members,
    row.total_active_org_members,
    row.total_teams,
    row.total_new_teams,
    row.total_standard_cases,
    row.total_referrer_inbound_cases,
    row.total_referrer_outbound_cases,
    row.total_patient_inbound_cases,
    row.total_patient_outbound_cases,
  ]),
})

/**
 * `org_uid` appears only in the name, not as a column. Each row needs its `userObj`, because
 * taking the fields out of a missing one would throw.
 */
export const integrationsTable = (rows: AdminIntegration[], org_uid: string): Table => ({
  name: `org_integrations_${org_uid}_${csvStamp()}`,
  header: ['Type', 'Endpoint URL', 'User UID', 'First name', 'Last name'],
  rows: rows.map(({ type, endPointUrl, userObj: { user_uid, first_name, last_name } }) => [
    type,
    endPointUrl,
    user_uid,
    first_name,
    last_name,
  ]),
})
