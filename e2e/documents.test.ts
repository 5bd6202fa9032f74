import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { documentRaster } from '../desktop/documents/document-raster'
import { type HiddenPages, startHiddenPages } from '../desktop/shell/hidden-pages'

const PAGES = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 320 180]>> endobj
`
const HASH = `<${'41'.repeat(32)}>`
const LOCK = `/Encrypt <</Filter /Standard /V 1 /R 2 /P -4 /O ${HASH} /U ${HASH}>> /ID [${HASH} ${HASH}]`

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

test('a document becomes a picture of its page, never one of what the viewer complains about', async () => {
  const picture = Buffer.from(await draw(`${PAGES}trailer <</Root 1 0 R>>`))
  const [width, height] = [picture.readUInt32BE(16), picture.readUInt32BE(20)]
  expect(width).toBeGreaterThan(600)
  expect(width / height).toBeCloseTo(16 / 9, 1)
  await expect(draw('%PDF-1.4 and nothing else')).rejects.toThrow('This file is damaged')
  await expect(draw(`${PAGES}trailer <</Root 1 0 R ${LOCK}>>`)).rejects.toThrow('asks for a password')
})
