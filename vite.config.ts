import { execFileSync } from 'node:child_process'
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

export default defineConfig({
  plugins: [vue(), contentSecurityPolicy()],
  resolve: { alias: { '@': fileURLToPath(new URL('src', import.meta.url)) } },
  define: {
    __BUILD_HASH__: JSON.stringify(process.env.ZOZI_BUILD_HASH ?? commitHash()),
    __BUILD_TIME__: JSON.stringify(Date.now()),
  },
  worker: { format: 'es' },
  build: { target: 'es2022', rolldownOptions: { input: { main: 'index.html' } } },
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
