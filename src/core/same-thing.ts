import type { Root } from './root'
import { hasSameWords, processHtmlTags } from './text'

/**
 * An answer was lost, and what the try has made has another name than the form by now. Only its maker knows whether
 * that is a correction: one patient's card or one team never turns into another by itself.
 */
export async function isSameThing(root: Root, made: string, wanted: string): Promise<boolean> {
  if (hasSameWords(made, wanted)) return true
  const [before, now] = [made, wanted].map(processHtmlTags)
  const text = `<b>${before}</b> has been created already. Shall this be corrected to <b>${now}</b>?`
  const buttons = { yesText: 'Correct', noText: 'Create Another' }
  return root.$prompt.yesNo('Created already', text, buttons).answer
}
