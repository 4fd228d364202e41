import latinFont from '@fontsource-variable/ibm-plex-sans/files/ibm-plex-sans-latin-wght-normal.woff2?url'
import { perRoot } from '@/core/per-root'
import type { Root } from '@/core/root'

type Variables = Record<string, string | number | null | undefined>

/**
 * Fills a template: replaces `{{name}}` with the value. The class `HIDDEN_IF_NULL(name)` hides an element
 * that has no value.
 */
export function fillTemplate(template: string, variables: Variables): string {
  const valueOf = (name: string) => String(variables[name] || '')
  return template
    .replace(/HIDDEN_IF_NULL\((.*?)\)/g, (_, name) => (valueOf(name) ? '' : 'hidden'))
    .replace(/\{\{(.*?)\}\}/g, (_, name) => valueOf(name))
    .replace(/\s*<link rel="stylesheet" href="\.\/print-base\.css" \/>/, '')
}

/** Gives the hidden frame that all prints share. It is removed when the user signs out. */
const frameOf = perRoot((root) => {
  const frame = document.createElement('iframe')
  frame.className = 'print-iframe'
  frame.setAttribute('aria-hidden', 'true')
  frame.tabIndex = -1
  root.when(root, 'logout-complete', () => frame.remove())
  return frame
})

/**
 * Loads a file from `public/print/`. For a missing file the server can give the page of the app itself, which
 * must not start in the frame.
 */
async function load(name: string): Promise<string> {
  const response = await fetch(`/print/${name}`)
  const text = await response.text()
  const isPage = /<html/i.test(text)
  if (!response.ok || isPage !== name.endsWith('.htm') || /id="app"/.test(text))
    throw new Error('The page to print could not be loaded, please try again.')
  return text
}

async function settle(page: Document) {
  // A `FontFace` of this window would not redraw the text in the frame.
  const { FontFace } = page.defaultView!
  const font = new FontFace('IBM Plex Sans Variable', `url(${latinFont})`, { weight: '100 700' })
  page.fonts.add(font)
  await Promise.allSettled([font.load(), ...[...page.images].map((image) => image.decode())])
}

/** Reduces the font size of tables that are wider than the page, because paper cannot scroll. */
function fitTables({ body }: Document) {
  for (const table of body.querySelectorAll<HTMLElement>('.tabbed > span')) {
    const share = body.clientWidth / table.offsetWidth
    if (share < 1) table.style.fontSize = `${Math.floor(share * 100)}%`
  }
}

/**
 * Prints one of the pages in `public/print/` when its pictures are loaded, if `isWanted` still gives true.
 * The messages of its errors are written for the user.
 */
export async function printWithTemplate(
  root: Root,
  name: 'patient' | 'case' | 'old-patient' | 'case-old',
  variables: Variables,
  isWanted: () => boolean,
) {
  const [template, printBaseCss] = await Promise.all([load(`${name}.htm`), load('print-base.css')])
  // Data of a patient must not stay in the page for the next user.
  if (!isWanted()) return
  const logo = `${window.location.origin}/print/logo.jpg`
  const frame = frameOf(root)
  document.body.append(frame)
  const page = frame.contentDocument!
  page.open()
  page.write(fillTemplate(template, { ...variables, printBaseCss, logo }))
  page.close()
  await settle(page)
  fitTables(page)
  // The user may have signed out meanwhile.
  if (isWanted()) frame.contentWindow?.print()
}
