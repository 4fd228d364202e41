import type { DataOf, PushName, Pushes, RequestName } from '../src/core/protocol'

/** What goes wrong with requests, and with which. */
export interface Rule {
  /** Every request, when there is no name. */
  name?: RequestName
  /** How many requests it meets; without a number, all until `clear`. */
  times?: number
  /** The answer comes this many milliseconds late, so that others overtake it. */
  delay?: number
  /** Refused with this text, and nothing is done. */
  error?: string
  /** "request": never heard. "reply": done, but the answer is lost. */
  lose?: 'request' | 'reply'
}

type AnyRequest = { [N in RequestName]: [name: N, data?: DataOf<N>] }[RequestName]
type AnyPush = { [E in PushName]: [event: E, data: Pushes[E]] }[PushName]

/** The switches with which tests make life hard; over HTTP each is a POST to /sandbox/<name>. */
export interface Faults {
  /** Closes every socket. Pages see the code; 1006 is a cut line, no code is a close without status. */
  drop(how?: { code?: number; reason?: string }): void
  /** Cuts every line and refuses new ones for a while. */
  outage(how: { ms: number }): void
  /** The lines that are open die without a word; new ones work. */
  silence(): void
  rule(rule: Rule): void
  /** Ends the outage, forgets all rules, and the server says that it is well. */
  clear(): void
  /** What the server says of itself, for example "maintenance". */
  status(how: { status: string }): void
  /** Somebody else sends these requests, one right after the other. */
  act(how: { as: string; requests: AnyRequest[] }): Promise<unknown[]>
  /** Sends these pushes at once, and as they are, to everybody or to these people. */
  push(how: { to?: string[]; pushes: AnyPush[] }): void
  /** A fresh hospital; pages stay signed in but lose their connection. */
  reset(): void
}

/** The rules that are in force. */
export class Rules {
  private rules: Rule[] = []

  add(rule: Rule): void {
    this.rules.push({ ...rule })
  }

  clear(): void {
    this.rules = []
  }

  /** The rule for this request; it counts as met. */
  take(name: string): Rule {
    const rule = this.rules.find((candidate) => !candidate.name || candidate.name === name)
    if (rule?.times !== undefined && --rule.times <= 0)
      this.rules = this.rules.filter((other) => other !== rule)
    return rule ?? {}
  }
}
