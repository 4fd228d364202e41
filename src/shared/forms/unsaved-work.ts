import { onScopeDispose } from 'vue'

const questions = new Set<() => unknown>()

/** For as long as `hasWork` says so, no new release takes the page away from whoever works there. */
export function useUnsavedWork(hasWork: () => unknown): void {
  questions.add(hasWork)
  onScopeDispose(() => questions.delete(hasWork))
}

/** Somebody is in a call, or has made something that a reload would destroy. Texts in composers and new records are kept as drafts. */
export const isAtWork = (): boolean =>
  !!window.callLink?.startedCall || [...questions].some((hasWork) => hasWork())
