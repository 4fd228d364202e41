/**
 * Asks for what hardly ever changes: the browser's own copy will do. It also keeps refusals, which must not
 * outlive their reason; from the status `refusedFrom` on the server is asked anew.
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
