/** `npm run build`: builds the site into dist/, with one page for each entry. */
import { build } from 'vite'
import { compressFiles } from './compress'

await build()
// The phone app contains the files, so they are not sent over the network.
if (process.env.VITE_ZOZI_APP_TYPE !== 'app') await compressFiles('dist')
