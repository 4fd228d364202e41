import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress } from 'node:zlib'

/**
 * Writes a Brotli file beside each script and style sheet, which a web server can send as it is: it is a
 * sixth smaller than what the server would compress itself. The HTML pages get none, because a hospital may
 * edit them.
 */
export async function compressFiles(site: string): Promise<void> {
  const files = readdirSync(site, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /-[\w-]+\.(js|css)$/.test(name),
  )
  const compress = async (name: string) => {
    const path = join(site, name)
    writeFileSync(`${path}.br`, await promisify(brotliCompress)(readFileSync(path)))
  }
  await Promise.all(files.map(compress))
}
