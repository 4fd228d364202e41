import { onScopeDispose } from 'vue'

const questions = new Set<() => unknown>()

/** For as long as `hasWork` says so, no new release takes the page away from whoever works there. */
export function useUnsavedWork(hasWork: () => unknown): void {
  questions.add(hasWork)
  onScopeDispose(() => questions.delete(hasWork))
}

/** Somebody has made something that a reload would destroy. Texts in composers and new records are kept as drafts. */
export const hasUnsavedWork = (): boolean => [...questions].some((hasWork) => hasWork())
