/*
 * Holds the stored mattes and object fills for an export and turns a moment of them into a canvas.
 * Results are registered first and stay compressed; drawing picks the frame, unpacks the chunk
 * that contains it and caches both the chunk and the finished canvas. Subject mattes are drawn
 * synchronously with a caller's pixel writer, object fills asynchronously as stored RGBA. For a
 * worker, the results its timelines use are gathered into maps of their own.
 */
import { gunzipSync } from 'fflate'
import { context2D } from '@/base/canvas-pool'
import { lookUp } from '@/base/known-entries'
import { LruCache } from '@/base/lru-cache'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import type { TimelineItem, VisionJob } from '@/document/records'
import {
  decodeMatteChunk,
  type MatteManifest,
  matteFrameIndex,
  storedResultId,
} from '@/storage/workspace/vision-format'
import type { StoredMatte, StoredMattes } from '../records'

const MAX_CANVASES = 6
/**
 * Counted in chunks, each unpacked to as many as `chunkFrames` frames, so a larger number costs
 * far more memory than one more canvas.
 */
const MAX_CHUNKS = 3

type MattePicture = { canvas: OffscreenCanvas; manifest: MatteManifest }

const subjectMattes = new Map<string, StoredMatte>()
const objectFills = new Map<string, StoredMatte>()

const matteCanvases = new LruCache<string, OffscreenCanvas>({ maxEntries: MAX_CANVASES })
const matteChunks = new LruCache<string, Uint8Array>({ maxEntries: MAX_CHUNKS })
const fillCanvases = new LruCache<string, OffscreenCanvas>({ maxEntries: MAX_CANVASES })
/**
 * Holds promises rather than bytes, so that calls which come during a load can join it.
 */
const fillChunks = new LruCache<string, Promise<Uint8Array>>({ maxEntries: MAX_CHUNKS })

/** Adds stored results: in a worker those of its render, on the page each one when it is ready. */
export function registerExportMattes(mattes: {
  subjectMattes?: StoredMattes
  objectFills?: StoredMattes
}): void {
  for (const [key, matte] of mattes.subjectMattes ?? []) subjectMattes.set(key, matte)
  for (const [key, fill] of mattes.objectFills ?? []) objectFills.set(key, fill)
}

export function clearExportMattes(): void {
  // The caches are keyed by the ids of the results, so they have to go together with them.
  for (const held of [subjectMattes, objectFills, matteCanvases, matteChunks, fillCanvases, fillChunks])
    held.clear()
}

export function currentExportMattes(): { subjectMattes: StoredMattes; objectFills: StoredMattes } {
  // These are the live maps, not copies: later registrations and clearing show up in them.
  return { subjectMattes, objectFills }
}

/** What a worker needs to draw these items. */
export function exportMattesOf(timelines: readonly { fps: number; items: readonly TimelineItem[] }[]): {
  subjectMattes: StoredMattes
  objectFills: StoredMattes
} {
  // Clips that share a result end up with one entry, as the maps are keyed by its id.
  const used = { subjectMattes: new Map<string, StoredMatte>(), objectFills: new Map<string, StoredMatte>() }
  for (const { fps, items } of timelines) {
    for (const item of items) {
      const job = segmentationJobFor(item, fps)
      if (!job) continue
      const matteId = storedResultId(job)
      // A matte that is not registered is passed over; the fill is looked for all the same.
      const matte = subjectMattes.get(matteId)
      if (matte) used.subjectMattes.set(matteId, matte)
      const fillId = objectFillOf(job)
      if (fillId !== undefined) used.objectFills.set(fillId, lookUp(objectFills, fillId))
    }
  }
  return used
}

/** The id of what was painted over the object that this work cut out. */
export function objectFillOf({ mediaId, key }: Pick<VisionJob, 'mediaId' | 'key'>): string | undefined {
  for (const [id, { manifest }] of objectFills) {
    // The slash matters: without it, media `film` would also match a fill of `film2`. The first
    // match in order of registration wins.
    if (manifest.matteKey === key && id.startsWith(`${mediaId}/`)) return id
  }
}

