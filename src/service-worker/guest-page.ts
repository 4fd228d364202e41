/** The cache for the page of the guest app, which answers every address on a guest host, also offline. */
const storedAs = 'html'

const isOthers = /^\/(api|store|check-region|public-team-image)|\./

/** Gives the request for the guest page that replaces this request; undefined if it is not for a page. */
export function guestPageRequest({ method, url }: Request): Request | undefined {
  const page = new URL(url)
  if (method !== 'GET' || !/^https?:$/.test(page.protocol) || page.pathname === '/') return undefined
  if (!page.pathname.startsWith('/.well-known/') && isOthers.test(page.pathname)) return undefined
  page.pathname = '/index-guest.html'
  return new Request(page)
}

export async function answerWithGuestPage(request: Request): Promise<Response> {
  const copies = await caches.open(storedAs)
  try {
    const answer = await fetch(request)
    if (answer.status === 200) await copies.put(request, answer.clone())
    return answer
  } catch (failure) {
    const copy = await copies.match(request)
    if (copy) return copy
    throw failure
  }
}

/** Deletes the cached page, because a new version must not start with the page of the old one. */
export const forgetGuestPage = (): Promise<boolean> => caches.delete(storedAs)
