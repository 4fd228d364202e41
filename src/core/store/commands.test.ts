import { expect, it } from 'vitest'
import type { Envelope } from '../protocol'
import type { MainRoot } from '../root'
import { _rtc } from './calls'
import { _cases } from './cases'
import { _chatGroups } from './chat-groups'
import { _integrations } from './integrations'
import { _orgs } from './orgs'
import { _patients } from './patients'
import { _teamLevels } from './team-levels'
import { _teams } from './teams'
import { testRoot } from './test-root'
import { _users } from './users'

/** Methods that process the server's answer before they return it. */
const commands: Record<string, (root: MainRoot) => Promise<Envelope>> = {
  'create-chat': (root) => root.newChatGroup(['tom']),
  'my-chat-groups-for-members': (root) => root.fetchMyExistingChatGroupsForMembers(['tom']),
  'item-pin': (root) => root.groupPin('night-shift'),
  'rtc-join-call': (root) => root.rtcJoinCall('call'),
  'create-patient': (root) => root.createPatient({}),
  'refer-patient': (root) =>
    root.referPatient({ patient_uid: 'harold', referralObj: { user_uid: 'tom', notes: '<5' } } as never),
  'add-patient-note': (root) => root.addPatientNote('harold', '<5'),
  'patient-add-tag': (root) => root.patientAddTag({ patient_uid: 'harold', tag: 'physio' }),
  'team-change-level': (root) => root.teamRemoveMember('icu', 'tom'),
  'team-abandon-case': (root) => root.teamAbandonCase('icu', 7),
  'org-change-level': (root) => root.orgRemoveMember('harbourside', 'tom'),
  'change-integration-status': (root) => root.changeIntegrationStatus({ int_key: 'a', disabled: true }),
  'contact-group-create': (root) => root.contactGroupCreate(['tom']),
  'remove-contact': (root) => root.removeContact('tom'),
}

it.each(Object.entries(commands))(
  '%s: a refusal is given to the caller and not shown',
  async (name, send) => {
    const { root, toasts } = testRoot({
      slices: [_chatGroups, _rtc, _patients, _teams, _teamLevels, _cases, _orgs, _integrations, _users],
      answers: { [name]: { errors: { name: 'Too long' } } },
      members: { userObj: { user_uid: 'amelia' }, userAttr: { features: [] } },
    })
    expect(await send(root)).toMatchObject({ error: 'Please fix error', errors: { name: 'Too long' } })
    expect(toasts).toEqual([])
  },
)
