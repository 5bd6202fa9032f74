import { context2D } from '@/base/canvas-pool'
import { LruCache } from '@/base/lru-cache'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import type { TimelineItem } from '@/document/records'
import { depthJobFor } from '@/document/values/depth'
import { currentWorkspace } from '@/storage/session'
import { readVisionFile } from '@/storage/workspace/vision-files'
import {
  decodeMatteChunk,
  fillKeyOf,
  type MatteManifest,
  matteChunkCount,
  matteChunkName,
  matteFrameIndex,
  type ResultPlace,
  storedResultId,
} from '@/storage/workspace/vision-format'
import type { StoredMatte, StoredMattes } from '../records'

interface MattePicture {
  canvas: OffscreenCanvas
  manifest: MatteManifest
}

/** Writes a pixel of the stored byte; fills are stored as whole pixels. */
const LOOKS = {
  alpha: (pixels: Uint8ClampedArray, at: number, value: number) => {
    pixels[at + 3] = value
  },
  grey: (pixels: Uint8ClampedArray, at: number, value: number) => {
    pixels.fill(value, at, at + 3)
    pixels[at + 3] = 255
  },
}

const KEPT_CANVASES = 18
const KEPT_CHUNK_BYTES = 256 * 1024 * 1024
/** One that is still being worked out is looked for again after this. */
const MISSING_MS = 1_000

/** Came with a render or with a call of the engine; the others lie in the workspace. */
const received = new Map<string, StoredMatte>()
const manifests = new Map<string, MatteManifest>()
const missingSince = new Map<string, number>()
const canvases = new LruCache<string, OffscreenCanvas>({ maxEntries: KEPT_CANVASES })
const chunks = new LruCache<string, { bytes: number; frames: Promise<Uint8Array | null> }>({
  maxBytes: KEPT_CHUNK_BYTES,
  sizeOf: ({ bytes }) => bytes,
})
const listeners = new Set<() => void>()

/** The cut-out, what lies behind an erased object, and the depth map that the picture of a clip takes. */
export function mattesOfItem(item: TimelineItem, fps: number): ResultPlace[] {
  const cutOut = segmentationJobFor(item, fps)
  const depth = depthJobFor(item, fps)
  return [
    ...(cutOut ? [cutOut] : []),
    ...(cutOut && item.subjectMatte?.erase ? [fillOfMatte(cutOut)] : []),
    ...(depth ? [depth] : []),
  ].map(({ mediaId, key }) => ({ mediaId, key }))
}

/** What was painted over the object that a matte cuts out. */
export function fillOfMatte({ mediaId, key }: ResultPlace): ResultPlace {
  return { mediaId, key: fillKeyOf(key) }
}

/** For places without a workspace, as workers and the engine. */
export function receiveMattes(mattes: StoredMattes): void {
  for (const [id, matte] of mattes) {
    received.set(id, matte)
    manifests.set(id, matte.manifest)
  }
}

export function forgetMattes(): void {
  for (const held of [received, manifests, missingSince, canvases, chunks]) held.clear()
}

/** Null while there is no whole result. */
export async function readMatteManifest(place: ResultPlace): Promise<MatteManifest | null> {
  const id = storedResultId(place)
  const file = currentWorkspace() ? await readVisionFile(place.mediaId, place.key, 'manifest.json') : null
  if (!file) {
    missingSince.set(id, performance.now())
    return null
  }
  const manifest: MatteManifest = JSON.parse(await file.text())
  manifests.set(id, manifest)
  return manifest
}

/** The whole result, to be read elsewhere; null when a part of it is missing. */
export async function readStoredMatte(place: ResultPlace): Promise<StoredMatte | null> {
  const sent = received.get(storedResultId(place))
  if (sent) return sent
  const manifest = await readMatteManifest(place)
  if (!manifest) return null
  const indexes = Array.from({ length: matteChunkCount(manifest) }, (_, index) => index)
  const files = await Promise.all(indexes.map((index) => findChunk(place, index)))
  const present = files.filter((file) => file !== null)
  return present.length === files.length ? { manifest, chunks: present } : null
}

