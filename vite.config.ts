import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { Connect, Plugin, Rolldown } from 'vite'
import { build } from 'vite'
import { defineConfig } from 'vitest/config'
import { iconSheet } from './scripts/icon-sheet.ts'

const commitHash = () => {
  try {
    return execFileSync('git', ['rev-parse', '--short=9', 'HEAD'], { encoding: 'utf8', stdio: 'pipe' }).trim()
  } catch {
    return '000000000'
  }
}

/** Gives the hashes of the inline scripts, for the content security policy. */
const hashesOfScriptsIn = (html: string) =>
  [...html.matchAll(/<script>(.*?)<\/script>/gs)].map(
    ([, code]) => `'sha256-${createHash('sha256').update(code!).digest('base64')}'`,
  )

/** Adds a policy to the built pages: no code from text, and scripts from their own origin only. */
const contentSecurityPolicy = (): Plugin => ({
  name: 'zozi:content-security-policy',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (html) => [
      {
        tag: 'meta',
        injectTo: 'head-prepend',
        attrs: {
          'http-equiv': 'Content-Security-Policy',
          content: [
            "default-src 'self'",
            ["script-src 'self'", ...hashesOfScriptsIn(html)].join(' '),
            "style-src 'self' 'unsafe-inline'",
            "img-src 'self' blob: data: https: http:",
            "media-src 'self' blob: data: https: http:",
            "font-src 'self' data:",
            "connect-src 'self' blob: data: https: http: wss: ws:",
            "frame-src 'self' blob: https:",
            "worker-src 'self' blob:",
            "object-src 'none'",
            "base-uri 'self'",
            "form-action 'self'",
          ].join('; '),
        },
      },
    ],
  },
})

/**
 * Serves the guest app's page for every page address on its hosts. The web server of an installation must do
 * the same. It also serves /ms-teams without a slash at the end, as most web servers do.
 */
const pages = (): Plugin => {
  const answer: Connect.NextHandleFunction = (request, _, next) => {
    const { url = '', headers } = request
    const path = url.split('?')[0]!
    const isPage = headers.accept?.includes('text/html') && !path.includes('.')
    if (isPage && headers.host?.endsWith(':6011')) request.url = '/index-guest.html'
    else if (path === '/ms-teams') request.url = '/ms-teams/index.html'
    next()
  }
  return {
    name: 'zozi:pages',
    configureServer: ({ middlewares }) => void middlewares.use(answer),
    configurePreviewServer: ({ middlewares }) => void middlewares.use(answer),
  }
}

/** Adds the fonts, character maps and decoders that the PDF viewer loads when a document needs them. */
const pdfResources = (): Plugin => ({
  name: 'zozi:pdf-resources',
  apply: 'build',
  generateBundle() {
    const library = fileURLToPath(new URL('node_modules/pdfjs-dist/', import.meta.url))
    for (const folder of ['cmaps', 'iccs', 'standard_fonts', 'wasm'])
      for (const name of readdirSync(join(library, folder)))
        this.emitFile({
          type: 'asset',
          fileName: `pdf/resources/${folder}/${name}`,
          source: readFileSync(join(library, folder, name)),
        })
  },
})

const resolve = { alias: { '@': fileURLToPath(new URL('src', import.meta.url)) } }
const isPhoneBuild = process.env.VITE_ZOZI_APP_TYPE === 'app'
const define = {
  __BUILD_HASH__: JSON.stringify(process.env.ZOZI_BUILD_HASH ?? commitHash()),
  __BUILD_TIME__: JSON.stringify(Date.now()),
  __PHONE_BUILD__: JSON.stringify(isPhoneBuild),
}

const buildOptions = {
  target: 'es2022',
  // The decoder of PDF files is large, but loads only with the first file that needs it.
  chunkSizeWarningLimit: 2000,
  modulePreload: {
    // Browsers without preloading load the scripts slightly later.
    polyfill: false,
    // Lists the script itself too, so that a part with a single script is loaded before its import: see
    // `loadedBeforeImport`.
    resolveDependencies: (script: string, others: string[], { hostType }: { hostType: 'html' | 'js' }) =>
      hostType === 'js' ? [...new Set([script, ...others])] : others,
  },
}
const rolldownOptions = { checks: { pluginTimings: false } }

/**
 * Loads the scripts of a part as files before the part is imported. Many browsers never request a module
 * again after a failure, but files can be requested again.
 */
