import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'

const commitHash = () => {
  try {
    return execFileSync('git', ['rev-parse', '--short=9', 'HEAD'], { encoding: 'utf8', stdio: 'pipe' }).trim()
  } catch {
    return '000000000'
  }
}

/** The built pages run no code made from text and load scripts from their own origin only. */
const contentSecurityPolicy = (): Plugin => ({
  name: 'zozi:content-security-policy',
  apply: 'build',
  transformIndexHtml: () => [
    {
      tag: 'meta',
      injectTo: 'head-prepend',
      attrs: {
        'http-equiv': 'Content-Security-Policy',
        content: [
          "default-src 'self'",
          "script-src 'self'",
          "style-src 'self' 'unsafe-inline'",
          "img-src 'self' blob: data: https: http:",
          "media-src 'self' blob: data: https: http:",
          "font-src 'self' data:",
          "connect-src 'self' blob: data: https: http: wss: ws:",
          "frame-src 'self' blob: https:",
          "worker-src 'self' blob:",
          "object-src 'none'",
          "base-uri 'self'",
        ].join('; '),
      },
    },
  ],
})

/** Fonts, character maps and decoders that the PDF viewer asks for when a document needs them. */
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

export default defineConfig({
  plugins: [vue(), contentSecurityPolicy(), pdfResources()],
  resolve: { alias: { '@': fileURLToPath(new URL('src', import.meta.url)) } },
  define: {
    __BUILD_HASH__: JSON.stringify(process.env.ZOZI_BUILD_HASH ?? commitHash()),
    __BUILD_TIME__: JSON.stringify(Date.now()),
  },
  worker: { format: 'es' },
  // The decoder of PDF files is large, and loaded with the first one that needs it.
  build: {
    target: 'es2022',
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { input: { main: 'index.html', pdf: 'pdf/viewer.html' } },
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
