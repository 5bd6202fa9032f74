/*
 * Sends a real font file through the check twice: the first answer yields a font record, and
 * handing that record back in `fonts` makes the same file a refused duplicate.
 */
import interUrl from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import { expect, it } from 'vitest'
import { installHarness } from './install'

it('tells the engine what a font is, and why the project takes it but once', async () => {
  installHarness()
  const file = await (await fetch(interUrl)).arrayBuffer()
  // btoa takes one character per byte, so the bytes become characters 0 to 255 first. The address
  // carries a generic binary type, which doesn't tell that this is a font.
  const url = `data:application/octet-stream;base64,${btoa(
    Array.from(new Uint8Array(file), (byte) => String.fromCharCode(byte)).join(''),
  )}`
  const checked = await window.quobrix.checkFontFile({ url, fileName: 'Title.WOFF2', fonts: [] })
  if (!checked.ok) throw new Error(checked.message)
  const { font } = checked
  expect(font).toMatchObject({ family: 'Inter', format: 'woff2', size: file.byteLength })
  expect(await window.quobrix.checkFontFile({ url, fileName: 'Title.WOFF2', fonts: [font] })).toMatchObject({
    ok: false,
    message: 'This font is already in the project.',
  })
})
