/*
 * Turns the first page of a PDF into the bytes of a PNG by drawing it with pdf.js in a hidden
 * page. A request is checked first; then a loopback server starts for this one drawing and hands
 * out the page, the pdf.js files and the document. The hidden page runs drawFirstPage and answers
 * with one string, either the picture in base64 or a word for what went wrong, which becomes a
 * TextError. The page is closed before the server it loads from, on failure too.
 */
import { randomUUID } from 'node:crypto'
import { createRequire } from 'node:module'
import { dirname } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { DOCUMENT_LIMITS } from '@quobrix/desktop-bridge/bridge'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { resolveContained, serveFile } from '@/headless/lib/http-security'
import { startLoopbackServer } from '@/headless/lib/loopback-server'
import { contentType } from '@/headless/lib/server'
import type { DesktopShell } from '../shell/desktop-shell'

export interface DocumentRasterRequest {
  bytes: Uint8Array
  /**
   * Width and height are a box in pixels to fit into. The picture keeps the proportions of the
   * page, so it may be smaller than the box on one side.
   */
  width: number
  height: number
}

interface Drawing {
  /** Of the document, on the page's own server. */
  address: string
  width: number
  height: number
}

type Windows = Pick<DesktopShell, 'openHiddenPage'>

/**
 * Exists only inside the hidden page, where the pdf.js script sets it as a global. Here it just
 * gives drawFirstPage its types.
 */
declare const pdfjsLib: typeof import('pdfjs-dist')

const HEADER = '%PDF-'
const HEADER_WITHIN = 1024
/**
 * When this runs out the answer is 'empty', the same as for a page that fails to render.
 */
const LONGEST_DRAWING_MS = 60_000
/** The picture is read from a canvas. */
const NOTHING_TO_SHOW = { width: 1, height: 1 }
/**
 * The root of the package, because the page asks for its build, cmaps, fonts and wasm folders by
 * paths from there.
 */
const LIBRARY = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))
const PAGE = '<!doctype html><script type="module" src="/legacy/build/pdf.min.mjs"></script>'
/** A document reaches nothing but what its page is drawn with. */
const POLICY = "default-src 'none'; script-src 'self' 'wasm-unsafe-eval'; connect-src 'self'; font-src 'self'"
/**
 * Keyed by the words that drawFirstPage answers with. The base64 of a PNG can't equal one of them,
 * so an answer that is no key here is the picture.
 */
const REFUSALS = {
  damaged: newReason('errors.wrongKind'),
  locked: newReason('errors.lockedDocument'),
  empty: newReason('errors.emptyDocument'),
}

/** Serves the page's `rasterizeDocument`. */
export function documentRaster(shell: Windows): (...request: readonly unknown[]) => Promise<Uint8Array> {
  // The request is read inside the async function, so a bad one rejects the promise instead of
  // throwing at the caller.
  return async (request, ...extra) => drawDocumentPage(shell, readDocumentRasterRequest(request, extra))
}

/**
 * Throws for the first rule that is broken, so the order of the checks decides which message is
 * seen. The bytes are viewed and not copied: they must stay unchanged until the drawing is done.
 */
export function readDocumentRasterRequest(
  request: unknown,
  extra: readonly unknown[] = [],
): DocumentRasterRequest {
  if (extra.length > 0 || typeof request !== 'object' || request === null) {
    throw new Error('A document raster takes one request.')
  }
  const { bytes: given, width, height } = request as Partial<Record<keyof DocumentRasterRequest, unknown>>
  const bytes = given instanceof ArrayBuffer ? new Uint8Array(given) : given
  if (!(bytes instanceof Uint8Array) || bytes.length === 0)
    throw new TextError(reasonOf('The document is empty.', 'errors.emptyFile'))
  if (bytes.length > DOCUMENT_LIMITS.bytes) {
    throw new TextError(newReason('errors.largeDocument', { size: DOCUMENT_LIMITS.bytes / 1024 ** 2 }))
  }
  if (!isSide(width) || !isSide(height)) {
    throw new Error(`A document is drawn at 1 to ${DOCUMENT_LIMITS.side} pixels a side.`)
  }
  // Buffer.from copies what it is given, so the cut comes first and at most 1024 bytes are copied,
  // however large the document.
  if (!Buffer.from(bytes.subarray(0, HEADER_WITHIN)).includes(HEADER)) {
    throw new TextError(newReason('errors.notDocument'))
  }
  return { bytes, width, height }
}

