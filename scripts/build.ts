/** `npm run build`: the site in dist/, one page an entry. */
import { build } from 'vite'
import { compressFiles } from './compress'

await build()
// A phone has the files already.
if (process.env.VITE_ZOZI_APP_TYPE !== 'app') await compressFiles('dist')
