type Scheme = 'light' | 'dark'
type Tier = 'desktop' | 'mobile'

/** Expands a short hex colour, because browsers accept only the long form in `theme-color`. */
export function _fullHexStr(color: string): string {
  if (!color.startsWith('#')) throw new Error(`color string must be hex: ${color}`)
  return color.length === 4 ? color.replace(/[^#]/g, '$&$&') : color
}

function metaElement(): HTMLMetaElement {
  const known = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
  if (known) return known
  const meta = document.createElement('meta')
  Object.assign(meta, { name: 'theme-color', content: '#ffffff' })
  document.head.append(meta)
  return meta
}

/** The colour in which the browser or the phone draws its bars around the page. */
export const _metaThemeColor = {
  desktop: { light: '#ffffff', dark: '#000000' } as Record<Scheme, string>,
  mobile: { light: '#ffffff', dark: '#000000' } as Record<Scheme, string>,

  /** Reads the four colours from the stylesheet. */
  init(): void {
    this.desktop = { light: metaElement().content, dark: this.mobile.dark }
    const given = getComputedStyle(document.documentElement).getPropertyValue('--js-metaThemeColors')
    const colors = given.trim().split(' ')
    if (colors.length !== 4) return
    const [desktopLight, desktopDark, mobileLight, mobileDark] = colors.map(_fullHexStr) as [
      string,
      string,
      string,
      string,
    ]
    this.desktop = { light: desktopLight, dark: desktopDark }
    this.mobile = { light: mobileLight, dark: mobileDark }
  },

  setColor(scheme: Scheme = 'light', tier: Tier = 'desktop'): void {
    metaElement().content = this[tier][scheme]
  },
}
