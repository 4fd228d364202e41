import { Chance } from './chance'

/** Members by which records are known. */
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
 * What true servers do and a prompt one never does: answers and pushes overtake each other, pushes come
 * twice, ids have gaps, and records hold members that the client does not know and leave out
 * those without a value. The same seed always gives the same trouble.
 */
export class Awkwardness {
  private readonly chance: Chance
  /** Members that were sent with a value: they cannot be left out when they are emptied. */
  private readonly told = new Set<string>()

  constructor(seed: number) {
    this.chance = new Chance(seed)
  }

  restart(): void {
    this.chance.restart()
    this.told.clear()
  }

  /** Milliseconds for which an answer waits; pushes and later answers come first. */
  delay(): number {
    return this.chance.happens(0.4) ? this.chance.below(40) : 0
  }

  /** Milliseconds for which a push waits: some come long after the answer to what they tell of. */
  pushDelay(): number {
    return this.chance.happens(0.3) ? this.chance.below(350) : 0
  }

  /** How many ids nobody ever sees. */
  readonly skippedIds = (): number => (this.chance.happens(0.3) ? 1 + this.chance.below(3) : 0)

  isRepeated(): boolean {
    return this.chance.happens(0.25)
  }

  /** An answer or a push with other members in its records. What a record holds in plain fields stays as it is. */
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
