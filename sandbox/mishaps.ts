import type { RequestName } from '../src/core/protocol'
import { Chance } from './chance'

/** Look-ups of single records, which screens send at any time. */
const lookUps: RequestName[] = ['get-contact-objs', 'get-patient', 'get-team-objs', 'org-get']

/** Requests that every page sends when it starts. */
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

/**
 * Whether a page of a list is requested. These are not refused, because the user would have to press "try
 * again".
 */
const isListPage = (data: unknown) =>
  !!data && typeof data === 'object' && ('filters' in data || 'state' in data)

/**
 * Whether the request only reads data. The client repeats such requests by itself when the connection breaks.
 */
const changesNothing = (name: string) =>
  isListed([...lookUps, ...firstQuestions], name) ||
  /^(my-|get-|org-posts|people-|suggested-|contact-profile|.*-history|files-list)/.test(name)

/**
 * How long after its first request a session counts as starting (ms): the user cannot have pressed anything
 * yet.
 */
const beginning = 1000

/** The time within which a page has loaded a missing script again (ms). */
const retryTime = 5000

/**
 * Causes occasional faults that the client must recover from without the user: refuses each kind of look-up
 * at most once, breaks each session's connection at most once while it starts, and fails to deliver a script
 * at first.
 */
export class Mishaps {
  private readonly chance: Chance
  private readonly met = new Set<string>()
  /** The time of each session's first request; 0 after a request that changes data. */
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

  /** Whether the connection breaks before this answer. */
  breaksLine(token: string, name: string): boolean {
    if (!changesNothing(name)) this.sessions.set(token, 0)
    return this.isBeginning(token) && this.once(token, 0.02)
  }

  /**
   * Whether this script fails to load. For some time after a failure all load, because the client repeats all
   * scripts of a part.
   */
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
