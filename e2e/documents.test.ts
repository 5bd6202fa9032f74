/*
 * Turns small PDF documents, written here as text, into pictures through hidden pages of a
 * browser, and checks the pixels or the reason for a refusal. The pages are started once for all
 * tests, with a temporary profile that may be removed only after they are closed. One good
 * document serves twice: it is drawn as it is, and with another trailer it becomes the locked one.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { documentRaster } from '../desktop/documents/document-raster'
import { type HiddenPages, startHiddenPages } from '../desktop/shell/hidden-pages'
import { FFMPEG } from './terminal'

const CATALOG = '%PDF-1.4\n1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj\n'
const TRAILER = 'trailer <</Root 1 0 R>>'
const HASH = `<${'41'.repeat(32)}>`
/**
 * The 64 hex digits of the hash make the 32 bytes that these two entries need. They are filler and
 * not derived from a password.
 */
const LOCK = `/Encrypt <</Filter /Standard /V 1 /R 2 /P -4 /O ${HASH} /U ${HASH}>> /ID [${HASH} ${HASH}]`

/** The square of a font that every viewer brings, beside a red one in JPEG 2000, on a page that lies on its side. */
const SQUARES = 'BT /F 100 Tf 20 20 Td (n) Tj ET q 80 0 0 80 200 20 cm /I Do Q'
const RED = Buffer.from(
  '/0//UQAvAAAAAAAIAAAACAAAAAAAAAAAAAAACAAAAAgAAAAAAAAAAAADBwEBBwEBBwEB/1IADAAAAAEBAwQEAAH/XAANQEBISFBISFBISFD/ZAAlAAFDcmVhdGVkIGJ5IE9wZW5KUEVHIHZlcnNpb24gMi41LjD/kAAKAAAAAAAlAAH/k8fUBAV/x9QCBN+AEAJ/gICAgICAgICA/9k=',
  'base64',
).toString('hex')
/**
 * The image is stored as hex text, whose end is marked by ">". That sign counts as well, hence the
 * length plus one.
 */
const TURNED_PAGE = `${CATALOG}2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 320 180] /Rotate 90 /Contents 4 0 R
  /Resources <</Font <</F 5 0 R>> /XObject <</I 6 0 R>>>>>> endobj
4 0 obj <</Length ${SQUARES.length}>> stream\n${SQUARES}\nendstream endobj
5 0 obj <</Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats>> endobj
6 0 obj <</Type /XObject /Subtype /Image /Width 8 /Height 8 /ColorSpace /DeviceRGB /BitsPerComponent 8
  /Filter [/ASCIIHexDecode /JPXDecode] /Length ${RED.length + 1}>>
stream\n${RED}>\nendstream endobj
${TRAILER}`

const profile = mkdtempSync(join(tmpdir(), 'quobrix-documents-'))
let pages: HiddenPages

beforeAll(async () => {
  pages = await startHiddenPages(profile)
})

afterAll(async () => {
  await pages.close()
  rmSync(profile, { recursive: true, force: true })
})

const draw = (document: string) =>
  documentRaster(pages)({ bytes: new TextEncoder().encode(document), width: 640, height: 360 })

test('a document becomes a picture of its first page', async () => {
  const picture = Buffer.from(await draw(TURNED_PAGE))
  // In a PNG the width and height stand in the first chunk, as big-endian numbers at bytes 16 and
  // 20.
  const [width, height] = [picture.readUInt32BE(16), picture.readUInt32BE(20)]
  // Turned, the page is 180 × 320. To fit 640 × 360 it grows by 360 / 320 = 1.125, which gives
  // 202.5 × 360, rounded up to 203.
  expect([width, height]).toEqual([203, 360])
  const decode = ['-v', 'error', '-i', '-', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const pixels = execFileSync(FFMPEG, decode, { input: picture })
  const colorAt = (x: number, y: number) =>
    pixels.toString('hex', (y * width + x) * 3, (y * width + x + 1) * 3)
  // By the turn, what was left is now on top. The image's centre at (240, 60) lands at (67.5,
  // 270), the font's square near y 67, and between them the paper is white.
  expect([colorAt(67, 67), colorAt(67, 169), colorAt(67, 270)]).toEqual(['000000', 'ffffff', 'e02040'])
})

test.each([
  ['damaged', '%PDF-1.4 and nothing else', 'This file is damaged'],
  ['locked', TURNED_PAGE.replace(TRAILER, `trailer <</Root 1 0 R ${LOCK}>>`), 'asks for a password'],
  ['empty', `${CATALOG}2 0 obj <</Type /Pages /Kids [] /Count 0>> endobj\n${TRAILER}`, 'has no page'],
])('no picture is made of a document that is %s', async (_, document, reason) => {
  await expect(draw(document)).rejects.toThrow(reason)
})
