import 'floating-vue/dist/style.css'
import { options, vTooltip } from 'floating-vue'

/** Uses our own styles, and does not take the focus from the field that it explains. */
const theme = { $extend: 'tooltip', $resetCss: true, noAutoFocus: true }
Object.assign(options.themes, { 'zozi-blue': theme, 'zozi-pink': theme })

/** A landmark for the tooltips, because screen readers hardly reach content outside of one. */
const place = document.createElement('aside')
place.setAttribute('aria-label', 'Tooltips')
document.body.append(place)
options.container = place

export { vTooltip }
