import ThreadLineCall from './ThreadLineCall.vue'
import ThreadLineCase from './ThreadLineCase.vue'
import ThreadLineCaseClosing from './ThreadLineCaseClosing.vue'
import ThreadLineMedias from './ThreadLineMedias.vue'
import ThreadLinePatient from './ThreadLinePatient.vue'

/** The lines that are more than words. They load when a thread has the first of them. */
export const cardLines = {
  'thread-line-medias': ThreadLineMedias,
  'thread-line-patient': ThreadLinePatient,
  'thread-line-call': ThreadLineCall,
  'thread-line-case': ThreadLineCase,
  'thread-line-case-closing': ThreadLineCaseClosing,
}
