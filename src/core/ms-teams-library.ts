import file from '@microsoft/teams-js/dist/umd/MicrosoftTeams.min.js?url'
import { loadScript } from './load-script'

/** Loads the library as a script, because an import would split the first scripts of every page. */
export const loadLibrary = () => loadScript(file)
