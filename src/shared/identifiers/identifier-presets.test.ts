/*
 * Checks the number of presets offered and which comes first; an unknown type among the exclusions
 * removes nothing, so both flags together still give 7.
 */
import { expect, test } from 'vitest'
import { identifierPresetsForTeam } from './identifier-presets'

test.each([
  [undefined, undefined, 5, 'DOB'],
  [{ allow_patient_cases: true, allow_guest_cases: true }, ['unknown'], 7, 'DOB'],
  [{ allow_patient_cases: true }, ['date:DOB'], 5, 'Gender'],
])('a team with %j, without %j, is offered %i', (team, except, count, first) => {
  const offered = identifierPresetsForTeam(team, except)
  expect([offered.length, offered[0]!.label]).toEqual([count, first])
})
