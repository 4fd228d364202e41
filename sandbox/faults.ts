import type { DataOf, PushName, Pushes, RequestName } from '../src/core/protocol'

/** What goes wrong with requests, and with which ones. */
export interface Rule {
  /** The request that it applies to; without a name, every request. */
  name?: RequestName
  /** How many requests it applies to; without a number, all until `clear`. */
  times?: number
  /** Delays the answer by this time (ms), so that others overtake it. */
  delay?: number
  /** Refuses the request with this text, without carrying it out. */
  error?: string
  /** "request": the request never arrives. "reply": it is carried out, but the answer is lost. */
  lose?: 'request' | 'reply'
}

type AnyRequest = { [N in RequestName]: [name: N, data?: DataOf<N>] }[RequestName]
type AnyPush = { [E in PushName]: [event: E, data: Pushes[E]] }[PushName]

/** Switches with which tests cause faults. Over HTTP, each is a POST to /sandbox/<name>. */
export interface Faults {
  /**
   * Closes every socket with this code. 1006 cuts the connection; without a code, the close has no status.
   */
  drop(how?: { code?: number; reason?: string }): void
  /** Cuts every connection and refuses new ones for this time (ms). */
  outage(how: { ms: number }): void
  /** Stops all traffic on the open connections without closing them. New connections work. */
  silence(): void
  rule(rule: Rule): void
  /** Ends the outage, removes all rules and resets the status to "OK". */
  clear(): void
  /** Sets the status that the server reports, for example "maintenance". */
  status(how: { status: string }): void
  /** Carries out these requests as the user with the uid `as`, one right after the other. */
  act(how: { as: string; requests: AnyRequest[] }): Promise<unknown[]>
  /** Sends these pushes unchanged and without delay, to these users or to everybody. */
  push(how: { to?: string[]; pushes: AnyPush[] }): void
  /** Restores the original data. Pages stay signed in but lose their connection. */
  reset(): void
}

export class Rules {
  private rules: Rule[] = []

  add(rule: Rule): void {
    this.rules.push({ ...rule })
  }

  clear(): void {
    this.rules = []
  }

  /** Gives the rule for this request, and counts it as used. */
  take(name: string): Rule {
    const rule = this.rules.find((candidate) => !candidate.name || candidate.name === name)
    if (rule?.times !== undefined && --rule.times <= 0)
      this.rules = this.rules.filter((other) => other !== rule)
    return rule ?? {}
  }
}
