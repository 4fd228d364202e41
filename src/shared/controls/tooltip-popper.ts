import 'floating-vue/dist/style.css'
import { options, vTooltip } from 'floating-vue'

/** Drawn by our own styles; it must not take the focus from the field that it explains. */
const theme = { $extend: 'tooltip', $resetCss: true, noAutoFocus: true }
Object.assign(options.themes, { 'zozi-blue': theme, 'zozi-pink': theme })

/** What lies outside of every landmark is hard to reach by screen reader. */
const place = document.createElement('aside')
place.setAttribute('aria-label', 'Tooltips')
document.body.append(place)
options.container = place

export { vTooltip }
