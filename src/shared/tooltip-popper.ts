import 'floating-vue/dist/style.css'
import { options, vTooltip } from 'floating-vue'

/** Drawn by our own styles; it must not take the focus from the field that it explains. */
const theme = { $extend: 'tooltip', $resetCss: true, noAutoFocus: true }
Object.assign(options.themes, { 'zozi-blue': theme, 'zozi-pink': theme })

export { vTooltip }
