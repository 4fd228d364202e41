import type { RequestName } from '../src/core/protocol'
import { Chance } from './chance'

/** Records that a screen looks up, whenever it needs them. */
const lookUps: RequestName[] = ['get-contact-objs', 'get-patient', 'get-team-objs', 'org-get']

/** What the frame asks for when a page begins. */
const firstQuestions: RequestName[] = [
  'get-case-objs',
  'my-chat-groups',
  'my-contact-groups',
  'my-contacts-array',
  'my-orgs',
  'my-patients-tags',
  'my-profile',
  'my-teams',
  'my-teams-members',
  'rtc-current-calls',
  'team-labels',
  'team-user-settings',
  'user-settings',
  'user-unreads',
]

const isListed = (names: RequestName[], name: string) => names.includes(name as RequestName)

/** Lists come page by page, with a button to try again. */
const isListPage = (data: unknown) =>
  !!data && typeof data === 'object' && ('filters' in data || 'state' in data)

/** Whoever loses these answers together with the line asks again on the next one. */
const changesNothing = (name: string) =>
  isListed([...lookUps, ...firstQuestions], name) ||
  /^(my-|get-|org-posts|people-|suggested-|contact-profile|.*-history|files-list)/.test(name)

/** How long a page only asks, and nobody can have pressed what would have to be pressed again (ms). */
const beginning = 1000

/** Within which a page has tried again to load what did not come (ms). */
const retryTime = 5000

/**
 * What goes wrong now and then, and what the client has to get over without its user: each kind of look-up is
 * refused once at the most, the line of a page breaks once while it begins, a script does not come at first.
 */
export class Mishaps {
  private readonly chance: Chance
  private readonly met = new Set<string>()
  /** When each session asked first. */
  private readonly sessions = new Map<string, number>()
  private lastLostScript = 0

  constructor(seed: number) {
    this.chance = new Chance(seed)
  }

  restart(): void {
    this.chance.restart()
    this.met.clear()
    this.sessions.clear()
    this.lastLostScript = 0
  }

  refuses(token: string, name: string, data: unknown): boolean {
    const isQuestion = isListed(firstQuestions, name) && !isListPage(data) && this.isBeginning(token)
    return (isQuestion || isListed(lookUps, name)) && this.once(name, 0.1)
  }

  /** Whether the line breaks before this answer. */
  breaksLine(token: string, name: string): boolean {
    if (!changesNothing(name)) this.sessions.set(token, 0)
    return this.isBeginning(token) && this.once(token, 0.02)
  }

  /** A part has several files: whoever tries again gets all of them. */
  losesScript(script: string): boolean {
    const isTriedAgain = Date.now() - this.lastLostScript < retryTime
    if (isTriedAgain || !this.once(script, 0.03)) return false
    this.lastLostScript = Date.now()
    return true
  }

  private isBeginning(token: string): boolean {
    const since = this.sessions.get(token) ?? Date.now()
    this.sessions.set(token, since)
    return Date.now() - since < beginning
  }

  private once(what: string, share: number): boolean {
    if (this.met.has(what) || !this.chance.happens(share)) return false
    this.met.add(what)
    return true
  }
}
