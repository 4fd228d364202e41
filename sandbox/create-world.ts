import { seedAccounts } from './account/accounts'
import { seedAdmin } from './admin/admin'
import { seedCalls } from './calls/calls'
import { seedCases } from './cases/case-seed'
import { seedFiles } from './files/files'
import { seedGuests } from './guest/guests'
import { seedIntegrations } from './account/integrations'
import { seedLookups } from './account/lookups'
import { seedMedia } from './files/media'
import { seedMessages } from './messages/message-seed'
import { seedOrgs } from './orgs/orgs'
import { seedPatients } from './patients/patient-seed'
import { seedPeople } from './account/people'
import { seedTeams } from './teams/teams'
import type { Surroundings, World } from './world'

const day = 24 * 60 * 60 * 1000

/** Turns "days ago" and a time into a timestamp. The last day is today or, before 8:30 AM, yesterday. */
function calendar(now: number): World['at'] {
  const lastDay = new Date(now)
  if (lastDay.getHours() * 60 + lastDay.getMinutes() < 8 * 60 + 30) lastDay.setTime(now - day)
  return (daysAgo, time) => {
    const [hours = 0, minutes = 0] = time.split(':').map(Number)
    return new Date(
      lastDay.getFullYear(),
      lastDay.getMonth(),
      lastDay.getDate() - daysAgo,
      hours,
      minutes,
    ).getTime()
  }
}

/** Creates the data of the stand-in server. Each seed function may use the data of those before it. */
export function createWorld(surroundings: Surroundings): World {
  const world = { ...surroundings, at: calendar(surroundings.now()) } as World
  seedMedia(world)
  seedLookups(world)
  seedPeople(world)
  seedAccounts(world)
  seedGuests(world)
  seedOrgs(world)
  seedTeams(world)
  seedPatients(world)
  seedFiles(world)
  seedMessages(world)
  seedCases(world)
  seedIntegrations(world)
  seedCalls(world)
  seedAdmin(world)
  return world
}
