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
    // A component's styles reach only its own elements, not the root that names the sheet.
    const hasSheet = icons.length > 1 && !root.source?.input.file?.includes('.vue')
    const width = icons.length * (size + gap) - gap
    const sheet = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${size}">${icons.map(drawing).join('')}</svg>`
    const name = `--icons-${createHash('sha1').update(sheet).digest('hex').slice(0, 6)}`
    let isDeclared = false

    root.walkDecls('--icon', (icon) => {
      const index = icons.indexOf(libraryPath(icon.value) ?? '')
      if (!hasSheet || index < 0) {
        icon.value += ' center / contain no-repeat'
        return
      }
      const position = (index * (size + gap) * 100) / (width - size)
      icon.value = `var(${name}) ${position.toFixed(4)}% 0 / ${(width * 100) / size}% 100% no-repeat`
      const rule = icon.parent
      if (isDeclared || rule?.type !== 'rule') return
      const address = `url("data:image/svg+xml,${encodeURIComponent(sheet).replaceAll("'", '%27')}")`
      rule.before(rule.clone({ selector: ':root', nodes: [icon.clone({ prop: name, value: address })] }))
      isDeclared = true
    })
  },
}
