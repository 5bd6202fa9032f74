import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { DOCUMENT_LIMITS } from '@quobrix/desktop-bridge/bridge'
import { withScratchFolder } from '@/headless/lib/scratch-folder'
import type { DesktopShell } from '../shell/desktop-shell'
import { awaitViewer, cutOutPage, type DrawnPage } from './drawn-page'

export interface DocumentRasterRequest {
  bytes: Uint8Array
  width: number
  height: number
}

interface Size {
  width: number
  height: number
}

type Windows = Pick<DesktopShell, 'openHiddenPage'>

const HEADER = '%PDF-'
const HEADER_WITHIN = 1024
/** So wide that the height decides how large nearly every page is drawn, and no second one shows below it. */
const FIRST_LOOK: Size = { width: 2048, height: 512 }
/** The first look is a pixel or two off, and no side may be longer than asked. */
const FILLED = 0.99
const LOOK_EVERY_MS = 250
const LONGEST_DRAWING_MS = 30_000
/** Only to a page around it the browser's viewer tells whether it could open the document. */
const VIEWER = `<!doctype html><embed type="application/pdf" src="page.pdf#toolbar=0&navpanes=0&view=Fit"
  style="position: fixed; inset: 0; width: 100%; height: 100%">`
const REFUSALS = {
  failed: 'This file is damaged, or not of the kind that its name says.',
  locked: 'This document asks for a password. Save a copy without one and import that.',
  silent: 'The document has no page this system can draw.',
}

/** Serves the page's `rasterizeDocument`. */
export function documentRaster(shell: Windows): (...request: readonly unknown[]) => Promise<Uint8Array> {
  return async (request, ...extra) => drawDocumentPage(shell, readDocumentRasterRequest(request, extra))
}

export function readDocumentRasterRequest(
  request: unknown,
  extra: readonly unknown[] = [],
): DocumentRasterRequest {
  if (extra.length > 0 || typeof request !== 'object' || request === null) {
    throw new Error('A document raster takes one request.')
  }
  const { bytes: given, width, height } = request as Partial<Record<keyof DocumentRasterRequest, unknown>>
  const bytes = given instanceof ArrayBuffer ? new Uint8Array(given) : given
  if (!(bytes instanceof Uint8Array) || bytes.length === 0) throw new Error('The document is empty.')
  if (bytes.length > DOCUMENT_LIMITS.bytes) {
    throw new Error(`Documents may be at most ${DOCUMENT_LIMITS.bytes / 1024 ** 2} MiB.`)
  }
  if (!isSide(width) || !isSide(height)) {
    throw new Error(`A document is drawn at 1 to ${DOCUMENT_LIMITS.side} pixels a side.`)
  }
  if (!Buffer.from(bytes.subarray(0, HEADER_WITHIN)).includes(HEADER)) {
    throw new Error('This is not a PDF, or an Illustrator file saved without PDF compatibility.')
  }
  return { bytes, width, height }
}

/** The first page as a PNG file, as large as fits into the size. */
async function drawDocumentPage(
  shell: Windows,
  { bytes, width, height }: DocumentRasterRequest,
): Promise<Uint8Array> {
  return withScratchFolder('document', async (folder) => {
    const address = pathToFileURL(join(folder, 'viewer.html')).href
    await Promise.all([
      writeFile(join(folder, 'page.pdf'), bytes),
      writeFile(join(folder, 'viewer.html'), VIEWER),
    ])
    const look = await photograph(shell, address, FIRST_LOOK)
    const scale = Math.min(width / look.width, height / look.height) * FILLED
    // The viewer's margin grows with the page.
    const margin = (FIRST_LOOK.height - look.height) * scale
    const drawn = await photograph(shell, address, {
      width: Math.ceil(look.width * scale + 2 * margin),
      height: Math.ceil(look.height * scale + margin),
    })
    return Buffer.from(drawn.png, 'base64')
  })
}

/** Waits until the document's picture no longer changes. */
async function photograph(shell: Windows, address: string, size: Size): Promise<DrawnPage> {
  const [viewer, cutter] = await Promise.all([shell.openHiddenPage(size), shell.openHiddenPage(size)])
  try {
    const end = Date.now() + LONGEST_DRAWING_MS
    await viewer.load(address)
    const state = await viewer.evaluate(`(${awaitViewer})(${LONGEST_DRAWING_MS})`)
    if (state !== 'open') throw new Error(REFUSALS[state as keyof typeof REFUSALS])
    let earlier = ''
    while (Date.now() < end) {
      await delay(LOOK_EVERY_MS)
      const picture = Buffer.from(await viewer.screenshot('png')).toString('base64')
      const page = picture === earlier ? await cutter.evaluate(`(${cutOutPage})("${picture}")`) : null
      if (page) return page as DrawnPage
      earlier = picture
    }
    throw new Error(REFUSALS.silent)
  } finally {
    await Promise.all([viewer.close(), cutter.close()])
  }
}

function isSide(pixels: unknown): pixels is number {
  return Number.isInteger(pixels) && (pixels as number) >= 1 && (pixels as number) <= DOCUMENT_LIMITS.side
}
