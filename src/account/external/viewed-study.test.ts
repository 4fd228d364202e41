import { expect, test } from 'vitest'
import { patientFromViewer } from './viewed-study'

test('the viewer’s link becomes a patient card with a link back to the study', () => {
  const query = { pn: 'JANE^DOE', Sex: 'F', dob: '19630209', accno: 'A1', urn: 'U2', studydesc: 'CT chest' }
  const card = {
    first_name: 'JANE',
    last_name: 'DOE',
    gender: 'Female',
    dob: '1963-02-09',
    identifiers: [
      { label: 'accno', value: 'A1' },
      { label: 'urn', value: 'U2' },
    ],
    clinical_info: 'CT chest',
    appendNote: ' via NilRead Integration.',
  }
  expect(patientFromViewer({ ...query, studyuid: '1.2' })).toEqual(card)
  const { identifiers } = patientFromViewer({ ...query, studyuid: '1.2&site=x', site: 'north side' })!
  expect(identifiers?.[2]).toMatchObject({ label: 'NilRead', type: 'button' })
  expect(identifiers?.[2]?.value).toMatch(/\/invoke\.aspx\?study=1\.2%26site%3Dx&site=north%20side$/)
})

test('fields that the link leaves out stay empty', () => {
  expect(patientFromViewer({ pn: 'JANE', Sex: 'O' })).toMatchObject({
    first_name: 'JANE',
    last_name: undefined,
    gender: null,
    dob: null,
    identifiers: [],
  })
  expect(patientFromViewer({ pn: 'JANE', dob: '09/02/1963' })).toMatchObject({ dob: '1963-02-09' })
  expect(patientFromViewer({ urn: 'U2' })).toBeUndefined()
})
