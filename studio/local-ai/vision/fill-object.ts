/*
 * Takes an object out of a clip by making a patch: the crop around it, with its place painted over
 * and all else transparent. fillObject reads the mattes, lays out the crop, decodes the frames,
 * fills from other frames, then finishes and writes them one by one. The same FillFrame objects
 * are changed in place on the way: hole starts as 1 for covered, and after fillFromOtherFrames 1
 * means found and 2 still unknown. Frames can lend to one another, so all are decoded before the
 * filling starts.
 */
import type { Size } from '@/base/geometry'
import { newReason, TextError } from '@/base/text-error'
import { readMatteChunk } from '@/media/frames/stored-mattes'
import type { StoredMatte } from '@/media/records'
import type { MatteManifest } from '@/storage/workspace/vision-format'
import { type ClipFrames, frameTimes, openClipFrames } from './clip-frames'
import { type FillFrame, fillFromOtherFrames } from './fill-from-frames'
import { type FillLayout, fillLayout, HOLE_MARGIN, holeFromMatte, matteBounds, widen } from './fill-hole'
import { fillHoles } from './fill-pyramid'
import { CHUNK_FRAMES, ResultChunks } from './result-chunks'
import { assertWanted, sendChunk, type VisionTask } from './work-messages'

export interface FillRequest {
  file: Blob
  matteKey: string
  matte: StoredMatte
}

const REPORT_EVERY_FRAMES = 10

/** Paints the place of an object from the frames that show what is behind it, and the rest from around it. */
export async function fillObject({ file, matteKey, matte }: FillRequest, task: VisionTask): Promise<void> {
  const { manifest } = matte
  const mattes = await readMatteFrames(matte)
  if (mattes.length === 0) throw new TextError(newReason('errors.eraseNothing'))
  const bounds = matteBounds(mattes, manifest)
  // Mattes may exist and still hold no value high enough to count as the object, which ends the
  // same way as having none.
  if (!bounds) throw new TextError(newReason('errors.eraseNothing'))
  const source = { width: manifest.sourceWidth, height: manifest.sourceHeight }
  const layout = fillLayout(bounds, manifest, source, mattes.length)
  const frames = await decodeFillFrames(file, manifest, mattes, layout, task)
  const filledShare = fillFromOtherFrames(frames, layout.crop)
  await writeFillChunks(frames, layout.crop, task)
  const { frame, crop } = layout
  // The rect gives the crop as shares of the decoded frame, so it holds at any size of picture: a
  // crop starting at 480 of 1920 is stored as 0.25.
  task.answer({
    type: 'result',
    filledShare,
    manifest: {
      version: 1,
      matteKey,
      start: manifest.start,
      end: manifest.end,
      fps: manifest.fps,
      frames: mattes.length,
      chunkFrames: CHUNK_FRAMES,
      width: crop.width,
      height: crop.height,
      rect: [
        ...([crop.x / frame.width, crop.y / frame.height] as const),
        ...([crop.width / frame.width, crop.height / frame.height] as const),
      ],
      sourceWidth: source.width,
      sourceHeight: source.height,
    },
  })
}

async function readMatteFrames({ manifest, chunks }: StoredMatte): Promise<Uint8Array[]> {
  const size = manifest.width * manifest.height
  const decoded = await Promise.all(chunks.map(readMatteChunk))
  // Frames are counted by the length of the data, and a remainder shorter than a frame is dropped.
  // The frames are views into their chunk, not copies.
  return decoded.flatMap((chunk) =>
    Array.from({ length: Math.floor(chunk.length / size) }, (_, frame) =>
      chunk.subarray(frame * size, (frame + 1) * size),
    ),
  )
}

async function decodeFillFrames(
  file: Blob,
  manifest: MatteManifest,
  mattes: readonly Uint8Array[],
  layout: FillLayout,
  task: VisionTask,
): Promise<FillFrame[]> {
  const clip: ClipFrames = await openClipFrames(file)
  const frames: FillFrame[] = []
  try {
    const seconds = frameTimes(manifest, 0, mattes.length)
    for await (const pixels of clip.read(seconds, layout.frame, layout.crop)) {
      // Ties a picture to its matte by position alone, so pictures must arrive in the order of the
      // times asked for.
      const index = frames.length
      frames.push({
        pixels: new Uint8ClampedArray(pixels),
        hole: holeFromMatte(mattes[index]!, manifest, layout),
      })
      // Decoding is the first half of the progress and writing the second: of 100 frames, the one
      // at index 90 reports 90 of 200, and writing goes on from 100.
      if (index % REPORT_EVERY_FRAMES === 0) {
        task.answer({ type: 'progress', done: index, total: 2 * mattes.length })
      }
      assertWanted(task)
    }
  } finally {
    clip.dispose()
  }
  return frames
}

async function writeFillChunks(frames: readonly FillFrame[], size: Size, task: VisionTask): Promise<void> {
  const chunks = new ResultChunks(frames.length, size.width * size.height * 4, sendChunk(task))
  for (const [index, frame] of frames.entries()) {
    if (frame.hole.includes(2)) fillFromSurroundings(frame, size)
    writeAlpha(frame, size)
    await chunks.add(index, frame.pixels)
    const done = index + 1
    if (done % CHUNK_FRAMES === 0 || done === frames.length) {
      task.answer({ type: 'progress', done: frames.length + done, total: 2 * frames.length })
    }
    assertWanted(task)
  }
}

function fillFromSurroundings({ pixels, hole }: FillFrame, { width, height }: Size): void {
  // A pixel found in another frame counts as known here, so it helps to colour those still
  // missing.
  const weights = Float32Array.from(hole, (state) => (state === 2 ? 0 : 1))
  const colors = Float32Array.from(pixels, (value, at) => value * weights[at >> 2]!)
  fillHoles({ width, height, colors, weights })
  hole.forEach((state, pixel) => {
    // Three channels only; the fourth is left to writeAlpha.
    if (state === 2) pixels.set(colors.subarray(4 * pixel, 4 * pixel + 3), 4 * pixel)
  })
}

/** The patch alone covers the clip, and fades over the margin around the object. */
function writeAlpha({ pixels, hole }: FillFrame, size: Size): void {
  const around = hole.map((state) => (state ? 0 : 1))
  // Ring by ring, what lies outside the hole is widened by 1, 2 and 3 px. A hole pixel at the very
  // edge is in all three and gets an alpha of 64, the next ones 128 and 191, and from the fourth
  // on 255. The border of the crop is not outside, so a hole that touches it does not fade there.
  const rings = Array.from({ length: HOLE_MARGIN }, (_, ring) => widen(around, size, ring + 1))
  hole.forEach((state, pixel) => {
    const faded = rings.reduce((sum, ring) => sum + ring[pixel]!, 0) / (HOLE_MARGIN + 1)
    pixels[4 * pixel + 3] = state ? Math.round(255 * (1 - faded)) : 0
  })
}
