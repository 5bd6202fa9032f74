/** As the browser's: a body that fails leaves nothing. */
export function memoryCache(): Cache {
  const entries = new Map<string, { body: ArrayBuffer; headers: Headers }>()
  return {
    async match(key: string) {
      const entry = entries.get(key)
      // A copy for each reader, so that none can change or detach the stored bytes.
      return entry && new Response(entry.body.slice(0), { headers: entry.headers })
    },
    async put(key: string, response: Response) {
      // The body is read whole before the entry is set, so a failing one rejects first.
      entries.set(key, { body: await response.arrayBuffer(), headers: response.headers })
    },
    delete: async (key: string) => entries.delete(key),
    keys: async () => [...entries.keys()].map((url) => ({ url })),
  } as object as Cache
}
