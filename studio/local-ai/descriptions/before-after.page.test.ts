/*
 * Checks the joined picture by its size and colours, then runs the real loader on a tiny model
 * whose files come from a stubbed `fetch`. The second test replaces the file list of the catalogue
 * entry before it loads anything, so that the entry describes the tiny files.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { modelFileAddress, PUBLISHED_MODELS } from '../models/catalogue'
import { tinyBeforeAfterModel } from '../models/tiny-search-models-fixture'
import { joinSideBySide, loadBeforeAfterModel } from './before-after-model'

async function picture(color: string, width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, width, height)
  return canvas.convertToBlob()
}

test('before and after stand side by side, at the top', async () => {
  // The widths add up, 32 + 48 = 80, and the greater height counts, 64 over 16.
  const joined = await joinSideBySide(await picture('#ff0000', 32, 16), await picture('#0000ff', 48, 64))
  const bitmap = await createImageBitmap(joined)
  expect([bitmap.width, bitmap.height]).toEqual([80, 64])
  const context = new OffscreenCanvas(80, 64).getContext('2d')!
  context.drawImage(bitmap, 0, 0)
  // Compares with the middle of the range because JPEG shifts pure colours a little.
  const colorAt = (x: number, y: number) =>
    [...context.getImageData(x, y, 1, 1).data].map((value) => value > 127)
  expect(colorAt(4, 4)).toEqual([true, false, false, true])
  // Below the 16 rows of the red picture nothing was drawn, and as JPEG has no transparency, the
  // spot comes back as opaque black.
  expect(colorAt(4, 40)).toEqual([false, false, false, true])
  expect(colorAt(60, 40)).toEqual([false, false, true, true])
})

test('a model compares the two, and needs its hub once', async () => {
  const model = PUBLISHED_MODELS['before-after']
  const contents = new Map(
    Object.entries(tinyBeforeAfterModel()).map(([path, content]) => {
      const isWritten = content instanceof Uint8Array || typeof content === 'string'
      return [path, new Blob([isWritten ? (content as BlobPart) : JSON.stringify(content)])]
    }),
  )
  model.files = Object.fromEntries(
    [...contents].map(([path, { size }]) => [path, { bytes: size, sha256: '' }]),
  )
  const { fetch } = globalThis
  const hub = vi.fn((path: string) => new Response(contents.get(path)))
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    // What follows the model's base address is the file's path; an address without that base has
    // no second part and goes to the real `fetch`.
    const [, path] = String(address).split(modelFileAddress(model, ''))
    return path ? hub(path) : fetch(address, options)
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  const pictures = await Promise.all(['#ff0000', '#0000ff'].map((color) => picture(color, 320, 180)))
  const [before, after] = pictures as [Blob, Blob]
  for (let round = 0; round < 2; round++) {
    const compare = await loadBeforeAfterModel(() => {})
    expect(await compare(before, after, 'What has changed?')).toContain('subjects: [a red ball]')
    // One request a file, still so after the second round, which therefore loaded without the hub.
    expect(hub).toHaveBeenCalledTimes(contents.size)
  }
})
