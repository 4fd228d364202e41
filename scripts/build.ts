/** `npm run build`: the site in dist/, one page an entry. */
import { build } from 'vite'
import { compressFiles } from './compress'

await build()
await compressFiles('dist')
