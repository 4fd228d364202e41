import { onScopeDispose } from 'vue'
import type { Root } from '@/core/root'
import { hasKeptFiles } from '../files/upload/kept-files'

const questions = new Set<() => unknown>()

/** For as long as `hasWork` says so, no new release takes the page away from whoever works there. */
export function useUnsavedWork(hasWork: () => unknown): void {
  questions.add(hasWork)
  onScopeDispose(() => questions.delete(hasWork))
}

/** Somebody is in a call, or has made something that a reload would destroy. Texts in composers and new records are kept as drafts. */
export const isAtWork = (): boolean =>
  !!window.callLink?.startedCall || hasKeptFiles() || [...questions].some((hasWork) => hasWork())

/** Whoever reloads the page by a button hears first what that takes from them. */
export const mayReload = async ({ $prompt }: Root): Promise<boolean> =>
  !isAtWork() ||
  $prompt.yesNo('Reload now?', 'What you have not saved will be lost.', {
    yesText: 'Reload',
    noText: 'Cancel',
  }).answer
