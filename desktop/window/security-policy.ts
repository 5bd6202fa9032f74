import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

const FONT_STYLES_ORIGIN = 'https://fonts.googleapis.com'
const FONT_FILES_ORIGIN = 'https://fonts.gstatic.com'

/** The policy of every studio page; a development server needs inline scripts and its own socket. */
export function studioContentSecurityPolicy(
  developmentOrigin: string | null,
  hashes: readonly string[] = [],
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
    'frame-src': ["'self'"],
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'none'"],
    'frame-ancestors': ["'none'"],
  }
  return Object.entries(directives)
    .map(([name, sources]) => [name, ...sources].join(' '))
    .join('; ')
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
