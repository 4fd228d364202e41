import { asDataUrl } from './data-url'

/** Types that cannot run scripts when opened in a tab. Types with a plus, like "image/svg+xml", can. */
const harmlessType = /^(?:(?:image|audio|video)\/[\w.-]+|application\/pdf)(?![^;])/

/**
 * Makes a file from another user safe to open in a tab, where HTML and SVG would run scripts with the
 * client's origin. SVG becomes a data URL, which has another origin; other unsafe files lose their type.
 */
export async function disarm(file: Blob): Promise<Blob | string> {
  if (/^image\/svg\b/.test(file.type)) return asDataUrl(file)
  const [type = 'application/octet-stream'] = harmlessType.exec(file.type) ?? []
  return file.type === type ? file : new Blob([file], { type })
}

export const addressOf = (file: Blob | string): string =>
  typeof file === 'string' ? file : URL.createObjectURL(file)

/** Gives an address at which a page can safely show a file from another user. */
export const safeAddress = async (file: Blob): Promise<string> => addressOf(await disarm(file))

/** Servers read "..%2f" as "../", browsers read backslashes as slashes and leave out line breaks. */
const leadsElsewhere = /[%?#\\\s]|\.\./

/**
 * Gives the address of a stored file; `path` is its bucket, a slash and its uid. Gives none if the path leads
 * elsewhere, because the sender may have made it up and the request carries the reader's session.
 */
export const storedFileAddress = (apiHost: string, path: string): string | undefined =>
  leadsElsewhere.test(path) ? undefined : `${apiHost}/store/media/${path}`
