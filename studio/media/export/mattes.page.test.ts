/*
 * Tests the pictures drawn from stored mattes and the choice of what a worker receives. The
 * made-up mattes carry the frame number in their bytes, so a pixel tells which frame was drawn.
 * The registered results and caches live in the module and are not cleared between tests, so each
 * test uses ids of its own.
 */
import { expect, it, vi } from 'vitest'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import type { TimelineItem } from '@/document/records'
import { encodeMatteChunk, type MatteManifest, storedResultId } from '@/storage/workspace/vision-format'
import type { StoredMatte } from '../records'
import { exportMattesOf, objectFillFrameCanvas, registerExportMattes, subjectMatteCanvas } from './mattes'

/**
 * 5 seconds at 10 frames a second make 50 frames, stored as one chunk of 30 and one of 20.
 */
const manifest: MatteManifest = {
  start: 2,
  end: 7,
  fps: 10,
  frames: 50,
  chunkFrames: 30,
  width: 4,
  height: 2,
  sourceWidth: 40,
  sourceHeight: 20,
}

/** Every byte of a frame holds its number. */
async function makeMatte(bytesAPixel: number): Promise<StoredMatte> {
  // One byte a pixel gives a subject matte of alpha values, four give the RGBA of an object fill.
  const size = manifest.width * manifest.height * bytesAPixel
  const chunks = [30, 20].map((frames, chunk) =>
    encodeMatteChunk(
      Uint8Array.from({ length: frames * size }, (_, at) => chunk * 30 + Math.floor(at / size)),
    ),
  )
  return { manifest, chunks: await Promise.all(chunks) }
}

/**
 * The bottom right pixel of the 4 by 2 picture, which is wrong if a frame starts at the wrong byte
 * or is cut short.
 */
function lastPixel(canvas: OffscreenCanvas | undefined): number[] {
  return [...canvas!.getContext('2d')!.getImageData(3, 1, 1, 1).data]
}

it('shows the subject of a moment, made once for each look', async () => {
  registerExportMattes({ subjectMattes: new Map([['person', await makeMatte(1)]]) })
  const writeRed = vi.fn((pixels: Uint8ClampedArray, offset: number, alpha: number) => {
    pixels.set([alpha, 0, 0, 255], offset)
  })
  const late = subjectMatteCanvas('person', 5.5, 'red', writeRed)
  // (5.5 - 2) * 10 is frame 35, the sixth of the second chunk. At 5.54 the time still falls into
  // that frame, so the canvas is the same one.
  expect(lastPixel(late?.canvas)).toEqual([35, 0, 0, 255])
  // 4 * 2 pixels, each written once.
  expect(writeRed).toHaveBeenCalledTimes(8)
  expect(subjectMatteCanvas('person', 5.54, 'red', writeRed)?.canvas).toBe(late?.canvas)
  expect(subjectMatteCanvas('person', 5.5, 'blue', writeRed)?.canvas).not.toBe(late?.canvas)
  expect(subjectMatteCanvas('nobody', 5.5, 'red', writeRed)).toBeNull()
})

it('shows what was painted over an object; a chunk that failed is read again', async () => {
  const fill = await makeMatte(4)
  // Nine zero bytes are no readable chunk. The second registration replaces the entry under the
  // same id, and it helps only because the failed load was not kept.
  registerExportMattes({
    objectFills: new Map([['wall', { ...fill, chunks: [new Uint8Array(9), fill.chunks[1]!] }]]),
  })
  await expect(objectFillFrameCanvas('wall', 2)).rejects.toThrow()
  registerExportMattes({ objectFills: new Map([['wall', fill]]) })
  expect((await objectFillFrameCanvas('wall', 2))?.manifest).toBe(manifest)
  const { canvas } = (await objectFillFrameCanvas('wall', 6.9))!
  // Half transparent pixels come back with rounding.
  expect(lastPixel(canvas)[3]).toBe(49)
})

it('sends a worker what its clips use, and nothing of other films', async () => {
  const clip = {
    id: 'clip',
    type: 'video',
    mediaId: 'film',
    from: 0,
    durationInFrames: 30,
    sourceStart: 0,
    subjectMatte: { kind: 'person' },
  } as TimelineItem
  const job = segmentationJobFor(clip, 30)!
  const matte = await makeMatte(1)
  // Both fills carry the key of this clip's job, so only the part of the id before the slash tells
  // them apart.
  const fill = { ...matte, manifest: { ...manifest, matteKey: job.key } }
  registerExportMattes({
    subjectMattes: new Map([
      [storedResultId(job), matte],
      ['other/matte', matte],
    ]),
    objectFills: new Map([
      ['film/fill', fill],
      ['other/fill', fill],
    ]),
  })
  const { subjectMattes, objectFills } = exportMattesOf([{ fps: 30, items: [clip] }])
  expect([...subjectMattes.keys(), ...objectFills.keys()]).toEqual([storedResultId(job), 'film/fill'])
})
