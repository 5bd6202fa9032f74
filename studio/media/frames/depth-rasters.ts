/*
 * Turns stored depth maps into grey canvases, one for a frame, and keeps the latest. A call goes
 * from the clip to its manifest, from there to a frame number and its chunk, and draws that one
 * frame. Manifests, chunks and canvases have caches of their own in the module, so clips with the
 * same medium and key share them.
 */
import { context2D } from '@/base/canvas-pool'
import { LruCache } from '@/base/lru-cache'
import type { TimelineItem } from '@/document/records'
import { depthJobFor } from '@/document/values/depth'
import { readVisionFile } from '@/storage/workspace/vision-files'
import {
  decodeMatteChunk,
  type MatteManifest,
  matteChunkName,
  matteFrameIndex,
} from '@/storage/workspace/vision-format'

interface DepthRaster {
  manifest: MatteManifest
  canvas: OffscreenCanvas
}

const KEPT_RASTERS = 6
const KEPT_CHUNKS = 3
/** A depth map that is still being made is looked for again after this. */
const MISSING_MS = 1_000

/**
 * A manifest that was found stays for good and is not read again.
 */
const manifests = new Map<string, MatteManifest>()
const missingSince = new Map<string, number>()
const chunks = new LruCache<string, Promise<Uint8Array | null>>({ maxEntries: KEPT_CHUNKS })
const rasters = new LruCache<string, DepthRaster>({ maxEntries: KEPT_RASTERS })

/** The clip's depth at a second of its source, black farthest; null while there is none. The cache keeps the canvas. */
export async function cachedDepthRaster(
  item: TimelineItem,
  fps: number,
  signal: AbortSignal,
  sourceSeconds: number,
): Promise<DepthRaster | null> {
  const job = depthJobFor(item, fps)
  if (!job) return null
  const { mediaId, key } = job
  const manifest = await findManifest(mediaId, key)
  // Checked after each wait. What was read by then stays in the caches for the next call.
  signal.throwIfAborted()
  if (!manifest) return null
  const frame = matteFrameIndex(manifest, sourceSeconds)
  // By frame and not by second, so all moments within one frame get the same canvas.
  const rasterKey = `${mediaId}/${key}/${frame}`
  const known = rasters.get(rasterKey)
  if (known) return known
  // With 30 frames a chunk, frame 32 is in chunk 1, as number 32 - 30 = 2.
  const chunk = Math.floor(frame / manifest.chunkFrames)
  const depths = await readChunk(mediaId, key, chunk)
  signal.throwIfAborted()
  if (!depths) return null
  const raster = { manifest, canvas: drawDepths(depths, manifest, frame - chunk * manifest.chunkFrames) }
  rasters.set(rasterKey, raster)
  return raster
}

async function findManifest(mediaId: string, key: string): Promise<MatteManifest | null> {
  const path = `${mediaId}/${key}`
  const known = manifests.get(path)
  if (known) return known
  // A path that was never missed counts as missed endlessly long ago, so it is looked up at once.
  if (performance.now() - (missingSince.get(path) ?? Number.NEGATIVE_INFINITY) < MISSING_MS) return null
  const file = await readVisionFile(mediaId, key, 'manifest.json')
  if (!file) {
    missingSince.set(path, performance.now())
    return null
  }
  const manifest: MatteManifest = JSON.parse(await file.text())
  manifests.set(path, manifest)
  return manifest
}

function readChunk(mediaId: string, key: string, index: number): Promise<Uint8Array | null> {
  const path = `${mediaId}/${key}/${index}`
  const known = chunks.get(path)
  if (known) return known
  const read = async () => {
    const file = await readVisionFile(mediaId, key, matteChunkName(index))
    return file && decodeMatteChunk(new Uint8Array(await file.arrayBuffer()))
  }
  const reading = read()
  chunks.set(path, reading)
  // A failed read isn't kept, so a later call reads again. The caller still gets the error from
  // the promise itself.
  reading.catch(() => chunks.delete(path))
  return reading
}

/** One byte a pixel. */
function drawDepths(depths: Uint8Array, { width, height }: MatteManifest, frame: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas)
  const picture = context.createImageData(width, height)
  // Frames lie one behind the other, and `frame` counts from the start of the chunk. Bytes beyond
  // the end are drawn as 0, the farthest.
  const first = frame * width * height
  for (let pixel = 0; pixel < width * height; pixel++) {
    const depth = depths[first + pixel] ?? 0
    picture.data.set([depth, depth, depth, 255], pixel * 4)
  }
  context.putImageData(picture, 0, 0)
  return canvas
}
