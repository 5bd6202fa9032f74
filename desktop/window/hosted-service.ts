export interface HostedServiceOptions {
  apiOrigin: string
  /** What the person's sign-in adds to a call; the page never sees it. */
  authorization(): Record<string, string>
}

/** The page's cookies and addresses are the host's; `fetch` sets the others anew. */
const OWN_HEADERS = [
  'connection',
  'content-length',
  'cookie',
  'host',
  'keep-alive',
  'origin',
  'referer',
  'transfer-encoding',
]
/** They no longer hold for an answer whose body has been unpacked. */
const SPENT_HEADERS = [
  'connection',
  'content-encoding',
  'content-length',
  'keep-alive',
  'set-cookie',
  'transfer-encoding',
]

/** Passes a call of the page on to the hosted service, and nothing to any other address. */
export async function callHostedService(
  path: string,
  request: Request,
  { apiOrigin, authorization }: HostedServiceOptions,
): Promise<Response> {
  if (!path.startsWith('/api/')) return new Response('not found', { status: 404 })
  const headers = new Headers(request.headers)
  for (const name of OWN_HEADERS) headers.delete(name)
  for (const [name, value] of Object.entries(authorization())) headers.set(name, value)
  const init = { method: request.method, headers, body: request.body, signal: request.signal, duplex: 'half' }
  try {
    // A redirect could lead the sign-in elsewhere.
    const answer = await fetch(new URL(path + new URL(request.url).search, apiOrigin), {
      ...init,
      redirect: 'error',
    })
    const kept = new Headers(answer.headers)
    for (const name of SPENT_HEADERS) kept.delete(name)
    return new Response(answer.body, { status: answer.status, headers: kept })
  } catch {
    return Response.json({ error: 'Could not reach the server. Check your connection.' }, { status: 502 })
  }
}
