import { onScopeDispose } from 'vue'
import type { Root } from '@/core/root'
import { hasKeptFiles } from '../files/upload/kept-files'

const questions = new Set<() => unknown>()

/** Prevents the reload for a new release while `hasWork` gives true. */
export function useUnsavedWork(hasWork: () => unknown): void {
  questions.add(hasWork)
  onScopeDispose(() => questions.delete(hasWork))
}

/**
 * Whether a reload would end a call or destroy unsaved work. Texts in composers and new records are kept as
 * drafts.
 */
export const isAtWork = (): boolean =>
  !!window.callLink?.startedCall || hasKeptFiles() || [...questions].some((hasWork) => hasWork())

/** Asks for confirmation before a reload that would destroy unsaved work. */
export const mayReload = async ({ $prompt }: Root): Promise<boolean> =>
  !isAtWork() ||
  $prompt.yesNo('Reload now?', 'What you have not saved will be lost.', {
    yesText: 'Reload',
    noText: 'Cancel',
  }).answer
