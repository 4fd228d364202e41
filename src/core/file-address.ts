import { asDataUrl } from './data-url'

/** What holds no scripts when it is opened by itself. All that have a plus in their type, like "image/svg+xml", may. */
const harmlessType = /^(?:(?:image|audio|video)\/[\w.-]+|application\/pdf)(?![^;])/

/**
 * A file that somebody sent, ready for an address. People open addresses in a tab of their own, where a page or a
 * drawing would run as one of the client's: drawings become a data URL, which belongs to nobody, the rest has no type.
 */
export async function disarm(file: Blob): Promise<Blob | string> {
  if (/^image\/svg\b/.test(file.type)) return asDataUrl(file)
  const [type = 'application/octet-stream'] = harmlessType.exec(file.type) ?? []
  return file.type === type ? file : new Blob([file], { type })
}

export const addressOf = (file: Blob | string): string =>
  typeof file === 'string' ? file : URL.createObjectURL(file)

/** The address at which a page shows a file that somebody sent. */
export const safeAddress = async (file: Blob): Promise<string> => addressOf(await disarm(file))

/** Servers read "..%2f" as "../", browsers read backslashes as slashes and leave out line breaks. */
const leadsElsewhere = /[%?#\\\s]|\.\./

/**
 * Where the server keeps a file; `path` is its bucket, a slash and its uid. Whoever sent the file may have written
 * them, and the session of whoever looks at it goes along with the request: no other path has an address.
 */
export const storedFileAddress = (apiHost: string, path: string): string | undefined =>
  leadsElsewhere.test(path) ? undefined : `${apiHost}/store/media/${path}`
