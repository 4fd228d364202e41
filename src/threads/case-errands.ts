import { errand } from '@/core/errand'
import type { CaseForm } from '@/core/protocol/cases'
import { processHtmlTags } from '@/core/text'
import { isAbout } from './case-likeness'
import { ownCasesSince } from './own-cases'

const nameOf = ({ subject }: CaseForm) => `Your case <b>${processHtmlTags(subject ?? '')}</b>`

export const sendingCase = errand<CaseForm>({
  kind: 'case',
  async findOut(root, form, since) {
    const { data } = await ownCasesSince(root, since)
    return data && (data.some(isAbout(form)) ? '' : `${nameOf(form)} was not sent.`)
  },
})

export const sendingItsFiles = errand<CaseForm>({
  kind: 'case-files',
  async findOut(root, form, since) {
    const { data: cases } = await ownCasesSince(root, since)
    const sent = cases?.find(isAbout(form))
    if (!sent) return cases && ''
    const { data: messages } = await root.wsApi('chat-history', { group_uid: sent.group_uid })
    const isThere = messages?.some(
      ({ user_uid, body }) => user_uid === root.userObj.user_uid && body.attachedMedia?.length,
    )
    return messages && (isThere ? '' : `${nameOf(form)} was sent without its files.`)
  },
})

export const sharingCase = errand<{ case_key: string; subject: string | null; recipients: string[] }>({
  kind: 'case-share',
  async findOut(root, { case_key, subject, recipients }) {
    if (!(await root.getKnownCase(case_key))) return undefined
    const teams = root.knownCase(case_key).teams_with_access
    if (!(await root.getKnownTeams(teams))) return undefined
    const people = teams.map((uid) => root.knownTeam(uid).individual_uid)
    const isShared = recipients.every((uid) => teams.includes(uid) || people.includes(uid))
    return isShared ? '' : `The case <b>${processHtmlTags(subject ?? '')}</b> was not shared.`
  },
})
