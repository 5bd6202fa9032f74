import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

const FONT_STYLES_ORIGIN = 'https://fonts.googleapis.com'
const FONT_FILES_ORIGIN = 'https://fonts.gstatic.com'

const SCENE_PAGE = '/code-layer.html'

/** A scene's frame could carry what it was handed to any other address. */
const FRAMED_PAGES = [
  SCENE_PAGE,
  '/local-ai/voice-clone/host.html',
  '/local-ai/voice-clone/tokenizer-sandbox.html',
]

/**
 * The policy of every studio page; a development server needs inline scripts and its own socket. `origin` is the pages'
 * own.
 */
export function studioContentSecurityPolicy(
  developmentOrigin: string | null,
  hashes: readonly string[],
  origin: string,
): string {
  const inlineScripts = developmentOrigin ? ["'unsafe-inline'"] : hashes.map((hash) => `'${hash}'`)
  const developmentSources = developmentOrigin
    ? [developmentOrigin, developmentOrigin.replace('http:', 'ws:')]
    : []
  const directives: Record<string, readonly string[]> = {
    'default-src': ["'none'"],
    'script-src': ["'self'", "'wasm-unsafe-eval'", ...inlineScripts],
    'style-src': ["'self'", "'unsafe-inline'", FONT_STYLES_ORIGIN],
    'img-src': ["'self'", 'blob:', 'data:', 'https:'],
    'font-src': ["'self'", 'data:', FONT_FILES_ORIGIN],
    'media-src': ["'self'", 'blob:', 'https:'],
    'connect-src': ["'self'", 'blob:', 'https:', ...developmentSources],
    'worker-src': ["'self'"],
    'manifest-src': ["'self'"],
    'frame-src': FRAMED_PAGES.map((page) => origin + page),
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'none'"],
    'frame-ancestors': ["'none'"],
  }
  return Object.entries(directives)
    .map(([name, sources]) => [name, ...sources].join(' '))
    .join('; ')
}

/** What goes out with the page at that path. The page of scenes carries a stricter policy in itself. */
export function policyOfPage(
  path: string,
  hashes: readonly string[],
  origin: string,
  developmentOrigin: string | null = null,
): string {
  const framed = "frame-ancestors 'self'"
  if (path.startsWith(SCENE_PAGE)) return framed
  const policy = studioContentSecurityPolicy(developmentOrigin, hashes, origin)
  return path.startsWith('/local-ai/') ? policy.replace("frame-ancestors 'none'", framed) : policy
}

/** One hash source for each inline script of the built index page, in document order. */
export async function inlineScriptHashes(rendererFolder: string): Promise<string[]> {
  const page = await readFile(join(rendererFolder, 'index.html'), 'utf8')
  return scriptElements(page)
    .filter(
      ({ attributes }) =>
        !/\bsrc\s*=/i.test(attributes) && !/\btype\s*=\s*["']application\//i.test(attributes),
    )
    .map(({ body }) => body.replace(/\r\n?/g, '\n'))
    .filter((body) => body.trim() !== '')
    .map((body) => `sha256-${createHash('sha256').update(body).digest('base64')}`)
}

function scriptElements(page: string): { attributes: string; body: string }[] {
  return [...page.matchAll(/<script\b([^>]*)>([\s\S]*?)<\/script\s*>/gi)].map(
    ([, attributes = '', body = '']) => ({ attributes, body }),
  )
}
