import { seedAccounts } from './accounts'
import { seedAdmin } from './admin'
import { seedCalls } from './calls'
import { seedCases } from './case-seed'
import { seedFiles } from './files'
import { seedGuests } from './guests'
import { seedIntegrations } from './integrations'
import { seedLookups } from './lookups'
import { seedMedia } from './media'
import { seedMessages } from './message-seed'
import { seedOrgs } from './orgs'
import { seedPatients } from './patient-seed'
import { seedPeople } from './people'
import { seedTeams } from './teams'
import type { Surroundings, World } from './world'

const day = 24 * 60 * 60 * 1000

/** The moment on the story's calendar; the story ends at 8:30 AM of its last day. */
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

/** A fresh hospital. Each seed makes its own part of the world and may use the parts before it. */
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
