import type { MainRoot } from '@/core/root'
import type { MenuOption } from '@/shared/controls/menu-option'

const offerBrowser = ({ $prompt }: MainRoot) =>
  $prompt
    .yesNo(
      'Unsupported',
      'Case print is not supported from the Microsoft Teams App.<br><br>Launch your web browser to continue.',
      { yesText: 'Continue in Browser', noText: 'Close' },
    )
    .yes(() => window.open(window.location.href))

/**
 * Gives the menu option that prints a case. Pages cannot print inside Microsoft Teams, where it offers to
 * open the browser.
 */
export const printOption = (root: MainRoot, open: () => void, isMissing: boolean): MenuOption => ({
  text: 'Print Case',
  icon: 'icon-print',
  disabled: isMissing || root.config.buildInfo.appType === 'app',
  tap: () => (root.isMicrosoftTeams ? offerBrowser(root) : open()),
})