/** All that is stored of what these timelines show. */
export async function storedMattesOf(
  timelines: readonly { fps: number; items: readonly TimelineItem[] }[],
): Promise<StoredMattes> {
  const places = timelines.flatMap(({ fps, items }) => items.flatMap((item) => mattesOfItem(item, fps)))
  const byId = new Map(places.map((place) => [storedResultId(place), place]))
  const found = await Promise.all(
    [...byId].map(async ([id, place]) => {
      const matte = await readStoredMatte(place)
      return matte ? [[id, matte] as const] : []
    }),
  )
  return new Map(found.flat())
}

/** The result at a second of its source; null while there is none. The cache keeps the canvas. */
export async function matteCanvas(
  place: ResultPlace,
  seconds: number,
  look: keyof typeof LOOKS | 'colors',
): Promise<MattePicture | null> {
  const manifest = await knownManifest(place)
  if (!manifest) return null
  const index = matteFrameIndex(manifest, seconds)
  const canvasKey = `${storedResultId(place)} ${index} ${look}`
  const kept = canvases.get(canvasKey)
  if (kept) return { canvas: kept, manifest }
  const { width, height, chunkFrames } = manifest
  const bytesAPixel = look === 'colors' ? 4 : 1
  const size = width * height * bytesAPixel
  const chunk = await openChunk(place, Math.floor(index / chunkFrames), size * chunkFrames)
  if (!chunk) return null
  const start = (index % chunkFrames) * size
  const picture = new ImageData(width, height)
  if (look === 'colors') picture.data.set(chunk.subarray(start, start + size))
  else for (let at = 0; at < size; at++) LOOKS[look](picture.data, at * 4, chunk[start + at] ?? 0)
  const canvas = new OffscreenCanvas(width, height)
  context2D(canvas).putImageData(picture, 0, 0)
  canvases.set(canvasKey, canvas)
  return { canvas, manifest }
}

export async function hasStoredMatte(place: ResultPlace): Promise<boolean> {
  return (await knownManifest(place)) !== null
}

export async function readMatteChunk(chunk: StoredMatte['chunks'][number]): Promise<Uint8Array> {
  if (typeof chunk !== 'string') return decodeMatteChunk(chunk)
  const response = await fetch(chunk)
  if (!response.ok) throw new Error('A stored matte is unavailable.')
  return decodeMatteChunk(await response.blob())
}

/** Pictures drawn so far may lack the result that is there now. */
export function tellNewMatte(): void {
  missingSince.clear()
  for (const listener of listeners) listener()
}

export function subscribeNewMattes(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

async function knownManifest(place: ResultPlace): Promise<MatteManifest | null> {
  const id = storedResultId(place)
  const known = manifests.get(id)
  if (known) return known
  const isMissing = performance.now() - (missingSince.get(id) ?? Number.NEGATIVE_INFINITY) < MISSING_MS
  return isMissing ? null : readMatteManifest(place)
}

/** Loads are shared; one that failed is tried again. */
function openChunk(place: ResultPlace, index: number, bytes: number): Promise<Uint8Array | null> {
  const key = `${storedResultId(place)} ${index}`
  const known = chunks.get(key)
  if (known) return known.frames
  const read = async () => {
    const chunk = await findChunk(place, index)
    return chunk === null ? null : readMatteChunk(chunk)
  }
  const frames = read()
  chunks.set(key, { bytes, frames })
  frames.then(
    (found) => found ?? chunks.delete(key),
    () => chunks.delete(key),
  )
  return frames
}

async function findChunk(place: ResultPlace, index: number): Promise<StoredMatte['chunks'][number] | null> {
  const sent = received.get(storedResultId(place))
  if (sent) return sent.chunks[index] ?? null
  return readVisionFile(place.mediaId, place.key, matteChunkName(index))
}
