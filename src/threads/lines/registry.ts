import type { Component } from 'vue'
import type { MessageBody } from '@/core/records/messages'
import { kindOf } from '@/core/records/messages'
import type { LineType } from './display-line'
import ThreadLineCall from './ThreadLineCall.vue'
import ThreadLineCase from './ThreadLineCase.vue'
import ThreadLineCaseClosing from './ThreadLineCaseClosing.vue'
import ThreadLineDaybreak from './ThreadLineDaybreak.vue'
import ThreadLineLog from './ThreadLineLog.vue'
import ThreadLineMedias from './ThreadLineMedias.vue'
import ThreadLinePatient from './ThreadLinePatient.vue'
import ThreadLineText from './ThreadLineText.vue'

/** The component that draws each type of line. */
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

/** Gives the type of line that shows a message. */
export function lineTypeOf(body: MessageBody): LineType {
  const { type, logs, attachedMedia, attachedPatient, callObj } = body
  if (type) return kindOf(body)?.line ?? 'thread-line-log'
  if (logs) return 'thread-line-log'
  if (attachedMedia) return 'thread-line-medias'
  if (attachedPatient) return 'thread-line-patient'
  return callObj ? 'thread-line-call' : 'thread-line-text'
}
