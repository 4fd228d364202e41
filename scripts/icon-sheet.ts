import { createHash } from 'node:crypto'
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

/**
 * Turns each `--icon: url(…)` into the value of a mask. Browsers take milliseconds to open
 * an SVG, so the icons of a style sheet become one, of which each shows its part.
 */
export const iconSheet: CssPlugin = {
  postcssPlugin: 'zozi:icon-sheet',
  Once(root) {
    const paths = new Set<string>()
    root.walkDecls('--icon', ({ value }) => void paths.add(libraryPath(value) ?? ''))
    paths.delete('')
    const icons = [...paths]
    const width = icons.length * (size + gap) - gap
    const sheet = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${size}">${icons.map(drawing).join('')}</svg>`
    const name = `--icons-${createHash('sha1').update(sheet).digest('hex').slice(0, 6)}`
    // What a component declares reaches its own elements only: there each icon names the sheet itself.
    const isComponent = /\.vue(\?|$)/.test(root.source?.input.file ?? '')
    let sheetRule: typeof root.first

    root.walkDecls('--icon', (icon) => {
      const index = icons.indexOf(libraryPath(icon.value) ?? '')
      if (icons.length < 2 || index < 0) {
        icon.value += ' center / contain no-repeat'
        return
      }
      const position = (index * (size + gap) * 100) / (width - size)
      icon.value = `var(${name}) ${position.toFixed(4)}% 0 / ${(width * 100) / size}% 100% no-repeat`
      const rule = icon.parent
      if (rule?.type !== 'rule') return
      if (sheetRule?.type === 'rule') {
        if (isComponent) sheetRule.selector += `,${rule.selector}`
        return
      }
      const address = `url("data:image/svg+xml,${encodeURIComponent(sheet).replaceAll("'", '%27')}")`
      const selector = isComponent ? rule.selector : ':root'
      sheetRule = rule.clone({ selector, nodes: [icon.clone({ prop: name, value: address })] })
      rule.before(sheetRule)
    })
  },
}
