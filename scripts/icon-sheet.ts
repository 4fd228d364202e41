import { readFileSync } from 'node:fs'
import type { CSSOptions } from 'vite'

type PostCss = Exclude<CSSOptions['postcss'], string | undefined>
type CssPlugin = Extract<NonNullable<PostCss['plugins']>[number], { postcssPlugin: string }>

/** The size of an icon in its file, and the gap between icons. */
const size = 256
const gap = 32

const libraryPath = (value: string) => /^url\('(@phosphor-icons\/[^']+)'\)$/.exec(value)?.[1]

function drawing(path: string, index: number): string {
  const [, shapes] = /<svg[^>]*>(.*)<\/svg>/s.exec(readFileSync(`node_modules/${path}`, 'utf8'))!
  return `<g transform="translate(${index * (size + gap)})">${shapes}</g>`
}

/** All browsers support the prefixed name. With the standard one, the build would write each rule twice. */
const mask = '-webkit-mask'

/**
 * Turns each `--icon: url(…)` into a mask. Browsers take milliseconds to open an SVG, so all icons of a style
 * sheet are combined into one image, of which each rule shows a part. The image is in a single rule instead
 * of a variable, because browsers would parse a variable again for every icon.
 */
export const iconSheet: CssPlugin = {
  postcssPlugin: 'zozi:icon-sheet',
  Once(root) {
    const selectors = new Map<string, string[]>()
    root.walkRules((rule) =>
      rule.walkDecls('--icon', ({ value }) => {
        const path = libraryPath(value)
        if (path) selectors.set(path, [...(selectors.get(path) ?? []), rule.selector])
      }),
    )
    const icons = [...selectors.keys()]
    // The styles of a component apply to its own elements only, so a common rule would not reach others.
    const hasSheet = icons.length > 1 && !root.source?.input.file?.includes('.vue')
    const width = icons.length * (size + gap) - gap
    let isDrawn = false

    root.walkDecls('--icon', (icon) => {
      const index = icons.indexOf(libraryPath(icon.value) ?? '')
      if (!hasSheet || index < 0) {
        icon.assign({ prop: mask, value: `${icon.value} center / contain no-repeat` })
        return
      }
      const position = (index * (size + gap) * 100) / (width - size)
      icon.cloneBefore({ prop: `${mask}-position`, value: `${position.toFixed(4)}% 0` })
      icon.assign({ prop: `${mask}-size`, value: `${(width * 100) / size}% 100%` })
      const rule = icon.parent
      if (isDrawn || rule?.type !== 'rule') return
      const sheet = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${size}">${icons.map(drawing).join('')}</svg>`
      const address = `url("data:image/svg+xml,${encodeURIComponent(sheet).replaceAll("'", '%27')}")`
      const nodes = [
        icon.clone({ prop: `${mask}-image`, value: address }),
        icon.clone({ prop: `${mask}-repeat`, value: 'no-repeat' }),
      ]
      rule.before(rule.clone({ selector: [...selectors.values()].flat().join(), nodes }))
      isDrawn = true
    })
  },
}
