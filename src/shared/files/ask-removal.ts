/*
 * Asks for confirmation before a media item is removed, and shows its plain file name, or an empty
 * one if the name is null or undefined.
 */
import type { Root } from '@/core/root'
import { plainFileName } from '@/core/text'
import type { YesNoHandle } from '../dialogs/prompt'

export const askRemoval = (
  { $prompt }: Pick<Root, '$prompt'>,
  name: string | null | undefined,
  isThere: () => unknown,
): YesNoHandle =>
  $prompt.yesNo('Remove this media item?', 'Are you sure you want to remove this media item?', {
    about: plainFileName(name ?? ''),
    destructive: true,
    while: isThere,
    outdated: 'It has been removed already',
  })
