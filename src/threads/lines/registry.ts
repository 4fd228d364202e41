import type { Component } from 'vue'
import { defineAsyncComponent, h } from 'vue'
import type { MessageBody } from '@/core/records/messages'
import type { LineType } from './display-line'
import ThreadLineDaybreak from './ThreadLineDaybreak.vue'
import ThreadLineLog from './ThreadLineLog.vue'
import ThreadLineText from './ThreadLineText.vue'

/** On their way before the messages are there: a card that comes late would move what is read. */
void import('./card-lines').catch(() => {})

type CardType = Exclude<LineType, 'thread-line-text' | 'thread-line-log' | 'thread-line-daybreak'>

/** Nobody reads past a message without knowing. */
const errorComponent = () =>
  h('p', { class: 'msg-container error-msg' }, 'A message cannot be shown. Please reload the page.')

const cardLine = (type: CardType) =>
  defineAsyncComponent({
    loader: async () => (await import('./card-lines')).cardLines[type],
    errorComponent,
  })

/** What draws each type of line. */
export const lineComponents: Record<LineType, Component> = {
  'thread-line-text': ThreadLineText,
  'thread-line-log': ThreadLineLog,
  'thread-line-daybreak': ThreadLineDaybreak,
  'thread-line-medias': cardLine('thread-line-medias'),
  'thread-line-patient': cardLine('thread-line-patient'),
  'thread-line-call': cardLine('thread-line-call'),
  'thread-line-case': cardLine('thread-line-case'),
  'thread-line-case-closing': cardLine('thread-line-case-closing'),
}

const typedBodies: Record<string, LineType> = {
  NEW_CASE: 'thread-line-case',
  NEW_CASE_CLAIMED: 'thread-line-case',
  MESSAGE_FROM_TEAM: 'thread-line-text',
  CASE_CLOSING_NOTE: 'thread-line-case-closing',
  CASE_CREATOR_CLOSING_NOTE: 'thread-line-case-closing',
}

/** How a message is drawn. */
export function lineTypeOf({ type, logs, attachedMedia, attachedPatient, callObj }: MessageBody): LineType {
  if (type) return typedBodies[type] ?? 'thread-line-log'
  if (logs) return 'thread-line-log'
  if (attachedMedia) return 'thread-line-medias'
  if (attachedPatient) return 'thread-line-patient'
  return callObj ? 'thread-line-call' : 'thread-line-text'
}
