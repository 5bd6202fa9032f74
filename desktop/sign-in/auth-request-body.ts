const MAX_BYTES = 32_768
const TOO_LARGE = 'Auth request too large'

/** The JSON object of a sign-in request; nothing for a request that only reads. */
export async function readAuthRequestBody(request: Request): Promise<Record<string, unknown> | undefined> {
  if (request.method === 'GET') return undefined
  if (Number(request.headers.get('content-length')) > MAX_BYTES) throw new Error(TOO_LARGE)
  if (!request.body) return {}
  const chunks: Uint8Array[] = []
  let bytes = 0
  // Leaving the loop cancels the rest.
  for await (const chunk of request.body) {
    bytes += chunk.byteLength
    if (bytes > MAX_BYTES) throw new Error(TOO_LARGE)
    chunks.push(chunk)
  }
  const body = parseJson(Buffer.concat(chunks).toString('utf8') || '{}')
  if (typeof body !== 'object' || body === null || Array.isArray(body)) throw new Error('Invalid auth body')
  return body as Record<string, unknown>
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
