/** `npm run build`: the site in dist/, one page an entry. */
import { build } from 'vite'

await build()
