import { APP_SHELL, chooseStrategy, isPublicResponse } from './cache-rules'

const APP_SHELL_CACHE_PREFIX = 'quobrix-studio-app-shell-'
const MAX_DYNAMIC_CACHE_ENTRIES = 160
/** As many as a browser opens to one address; the page itself comes first. */
const PARALLEL_DOWNLOADS = 6

interface Answer {
  response: Promise<Response>
  /** Ends when everything is stored. */
  completion: Promise<unknown>
}

/** What one release of the web studio keeps in the browser, so that it runs without a connection. */
export class ReleaseCache {
  readonly #shellCache: string
  /** Whole, however much else is kept: an open page loads its parts from here when the server has newer ones. */
  readonly #filesCache: string
  readonly #files: ReadonlySet<string>

  constructor(marker: string, files: readonly string[]) {
    this.#shellCache = `${APP_SHELL_CACHE_PREFIX}public-v1-${marker}`
    this.#filesCache = `${APP_SHELL_CACHE_PREFIX}files-${marker}`
    this.#files = new Set(files)
  }

  async fill(): Promise<void> {
    const shell = await caches.open(this.#shellCache)
    await Promise.all(
      APP_SHELL.map(async (path) => {
        const response = await fetch(path, { credentials: 'omit', cache: 'no-cache' })
        if (!isPublicResponse(response)) throw new Error(`Unsafe app-shell response: ${path}`)
        await shell.put(path, response)
      }),
    )
    const files = await caches.open(this.#filesCache)
    const left = this.#files.values()
    await Promise.all(Array.from({ length: PARALLEL_DOWNLOADS }, () => keepFiles(files, left)))
  }

  async deleteOtherReleases(): Promise<void> {
    const names = await caches.keys()
    const isOther = (name: string) =>
      name.startsWith(APP_SHELL_CACHE_PREFIX) && name !== this.#shellCache && name !== this.#filesCache
    await Promise.all(names.filter(isOther).map((name) => caches.delete(name)))
  }

  /** Undefined leaves the request to the network. */
  answer(request: Request): Answer | undefined {
    const strategy = chooseStrategy(request, location.origin, this.#files)
    if (strategy === 'network-first') return this.#answerPage(request)
    if (strategy === 'cache-first') return this.#answerFromCache(request)
    if (strategy === 'stale-while-revalidate') return this.#answerAndRenew(request)
  }

  #answerPage(request: Request): Answer {
    const response = fetch(request).catch(async () => (await this.#find('/index.html')) ?? Response.error())
    return { response, completion: response }
  }

  #answerFromCache(request: Request): Answer {
    const answered = this.#find(request).then(async (kept) => {
      if (kept) return { response: kept }
      const response = await fetch(request, { credentials: 'omit' })
      return { response, storing: this.#store(request, response) }
    })
    return {
      response: answered.then(({ response }) => response),
      completion: answered.then(({ storing }) => storing).catch(() => {}),
    }
  }

  #answerAndRenew(request: Request): Answer {
    const kept = this.#find(request)
    const renewed = kept.then(async (old) => {
      try {
        const response = await fetch(request, { credentials: 'omit' })
        await this.#store(request, response)
        return response
      } catch (error) {
        if (old) return old
        throw error
      }
    })
    return { response: kept.then((old) => old ?? renewed), completion: renewed.catch(() => {}) }
  }

  async #find(request: RequestInfo): Promise<Response | undefined> {
    for (const cacheName of [this.#shellCache, this.#filesCache]) {
      const kept = await caches.match(request, { cacheName, ignoreVary: true })
      if (kept) return kept
    }
  }

  /** Copies the answer before the page reads it. That it can't be stored takes nothing from the page. */
  async #store(request: Request, response: Response): Promise<void> {
    // Some servers answer with the studio's page for a file that they no longer have.
    const isPage = response.headers.get('Content-Type')?.startsWith('text/html')
    if (isPage || !isPublicResponse(response)) return
    const copy = response.clone()
    try {
      const cache = await caches.open(this.#shellCache)
      await cache.put(request, copy)
      await trimRuntimeCache(cache)
    } catch {
      // The browser is out of room.
    }
  }
}

/** Goes on where an installation was broken off. */
async function keepFiles(cache: Cache, paths: Iterable<string>): Promise<void> {
  for (const path of paths) {
    if (await cache.match(path)) continue
    const response = await fetch(path, { credentials: 'omit', priority: 'low' })
    if (!isPublicResponse(response)) throw new Error(`Unsafe release file: ${path}`)
    await cache.put(path, response)
  }
}

async function trimRuntimeCache(cache: Cache): Promise<void> {
  const requests = await cache.keys()
  const dynamic = requests.filter(({ url }) => !APP_SHELL.includes(new URL(url).pathname))
  const surplus = Math.max(0, dynamic.length - MAX_DYNAMIC_CACHE_ENTRIES)
  await Promise.all(dynamic.slice(0, surplus).map((request) => cache.delete(request)))
}
