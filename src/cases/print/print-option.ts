import type { MainRoot } from '@/core/root'
import type { MenuOption } from '@/shared/components/menu-option'

/** Inside Microsoft Teams a page can't print; whoever tries is told. */
export const printOption = (root: MainRoot, open: () => void, isMissing: boolean): MenuOption => ({
  text: 'Print Case',
  icon: 'icon-print',
  disabled: isMissing || root.config.buildInfo.appType === 'app',
  tap: () =>
    root.isMicrosoftTeams
      ? root.$prompt.ok('Print Case', 'Case print is not supported from the Microsoft Teams App.')
      : open(),
})
