/*
 * Checks how a file's name and given type together decide its MIME type and kind, which refusal
 * wins when several apply, how animated PNG files are recognised, and how thumbnails are sized.
 * The files are built in memory, with just as many bytes as each check reads.
 */
import { expect, it } from 'vitest'
import { fileTypeOf, prepareImportFile, validateImportFile } from './import-file'
import { fitThumbnailSize } from './thumbnail-size'

// The extension wins for "x.json" and "song.m4a", but "take.webm" stays sound because its given
// type says so. "download" has no extension and goes by its type, and "constructor" must not match
// a property that objects inherit.
it.each<[name: string, type: string, mimeType: string, kind: string | null]>([
  ['a.MP4', '', 'video/mp4', 'video'],
  ['take.webm', 'audio/webm;codecs=opus', 'audio/webm', 'audio'],
  ['song.m4a', 'audio/mp4', 'audio/x-m4a', 'audio'],
  ['x.json', 'application/json', 'application/lottie+json', 'lottie'],
  ['sky.hdr', '', 'image/vnd.radiance', 'environment'],
  ['page', 'application/pdf', 'application/pdf', 'image'],
  ['download', 'audio/x-wav', 'audio/wav', 'audio'],
  ['a.constructor', '', '', null],
  ['a.txt', 'text/plain', 'text/plain', null],
])('takes %s (%s) for %s', (name, type, mimeType, kind) => {
  expect(fileTypeOf({ name, type })).toEqual({ mimeType, kind })
})

it('refuses files by size, type and name, in this order', () => {
  const check = (file: File) => validateImportFile(file)
  expect(check(new File([], 'a.txt'))).toMatchObject({ reason: { message: 'File is empty' } })
  // This name is 260 characters long and its type is unknown, so the message shows that the type
  // is judged before the length.
  expect(check(new File(['x'], `${'a'.repeat(256)}.txt`))).toMatchObject({
    reason: {
      message: expect.stringContaining('Unsupported file type: txt. Supported types: video (mp4, m4v'),
    },
  })
  for (const [name, advice] of [
    ['old.avi', 'as an MP4'],
    ['00012.MTS', 'as an MP4'],
    ['IMG_0042.HEIC', 'as a JPEG'],
    ['take.aiff', 'as an MP3'],
  ] as const) {
    expect(check(new File(['x'], name))).toMatchObject({
      reason: { message: expect.stringContaining(advice) },
    })
  }
  // 252 characters and ".mp4" make 256, one too many; 251 make exactly 255 and pass.
  expect(check(new File(['x'], `${'a'.repeat(252)}.mp4`))).toMatchObject({
    reason: { message: expect.stringContaining('255') },
  })
  expect(check(new File(['x'], `${'a'.repeat(251)}.mp4`))).toEqual({ valid: true })
})

it('tells animated PNG files from stills', async () => {
  // The four checksum bytes at the end stay zero, as the search steps over them without reading
  // them.
  const chunk = (type: string, length = 0) => {
    const head = new Uint8Array(8 + length + 4)
    new DataView(head.buffer).setUint32(0, length)
    head.set(new TextEncoder().encode(type), 4)
    return head
  }
  const png = (...chunks: Uint8Array<ArrayBuffer>[]) =>
    new File([new Uint8Array(8), chunk('IHDR', 13), ...chunks], 'logo.png')
  const animated = await prepareImportFile(png(chunk('acTL', 8), chunk('IDAT')))
  expect(animated).toMatchObject({ name: 'logo.apng', type: 'image/apng' })
  // Here the animation chunk follows the picture data, so the search has already stopped and the
  // very same File object comes back.
  const still = png(chunk('IDAT', 5), chunk('acTL', 8))
  expect(await prepareImportFile(still)).toBe(still)
  await expect(prepareImportFile(new File(['%PDF'], 'plan.pdf'))).rejects.toThrow(
    'plan.pdf: PDF and Illustrator files import in the desktop app.',
  )
})

// The longer side becomes 320. The shorter one never drops below 1 in the extreme case, and a
// width that is no number still gives a usable size.
it.each([
  [4000, 3000, 320, 240],
  [3000, 4000, 240, 320],
  [1, 100_000, 1, 320],
  [Number.NaN, 5, 64, 320],
])('fits a picture of %d × %d into a thumbnail', (width, height, fitWidth, fitHeight) => {
  expect(fitThumbnailSize(width, height)).toEqual({ width: fitWidth, height: fitHeight })
})
