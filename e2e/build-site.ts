import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { chromiumPath } from '../scripts/chromium'

/**
 * Builds the app once for all tests, in a separate folder, so that it does not replace the site of a running
 * `npm start`.
 */
export default async function buildSite() {
  process.env.ZOZI_CHROMIUM = chromiumPath()
  const outDir = await mkdtemp(join(tmpdir(), 'zozi-site-'))
  process.env.ZOZI_TEST_SITE = outDir
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } })
  return () => rm(outDir, { recursive: true, force: true })
}
