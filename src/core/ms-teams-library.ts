import file from '@microsoft/teams-js/dist/umd/MicrosoftTeams.min.js?url'
import { loadScript } from './load-script'

/** Makes the library of Microsoft Teams the global `microsoftTeams`. As a module it would split the first scripts of every page. */
export const loadLibrary = () => loadScript(file)
