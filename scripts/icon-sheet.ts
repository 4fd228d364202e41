import { readFileSync } from 'node:fs'
import type { CSSOptions } from 'vite'

type PostCss = Exclude<CSSOptions['postcss'], string | undefined>
type CssPlugin = Extract<NonNullable<PostCss['plugins']>[number], { postcssPlugin: string }>

/** An icon's size in its file, and the gap that keeps its neighbours out of it. */
const size = 256
const gap = 32

const libraryPath = (value: string) => /^url\('(@phosphor-icons\/[^']+)'\)$/.exec(value)?.[1]

function drawing(path: string, index: number): string {
  const [, shapes] = /<svg[^>]*>(.*)<\/svg>/s.exec(readFileSync(`node_modules/${path}`, 'utf8'))!
  return `<g transform="translate(${index * (size + gap)})">${shapes}</g>`
}

/** All browsers know this name; for the newer one the build would write everything twice. */
const mask = '-webkit-mask'

/**
 * Turns each `--icon: url(…)` into the mask of its rule. Browsers take milliseconds to open an SVG, so the icons
 * of a style sheet become one, of which each shows its part. It stands in one rule for all of them: in a variable,
 * browsers would read the whole drawing again for every icon.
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
    // A component's styles reach only its own elements.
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
