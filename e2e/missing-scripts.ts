import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import type { Mishaps } from '../sandbox/mishaps'

/**
 * Whether an HTML page names the script itself. Those are never lost, because no page could recover from
 * that.
 */
const isOfPage = (siteFolder: string, script: string) =>
  readdirSync(siteFolder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.html'))
    .some((name) => readFileSync(join(siteFolder, name), 'utf8').includes(script))

/** Makes some scripts fail at first that the client loads later. */
export const missingScripts = (siteFolder: string, mishaps: Mishaps): Plugin => ({
  name: 'zozi:missing-scripts',
  configurePreviewServer({ middlewares }) {
    middlewares.use(({ url = '', headers }, response, next) => {
      const script = /[^/]+\.js$/.exec(url)?.[0]
      // Parts of the client are preloaded as files before they are imported.
      const isPart = script && ['script', 'empty'].includes(String(headers['sec-fetch-dest']))
      if (!isPart || !mishaps.losesScript(script) || isOfPage(siteFolder, script)) return next()
      response.writeHead(503).end()
    })
  },
})
