import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress } from 'node:zlib'

/**
 * Puts a smaller form beside each script and style sheet, which a web server can send as it is: a sixth less than what
 * it could make of them in passing. The pages themselves have none, as a hospital may change them.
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