/**
 * A moment of a subject matte as a picture; the cache keeps the canvas. `writePixel` makes a pixel of its alpha, and
 * `variant` names what it makes. Null without a stored result.
 */
export function subjectMatteCanvas(
  matteId: string,
  seconds: number,
  variant: string,
  writePixel: (pixels: Uint8ClampedArray, offset: number, alpha: number) => void,
): MattePicture | null {
  const matte = subjectMattes.get(matteId)
  if (!matte) return null
  const { manifest, chunks } = matte
  const { chunkFrames } = manifest
  const index = matteFrameIndex(manifest, seconds)
  // The look is part of this key but not of the chunk's, so several looks of one frame share the
  // unpacked bytes.
  const canvasKey = `${matteId}:${index}:${variant}`
  const kept = matteCanvases.get(canvasKey)
  // Callers with the same key get the same canvas, so painting on it would change the picture for
  // the others.
  if (kept) return { canvas: kept, manifest }

  const chunkIndex = Math.floor(index / chunkFrames)
  const chunkKey = `${matteId}:${chunkIndex}`
  const chunk = matteChunks.get(chunkKey) ?? gunzipSync(chunks[chunkIndex]!)
  matteChunks.set(chunkKey, chunk)
  const size = manifest.width * manifest.height
  // With chunks of 30 frames, frame 35 lies in chunk 1 at frame 5; at 4 by 2 pixels and a byte
  // each it starts at byte 40.
  const start = (index % chunkFrames) * size
  const canvas = pictureOf(manifest, (pixels) => {
    // `writePixel` gets the offset of the pixel's red byte. What it leaves unwritten stays
    // transparent black.
    for (let pixel = 0; pixel < size; pixel++) writePixel(pixels, pixel * 4, chunk[start + pixel]!)
  })
  matteCanvases.set(canvasKey, canvas)
  return { canvas, manifest }
}

/** A moment of what was painted over an object; the cache keeps the canvas. */
export async function objectFillFrameCanvas(fillId: string, seconds: number): Promise<MattePicture | null> {
  const fill = objectFills.get(fillId)
  if (!fill) return null
  const { manifest, chunks } = fill
  const { width, height, chunkFrames } = manifest
  const index = matteFrameIndex(manifest, seconds)
  const canvasKey = `${fillId}:${index}`
  const kept = fillCanvases.get(canvasKey)
  if (kept) return { canvas: kept, manifest }

  const chunk = await loadFillChunk(fillId, Math.floor(index / chunkFrames), chunks)
  // Four bytes a pixel here, against one in a subject matte.
  const size = width * height * 4
  const start = (index % chunkFrames) * size
  // `subarray` is only a view of the cached chunk; `set` copies the frame into the picture.
  const canvas = pictureOf(manifest, (pixels) => pixels.set(chunk.subarray(start, start + size)))
  fillCanvases.set(canvasKey, canvas)
  return { canvas, manifest }
}

/** Loads are shared; a failed one is forgotten. */
function loadFillChunk(fillId: string, index: number, chunks: readonly Uint8Array[]): Promise<Uint8Array> {
  const key = `${fillId}:${index}`
  const known = fillChunks.get(key)
  if (known) return known
  const load = decodeMatteChunk(chunks[index]!)
  // Stored before anything is awaited, so a second call for the chunk finds it.
  fillChunks.set(key, load)
  // Without this, a rejected promise would answer later calls for the chunk as well. The caller
  // still sees the failure, because `load` itself is returned.
  load.catch(() => fillChunks.delete(key))
  return load
}

function pictureOf(
  { width, height }: MatteManifest,
  write: (pixels: Uint8ClampedArray) => void,
): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const picture = new ImageData(width, height)
  write(picture.data)
  context2D(canvas).putImageData(picture, 0, 0)
  return canvas
}
