import { v4 as uuid } from 'uuid'
import type { Trace } from '../event-tracer'
import { eventTracerBeforeEnabled, useEventTracer } from '../event-tracer'
import { askServer } from '../http'
import { rootMixin } from '../root-mixin'
import { scrubLinks } from '../scrub'

/** Error reports and event traces for the operator. */
export interface ReportsStore {
  reportError(message: unknown, stack: unknown, meta: object): Promise<void>
  enableEventTraces(on: boolean, event: string, payload?: unknown): void
  sendEventTraces(traces?: Pick<Trace, 'event' | 'payload'>[]): Promise<void>
}

export const reports = rootMixin<ReportsStore>()({
  methods: {
    async reportError(message, stack, meta) {
      const body = JSON.stringify({ user_uid: this.userObj.user_uid ?? null, message, stack, meta })
      try {
        await fetch(`${this.config.apiHost}/api/debug`, { method: 'POST', body })
      } catch (failure) {
        console.warn('Report error', failure)
      }
    },

    enableEventTraces(on, event, payload) {
      const tracer = useEventTracer()
      if (!on) {
        tracer.trace('eventTracer:disabled', { event, payload })
        void this.sendEventTraces()
        return eventTracerBeforeEnabled()
      }
      const groupUid = uuid()
      const kept = tracer.dump()
      tracer.init({ max: 300, groupUid })
      for (const trace of kept) tracer.trace(trace.event, trace.payload, trace.meta)
      tracer.trace('eventTracer:enabled', { event, payload })
      void this.sendEventTraces([{ event: 'startTraceGroup', payload: groupUid }])
    },

    async sendEventTraces(list) {
      if (!list && !this.userTrace) return
      const tracer = useEventTracer()
      const traces = list ?? tracer.dump()
      const isOnlySwitched =
        traces.length === 2 && traces.every(({ event }) => event.startsWith('eventTracer:'))
      if (!traces.length || isOnlySwitched) return

      const { host, actualHost, threadType, initPath, isGuestApp, buildInfo } = this.config
      const appInfo = {
        host,
        actualHost,
        threadType,
        initPath: scrubLinks(initPath),
        isGuestApp,
        buildInfo: { ...buildInfo },
      }
      const { groupUid } = tracer.options
      try {
        await askServer(`${this.config.apiHost}/api/event-traces`, {
          traces,
          groupUid,
          userUid: this.userObj.user_uid,
          appInfo,
        })
      } catch (failure) {
        console.warn('Traces could not be sent:', (failure as Error).message)
      }
    },
  },
})
