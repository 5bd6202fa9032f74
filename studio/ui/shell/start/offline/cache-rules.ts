/**
 * Decides which requests the offline cache may answer and which answers may go into it.
 * `chooseStrategy` judges the request before anything is fetched, and `isPublicResponse` judges
 * what came back. Neither keeps state. `APP_SHELL` also serves as the list that is fetched at
 * installation and spared when the cache is trimmed.
 */
export const APP_SHELL = [
  '/',
  '/index.html',
  '/favicon.svg',
  '/manifest.webmanifest',
  '/icons/icon-192.png',
  '/icons/icon-512.png',
  '/icons/icon-maskable-512.png',
]

/**
 * Leaves out the first two entries, which are pages and belong to `SHELL_PAGE`; a new entry must
 * not go in front of them.
 */
const PUBLIC_ASSETS = [...APP_SHELL.slice(2), '/favicon.ico', '/favicon-mask.svg', '/quobrix-mark.svg']
const HASHED_ASSET = /^\/assets\/[\w-]+-[\w-]{8,}\.(js|css|woff2?)$/
const FONT = /^\/fonts\/[\w./-]+\.(woff2?|ttf|otf)$/
const SHELL_PAGE = /^\/(index\.html|(projects|actors|operations|editor\/[^/]+)\/?)?$/
/**
 * Tested before `SHELL_PAGE`: `/projects/all` is stopped here, while `/projects/` passes, since
 * `[^/]+` needs at least one character.
 */
const PRIVATE = /^\/(api|auth|login|logout|callback|media|uploads|exports|workspaces?|projects\/[^/]+)(\/|$)/i

/** Undefined leaves the request to the network. `buildFiles` are the paths that are kept with the release. */
export function chooseStrategy(
  { method, url, headers, mode }: Pick<Request, 'method' | 'url' | 'headers' | 'mode'>,
  origin: string,
  buildFiles: ReadonlySet<string>,
): 'network-first' | 'cache-first' | 'stale-while-revalidate' | undefined {
  const { origin: askedOrigin, pathname, search } = new URL(url)
  if (method !== 'GET' || askedOrigin !== origin || search) return
  if (['Authorization', 'Cookie', 'Range'].some((name) => headers.has(name)) || PRIVATE.test(pathname)) return
  if (mode === 'navigate') return SHELL_PAGE.test(pathname) ? 'network-first' : undefined
  const isOfBuild = buildFiles.has(pathname)
  if (HASHED_ASSET.test(pathname) || (isOfBuild && pathname.startsWith('/assets/'))) return 'cache-first'
  if (isOfBuild || PUBLIC_ASSETS.includes(pathname) || FONT.test(pathname)) return 'stale-while-revalidate'
}

/** Whether an answer is the same for everybody, so that it may be kept. */
export function isPublicResponse({ status, redirected, type, headers }: Response): boolean {
  // An answer without this header is not kept, even if nothing else speaks against it.
  const cacheControl = headers.get('Cache-Control')
  return (
    status === 200 &&
    !redirected &&
    (type === 'basic' || type === 'default') &&
    cacheControl !== null &&
    !/private|no-store|no-cache/i.test(cacheControl) &&
    !/(^|,)\s*(\*|cookie|authorization)\s*(,|$)/i.test(headers.get('Vary') ?? '') &&
    !['Set-Cookie', 'WWW-Authenticate', 'Content-Disposition'].some((name) => headers.has(name))
  )
}
