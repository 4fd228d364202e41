import type { Component } from 'vue'
import type { MessageBody } from '@/core/records/messages'
import type { LineType } from './display-line'
import ThreadLineCall from './ThreadLineCall.vue'
import ThreadLineCase from './ThreadLineCase.vue'
import ThreadLineCaseClosing from './ThreadLineCaseClosing.vue'
import ThreadLineDaybreak from './ThreadLineDaybreak.vue'
import ThreadLineLog from './ThreadLineLog.vue'
import ThreadLineMedias from './ThreadLineMedias.vue'
import ThreadLinePatient from './ThreadLinePatient.vue'
import ThreadLineText from './ThreadLineText.vue'

/** What draws each type of line. */
export const lineComponents: Record<LineType, Component> = {
  'thread-line-text': ThreadLineText,
  'thread-line-log': ThreadLineLog,
  'thread-line-daybreak': ThreadLineDaybreak,
  'thread-line-medias': ThreadLineMedias,
  'thread-line-patient': ThreadLinePatient,
  'thread-line-call': ThreadLineCall,
  'thread-line-case': ThreadLineCase,
  'thread-line-case-closing': ThreadLineCaseClosing,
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
