/*
 * Checks which requests readDocumentRasterRequest takes and which message each bad one gets. The
 * cases vary one good request, mostly by a single property.
 */
import { DOCUMENT_LIMITS } from '@quobrix/desktop-bridge/bridge'
import { expect, test } from 'vitest'
import { readDocumentRasterRequest } from './document-raster'

const document = (start: number, length = 2000) => {
  const bytes = new Uint8Array(length)
  bytes.set(Buffer.from('%PDF-1.7'), start)
  return bytes
}
const request = { bytes: document(0), width: 1920, height: 1080 }

// The whole header must lie in the first 1024 bytes. '%PDF-' is 5 long, so from 1019 it ends on
// byte 1023, the last one searched; from 1020, refused further down, its dash falls outside.
test.each([
  ['the header at the start', request],
  ['the header at the last place', { ...request, bytes: document(1019) }],
  ['the largest file', { ...request, bytes: document(0, DOCUMENT_LIMITS.bytes) }],
  ['a plain buffer', { ...request, bytes: document(0).buffer }],
])('a request with %s is taken', (_, given) => {
  expect(readDocumentRasterRequest(given)).toMatchObject({ width: 1920, height: 1080 })
})

const NOT_A_PDF = 'This is not a PDF, or an Illustrator file saved without PDF compatibility.'
const WRONG_SIDE = 'A document is drawn at 1 to 8192 pixels a side.'
// The first argument is the request itself. What follows it arrives as extra, which has to be
// empty.
test.each<[string, unknown[]]>([
  ['A document raster takes one request.', [null]],
  ['A document raster takes one request.', [request, 1]],
  ['The document is empty.', [{ ...request, bytes: new Uint8Array() }]],
  ['The document is empty.', [{ ...request, bytes: '%PDF-' }]],
  ['Documents may be at most 128 MiB.', [{ ...request, bytes: document(0, DOCUMENT_LIMITS.bytes + 1) }]],
  [WRONG_SIDE, [{ ...request, width: 0 }]],
  [WRONG_SIDE, [{ ...request, height: 10.5 }]],
  [WRONG_SIDE, [{ ...request, height: 8193 }]],
  [NOT_A_PDF, [{ ...request, bytes: document(1020) }]],
])('"%s"', (message, [given, ...extra]) => {
  expect(() => readDocumentRasterRequest(given, extra)).toThrow(message)
})
