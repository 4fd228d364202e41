import type { ComponentPublicInstance } from 'vue'
import { markRaw } from 'vue'
import type { CaseRecord } from './records/cases'
import type { PatientLog } from './records/patients'
import type { OnlineStatus } from './records/people'
import type { WizardOpening } from '@/account/wizard/wizard-opening'
import { rootMixin } from './root-mixin'

/** Every event of the bus with its payload. */
export interface BusEvents {
  'router-ready': unknown
  initialized: undefined
  'login-success': undefined
  'no-credentials': undefined
  'login-failure': unknown
  'login-oidc-failure': undefined
  'login-success-sso': Record<string, unknown>
  /** The payload of this event and the next is the reason for signing out. */
  'logout-intent': string
  'logout-complete': string
  /** The session has ended and the stores are about to be emptied: screens save their drafts. */
  'session-ends': undefined
  /** The socket is authenticated; stores and screens load their data. */
  connected: undefined
  'user-obj-ready': undefined
  resume: undefined
  pause: undefined
  'browser-focus': boolean
  tierChange: 'mobile' | 'desktop'
  'unread-notifications': number
  'incoming-notification': unknown
  'incoming-push-notification': unknown
  'reregister-push-service': unknown
  /** The uid of the changed person. An open profile reloads, because it shows more than the record. */
  'contact-updated': string
  /** The uid whose picture changed. */
  'force-image-update': string
  'on-case-update': {
    team_uid: string | null
    case_key: string
    date_created: number | null
    status_weight?: number
    priority_weight?: number
  }
  /** Another person has claimed an open case of the user, or a closed case of the user is open again. */
  'case-changed-hands': CaseRecord
  /** The edited note. It may be older than the notes that the patient's record holds. */
  'updated-patient-note': PatientLog
  'rtc-kill-call': string
  'rtc-kill-daily-instance': undefined
  colorScheme: { isDark: boolean }
  /** The account menu of the phone layout. */
  moreMenu: 'open' | 'close'
  /** The user's own status. */
  myOnlineStatusChange: OnlineStatus
  /** Opens the account wizard on one of its slides. */
  'awiz-open': WizardOpening
  /** The id of the list panel to unfold. */
  'open-collapsible-panel': string
  /** The space for two-pane screens changes; the payload is the duration of the change (ms). */
  'adaptive:update': number
  /** The id of the modal to close. */
  'esc-modal': string
  'contact-list:suggest-contacts': undefined
}

export type BusEvent = keyof BusEvents
/** A function, or the name of a method of the owner, which gets the payload spread as its arguments. */
export type BusHandler<E extends BusEvent> = ((payload: BusEvents[E]) => unknown) | string

interface Registration {
  owner: ComponentPublicInstance
  event: BusEvent
  handler: BusHandler<never>
}

/** The application's event bus. A registration ends when its owner is unmounted. */
export interface EventBus {
  registeredWhens: Registration[]
  when<E extends BusEvent>(owner: object, event: E, handler: BusHandler<E>): void
  /** Without a handler, removes all of the owner's registrations for the event. */
  whenOff<E extends BusEvent>(owner: object, event: E, handler?: BusHandler<E>): void
  whenClean(all?: boolean): void
  trigger<E extends BusEvent>(
    event: E,
    ...payload: BusEvents[E] extends undefined ? [] : [BusEvents[E]]
  ): void
}

const isComponent = (owner: unknown): owner is ComponentPublicInstance =>
  !!(owner as ComponentPublicInstance | undefined)?.$

const isLive = ({ owner }: Registration) => !owner.$.isUnmounted

const refused = (owner: unknown) => console.warn('The event bus takes a component instance, not', owner)

export const whenTrigger = rootMixin<EventBus>()({
  ofPage: () => ({ registeredWhens: markRaw([]) }),

  methods: {
    when(owner, event, handler) {
      if (!isComponent(owner)) return refused(owner)
      this.whenClean()
      const known = this.registeredWhens.some((entry) => entry.event === event && entry.handler === handler)
      if (!known && !owner.$.isUnmounted) this.registeredWhens.push({ owner, event, handler })
    },

    whenOff(owner, event, handler) {
      if (!isComponent(owner)) return refused(owner)
      this.registeredWhens = markRaw(
        this.registeredWhens.filter(
          (entry) =>
            entry.owner !== owner ||
            entry.event !== event ||
            (handler !== undefined && entry.handler !== handler),
        ),
      )
    },

    whenClean(all) {
      this.registeredWhens = markRaw(all ? [] : this.registeredWhens.filter(isLive))
    },

    trigger(event, ...payload) {
      this.whenClean()
      for (const entry of [...this.registeredWhens]) {
        if (entry.event !== event) continue
        if (typeof entry.handler === 'string') {
          const method = (entry.owner as unknown as Record<string, unknown>)[entry.handler]
          if (typeof method === 'function')
            method.apply(entry.owner, (payload[0] as unknown[] | undefined) ?? [])
        } else {
          ;(entry.handler as (payload: unknown) => unknown)(payload[0])
        }
      }
    },
  },
})
