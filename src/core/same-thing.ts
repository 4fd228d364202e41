import type { Envelope } from './protocol/envelope'
import type { Root } from './root'
import { hasSameWords, processHtmlTags } from './text'

/**
 * An answer was lost, and what the try has made differs from the form by now. Only its maker knows whether that is a
 * correction: one patient's card or one team never turns into another by itself. Gives nothing when another is to be
 * made; whoever dismisses the question makes none.
 */
export async function correctSameThing<R extends Envelope>(
  root: Root,
  made: string,
  wanted: string,
  correct: () => Promise<R>,
  isSame = hasSameWords(made, wanted),
): Promise<R | undefined> {
  if (isSame) return correct()
  const [before, now] = [made, wanted].map(processHtmlTags)
  const text = `<b>${before}</b> has been created already. Shall this be corrected${before === now ? '' : ` to <b>${now}</b>`}?`
  let isAnother = false
  const question = root.$prompt
    .yesNo('Created already', text, { yesText: 'Correct', noText: 'Create Another', escapes: true })
    .no(() => (isAnother = true))
  if (await question.answer) return correct()
  return isAnother ? undefined : ({ error: 'Nothing has been corrected or created' } as R)
}
