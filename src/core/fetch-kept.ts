/**
 * Fetches a resource that hardly ever changes, from the browser's cache if possible. The cache also keeps
 * refusals: if the cached status is `refusedFrom` or higher, the server is asked again.
 */
export async function fetchKept(
  url: string,
  {
    refusedFrom = 400,
    ...options
  }: { headers?: HeadersInit; cache?: RequestCache; refusedFrom?: number } = {},
): Promise<Response> {
  const ask = (cache: RequestCache) => fetch(url, { ...options, mode: 'cors', cache })
  const answer = await ask(options.cache ?? 'force-cache')
  return answer.status < refusedFrom ? answer : ask('reload')
}