/** The first page as a PNG file, as large as fits into the size. */
async function drawDocumentPage(
  shell: Windows,
  { bytes, width, height }: DocumentRasterRequest,
): Promise<Uint8Array> {
  // Other programs on this computer reach the server too, but can't guess the address.
  const address = `/${randomUUID()}`
  const server = await startLoopbackServer(
    { 'Content-Security-Policy': POLICY },
    async (path, request, response) => {
      if (path === '/') response.setHeader('Content-Type', 'text/html').end(PAGE)
      else if (path === address) response.end(bytes)
      else {
        const file = resolveContained(LIBRARY, path.slice(1))
        await serveFile(request, response, file, { contentType: contentType(file) })
      }
    },
  )
  try {
    // The await has to stay: without it the finally would close the server while the page still
    // loads from it.
    return await drawInPage(shell, server.base, { address, width, height })
  } finally {
    await server.close()
  }
}

async function drawInPage(shell: Windows, library: string, drawing: Drawing): Promise<Uint8Array> {
  const page = await shell.openHiddenPage(NOTHING_TO_SHOW)
  try {
    await page.load(library)
    // The function travels as source text and its argument as JSON, so a drawing may hold plain
    // values only. The timer isn't cancelled when the page answers first; ref: false keeps it from
    // holding the process open.
    const answer = await Promise.race([
      page.evaluate(`(${drawFirstPage})(${JSON.stringify(drawing)})`),
      delay(LONGEST_DRAWING_MS, 'empty', { ref: false }),
    ])
    const refusal = REFUSALS[answer as keyof typeof REFUSALS]
    if (refusal) throw new TextError(refusal)
    return Buffer.from(answer as string, 'base64')
  } finally {
    await page.close()
  }
}

/** Answers the picture in base64, or why there is none. Runs in the hidden page, so it knows nothing but its argument. */
async function drawFirstPage({ address, width, height }: Drawing): Promise<string> {
  const { getDocument, GlobalWorkerOptions } = pdfjsLib
  GlobalWorkerOptions.workerSrc = '/legacy/build/pdf.worker.min.mjs'
  const opening = getDocument({
    url: address,
    cMapUrl: '/cmaps/',
    iccUrl: '/iccs/',
    standardFontDataUrl: '/standard_fonts/',
    wasmUrl: '/wasm/',
    isEvalSupported: false,
  })
  // A failure becomes the name of its error, so a string here means that nothing was opened.
  const opened = await opening.promise.catch(({ name }: Error) => name)
  if (typeof opened === 'string') return opened === 'PasswordException' ? 'locked' : 'damaged'
  try {
    const page = await opened.getPage(1)
    const whole = page.getViewport({ scale: 1 })
    // The smaller ratio wins, so that both sides fit. A page of 600 by 800 in 1920 by 1080 gives
    // 3.2 and 1.35, and is drawn at 810 by 1080.
    const viewport = page.getViewport({ scale: Math.min(width / whole.width, height / whole.height) })
    const canvas = document.createElement('canvas')
    // A very narrow page can round to 0, and a canvas without width gives no picture. At 1 by
    // 10000 in a height of 1080 the width is 0.108, which is raised to 1.
    canvas.width = Math.max(1, Math.round(viewport.width))
    canvas.height = Math.max(1, Math.round(viewport.height))
    await page.render({ canvas, viewport }).promise
    return canvas.toDataURL().split(',')[1]!
  } catch {
    return 'empty'
  }
}

/**
 * Number.isInteger converts nothing, so '10', NaN and 10.5 all fail.
 */
function isSide(pixels: unknown): pixels is number {
  return Number.isInteger(pixels) && (pixels as number) >= 1 && (pixels as number) <= DOCUMENT_LIMITS.side
}