const loadedBeforeImport = (): Plugin => ({
  name: 'zozi:loaded-before-import',
  apply: 'build',
  transform(code, id) {
    if (!id.includes('vite/preload-helper')) return undefined
    const link = 'const link = document.createElement("link")'
    if (!code.includes(link)) throw new Error('The loader of parts has changed')
    return `${loadFile}\n${code.replace(link, `if (!isCss) return loadFile(dep.href);${link}`)}`
  },
})

/** Runs in the page. Scripts of the page itself are already loaded. */
function loadFile(href: string) {
  if ([...document.scripts].some(({ src }) => src === href)) return undefined
  return fetch(href).then((response) => {
    if (!response.ok) throw new Error(`Missing: ${href}`)
    return response.arrayBuffer()
  })
}

/** Builds a script without imports and gives its code. */
async function ownScript(input: string, ...plugins: Plugin[]): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    plugins,
    resolve,
    define,
    build: {
      write: false,
      target: 'es2022',
      rolldownOptions: { input, output: { format: 'iife' } },
    },
  })
  const { output } = [result].flat()[0] as Rolldown.RolldownOutput
  return output[0].code
}

const css = { postcss: { plugins: [iconSheet] } }

const workerFile = './zozi.worker?worker&url'

/**
 * Adds an inline script that connects to the server while the page is loading. It starts the same worker as
 * the page.
 */
const earlyScript = (input: string): Plugin => ({
  name: 'zozi:early-script',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    async handler(html, { bundle = {} }) {
      if (!html.includes('<!-- early script -->') || isPhoneBuild) return
      const worker = Object.keys(bundle).find((name) => name.includes('zozi.worker'))
      const code = await ownScript(input, {
        name: 'zozi:worker-of-the-page',
        enforce: 'pre',
        resolveId: (id) => (id === workerFile ? '\0worker' : undefined),
        load: (id) => (id === '\0worker' ? `export default ${JSON.stringify(`/${worker}`)}` : undefined),
      })
      // Preloads the worker, which would otherwise wait behind the large files.
      const first = `<link rel="modulepreload" href="/${worker}">`
      return html.replace('<!-- early script -->', () => `${first}<script>${code.trim()}</script>`)
    },
  },
})

/**
 * Builds a page separately. In a common build, the code that it shares with the main app would be split into
 * many small files.
 */
const ownSite = (input: string, assetsDir: string, ...plugins: Plugin[]): Plugin => ({
  name: `zozi:${assetsDir}`,
  apply: 'build',
  async generateBundle() {
    const result = await build({
      configFile: false,
      logLevel: 'warn',
      plugins: [vue(), loadedBeforeImport(), ...plugins, contentSecurityPolicy()],
      resolve,
      define,
      css,
      worker: { format: 'es' },
      build: {
        ...buildOptions,
        assetsDir,
        write: false,
        rolldownOptions: { ...rolldownOptions, input },
      },
    })
    const { output } = [result].flat()[0] as Rolldown.RolldownOutput
    for (const file of output)
      this.emitFile({
        type: 'asset',
        fileName: file.fileName,
        source: file.type === 'chunk' ? file.code : file.source,
      })
  },
})

/** Builds the service worker into one file at the root of the site, so that it serves every page. */
const serviceWorker = (): Plugin => ({
  name: 'zozi:service-worker',
  apply: 'build',
  async generateBundle() {
    // The file contains the version of the release, so that browsers notice a new one.
    const source = await ownScript('src/service-worker/service-worker.ts')
    this.emitFile({ type: 'asset', fileName: 'service-worker.js', source })
  },
})

export default defineConfig({
  plugins: [
    vue(),
    loadedBeforeImport(),
    pages(),
    earlyScript('src/app/early.ts'),
    contentSecurityPolicy(),
    pdfResources(),
    ownSite('index-guest.html', 'guest', earlyScript('src/guest/early.ts')),
    ownSite('ms-teams/index.html', 'ms-teams'),
    ownSite('pdf/viewer.html', 'assets/pdf'),
    ownSite('chart/index.html', 'assets/chart'),
    serviceWorker(),
  ],
  resolve,
  define,
  css,
  worker: { format: 'es' },
  build: {
    ...buildOptions,
    rolldownOptions: { ...rolldownOptions, input: { main: 'index.html' } },
  },
  server: { port: 6001, strictPort: true, host: true },
  preview: { port: 6001, strictPort: true, host: true },
  test: {
    environment: 'happy-dom',
    setupFiles: 'src/test-dom.ts',
    include: ['{src,sandbox,scripts}/**/*.test.ts'],
    restoreMocks: true,
    testTimeout: 20_000,
  },
})
