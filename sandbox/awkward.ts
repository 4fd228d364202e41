import { Chance } from './chance'

/** Fields that identify a record. */
const identities = [
  'case_key',
  'patient_uid',
  'log_id',
  'msg_id',
  'post_id',
  'file_uid',
  'int_key',
  'callUid',
  'group_uid',
  'team_uid',
  'org_uid',
  'user_uid',
  'contact_group_uid',
]

type Fields = Record<string, unknown>

const mapFields = (fields: Fields, change: (content: unknown) => unknown): Fields =>
  Object.fromEntries(Object.entries(fields).map(([member, content]) => [member, change(content)]))

const isFields = (value: unknown): value is Fields =>
  !!value && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype

/**
 * Imitates habits of the real server: answers and pushes overtake each other, pushes are repeated, ids have
 * gaps, and records have fields that the client does not know and lack those without a value. The same seed
 * gives the same behaviour.
 */
export class Awkwardness {
  private readonly chance: Chance
  /**
   * Fields that were sent with a value: these are not left out later, because the client must learn that they
   * are empty.
   */
  private readonly told = new Set<string>()

  constructor(seed: number) {
    this.chance = new Chance(seed)
  }

  restart(): void {
    this.chance.restart()
    this.told.clear()
  }

  /** Gives the time that an answer waits (ms), so that pushes and later answers overtake it. */
  delay(): number {
    return this.chance.happens(0.4) ? this.chance.below(40) : 0
  }

  /**
   * Gives the time that a push waits (ms). Some arrive long after the answer to the request that caused them.
   */
  pushDelay(): number {
    return this.chance.happens(0.3) ? this.chance.below(350) : 0
  }

  /** Gives how many ids to skip before the next record. */
  readonly skippedIds = (): number => (this.chance.happens(0.3) ? 1 + this.chance.below(3) : 0)

  isRepeated(): boolean {
    return this.chance.happens(0.25)
  }

  /**
   * Adds an unknown field to some records of an answer or push, and leaves out some empty fields. An object
   * that is the value of a record's field stays as it is.
   */
  reshape(value: unknown): unknown {
    if (Array.isArray(value)) return value.map((entry) => this.reshape(entry))
    if (!isFields(value)) return value
    const kind = identities.find((member) => value[member] !== undefined)
    if (!kind) return mapFields(value, (content) => this.reshape(content))
    const shaped: Fields = {}
    for (const [member, content] of Object.entries(value)) {
      const key = `${kind}:${String(value[kind])}:${member}`
      if (content !== null) this.told.add(key)
      else if (!this.told.has(key) && this.chance.happens(0.5)) continue
      shaped[member] = Array.isArray(content) ? this.reshape(content) : content
    }
    if (this.chance.happens(0.5)) shaped.from_next_year = { version: 2, flags: ['new'] }
    return shaped
  }
}
