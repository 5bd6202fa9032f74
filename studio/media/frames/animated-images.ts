/*
 * Decodes animated pictures into bitmaps and keeps them by media id. A request looks in the memory
 * cache, then among the running requests, then in the workspace's records, and decodes the file
 * only when all three have nothing. The result enters the cache, goes to the listeners and, if it
 * was newly decoded and isn't too large, is saved a little later. Forgetting a medium empties the
 * first two places and aborts its request, which then closes its frames instead of publishing
 * them.
 */
import { scheduleBackgroundWork } from '@/base/background-work'
import { context2D } from '@/base/canvas-pool'
import { wrap } from '@/base/clamp'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { onMediaImported } from '@/storage/library/post-import'
import type { GifFramesRecord } from '@/storage/records'
import { deleteGifFrames, readGifFrames, saveGifFrames } from '@/storage/workspace/gif-frame-records'
import type { AnimatedImageFrames } from '../records'

type FramesListener = (frames: AnimatedImageFrames) => void
type OnProgress = (percent: number) => void

/**
 * Limits the whole cache, and through `fitInMemory` a single animation as well.
 */
const MAX_BYTES = 512 * 1024 * 1024
/** Reading more pictures back from disk would take longer than decoding the file again. */
const MAX_STORED_BYTES = 64 * 1024 * 1024
/** Browsers show frames that are meant to last shorter than this for longer, and so files rely on it. */
const SHORTEST_FRAME_MS = 10
const UNTIMED_FRAME_MS = 100
const WARM_DELAY_MS = 600
const SAVE_DELAY_MS = 1_000

const log = createLogger('AnimatedImages')

/** A picture that is still on screen may leave the cache, so its bitmaps end with their last user. */
const framesByMedia = new LruCache<string, AnimatedImageFrames>({
  maxBytes: MAX_BYTES,
  sizeOf: ({ sizeBytes }) => sizeBytes,
})
/**
 * The controller also identifies a request, so that an outdated one doesn't remove its successor.
 */
const pendingRequests = new Map<string, { promise: Promise<AnimatedImageFrames>; abort: AbortController }>()
const listenersByMedia = new Map<string, Set<FramesListener>>()

/** The decoded frames of animated pictures, by media id. */
export const gifFrameCache = {
  getGifFrames: (mediaId: string, src: string, onProgress?: OnProgress): Promise<AnimatedImageFrames> =>
    getFrames(mediaId, src, 'image/gif', onProgress),
  getWebpFrames: (mediaId: string, src: string, onProgress?: OnProgress): Promise<AnimatedImageFrames> =>
    getFrames(mediaId, src, 'image/webp', onProgress),
  getPngFrames: (mediaId: string, src: string, onProgress?: OnProgress): Promise<AnimatedImageFrames> =>
    getFrames(mediaId, src, 'image/apng', onProgress),

  /** The animation starts again after its last frame. */
  getFrameAtTime(
    { frames, cumulativeDelays, totalDuration }: AnimatedImageFrames,
    milliseconds: number,
  ): { frame: ImageBitmap } {
    const time = totalDuration > 0 ? wrap(milliseconds, totalDuration) : 0
    // The delays are the ends of the frames: with 200, 400 and 600, a time of 200 gives index 1.
    // If no end lies behind the time, the index is -1 and `at` takes the last frame.
    const index = cumulativeDelays.findIndex((end) => time < end)
    return { frame: frames.at(index)! }
  },

  /** The listener gets the frames whenever they change. */
  subscribe(mediaId: string, listener: FramesListener): () => void {
    const listeners = listenersByMedia.get(mediaId) ?? new Set()
    listenersByMedia.set(mediaId, listeners.add(listener))
    return () => {
      listeners.delete(listener)
      // An unsubscribe that is called twice may meet a newer set under the same id, which must
      // stay.
      if (listeners.size === 0 && listenersByMedia.get(mediaId) === listeners)
        listenersByMedia.delete(mediaId)
    }
  },

  /** What is on screen keeps its pictures until it asks for those of another file. */
  async clearMedia(mediaId: string): Promise<void> {
    // The bitmaps are not closed here, since a view may still draw them. A save that hasn't
    // started yet finds the cache entry gone and does nothing.
    forget(mediaId)
    await deleteGifFrames(mediaId)
  },
  /** Frees the memory of a project that is left. */
  release(mediaIds: readonly string[]): void {
    // Unlike `clearMedia`, this closes the bitmaps, so nothing may draw them afterwards. The
    // stored record stays for the next visit.
    for (const mediaId of mediaIds) for (const frame of forget(mediaId)?.frames ?? []) frame.close()
  },
}

function forget(mediaId: string): AnimatedImageFrames | undefined {
  // Everyone who shares the request gets this rejection.
  pendingRequests.get(mediaId)?.abort.abort(new DOMException('Aborted', 'AbortError'))
  pendingRequests.delete(mediaId)
  const known = framesByMedia.get(mediaId)
  framesByMedia.delete(mediaId)
  return known
}

/** A new GIF is ready before it is first shown. */
export function warmImportedAnimations(): void {
  onMediaImported((media, file) => {
    if (media.mimeType !== 'image/gif') return
    const warm = async () => {
      const url = URL.createObjectURL(file)
      try {
        // The address must last until the file has been read, so it is revoked only after the
        // frames are there or have failed.
        await gifFrameCache.getGifFrames(media.id, url)
      } finally {
        URL.revokeObjectURL(url)
      }
    }
    scheduleBackgroundWork(warm, { priority: 'warm', delayMs: WARM_DELAY_MS })
  })
}

/** Callers at the same time share one extraction. */
function getFrames(
  mediaId: string,
  src: string,
  mimeType: string,
  onProgress?: OnProgress,
): Promise<AnimatedImageFrames> {
  const known = framesByMedia.get(mediaId)
  if (known) return Promise.resolve(known)
  const running = pendingRequests.get(mediaId)
  // A caller that joins gets no progress: its `onProgress` and `src` go unused.
  if (running) return running.promise
  const abort = new AbortController()
  const load = async () => {
    const stored = await loadStoredFrames(mediaId)
    const frames = stored ?? (await extractFrames(src, mimeType, abort.signal, onProgress))
    // Reading the record doesn't watch the signal, and an abort may also come during the last
    // frame. Without this check, a cleared medium would return to the cache.
    if (abort.signal.aborted) {
      for (const frame of frames.frames) frame.close()
      throw abort.signal.reason
    }
    // Set before the listeners run, so that one that asks the cache finds these frames.
    framesByMedia.set(mediaId, frames)
    for (const listener of listenersByMedia.get(mediaId) ?? []) listener(frames)
    if (!stored) storeLater(mediaId, frames)
    return frames
  }
  const promise = load().finally(() => {
    // After `forget`, a newer request may stand under this id; only the own entry is removed.
    if (pendingRequests.get(mediaId)?.abort === abort) pendingRequests.delete(mediaId)
  })
  pendingRequests.set(mediaId, { promise, abort })
  return promise
}

async function loadStoredFrames(mediaId: string): Promise<AnimatedImageFrames | null> {
  try {
    const stored = await readGifFrames(mediaId)
    if (!stored || stored.frames.length === 0) return null
    const { width, height, durations } = stored
    const frames = await Promise.all(stored.frames.map((frame) => createImageBitmap(frame)))
    return describeFrames(frames, durations, width, height)
  } catch (error) {
    log.warn('Failed to load GIF frames from IndexedDB:', error)
    // A record that can't be read counts as missing, and the file is decoded again.
    return null
  }
}

async function extractFrames(
  src: string,
  mimeType: string,
  signal: AbortSignal,
  onProgress?: OnProgress,
): Promise<AnimatedImageFrames> {
  // A blob that the registry knows needs no fetch.
  const file = ObjectUrlRegistry.blobOf(src) ?? (await (await fetch(src, { signal })).blob())
  // The type of the file itself wins over the one that the caller's method implies.
  const decoder = new ImageDecoder({ data: file.stream(), type: decoderTypeOf(file.type || mimeType) })
  const frames: ImageBitmap[] = []
  const durations: number[] = []
  try {
    // While data still arrives, the frame count may grow; only now is it final.
    await decoder.completed
    const frameCount = decoder.tracks.selectedTrack!.frameCount
    const size = { width: 0, height: 0 }
    for (let frameIndex = 0; frameIndex < frameCount; frameIndex++) {
      signal.throwIfAborted()
      const { image } = await decoder.decode({ frameIndex })
      // The size of the picture itself, even when the bitmaps are made smaller.
      size.width = image.displayWidth
      size.height = image.displayHeight
      frames.push(await createImageBitmap(image, fitInMemory(size, frameCount)))
      durations.push(frameDuration(image.duration))
      // The bitmap is a copy, so the decoder's picture can free its memory before the next one is
      // decoded.
      image.close()
      onProgress?.(((frameIndex + 1) / frameCount) * 100)
    }
    return describeFrames(frames, durations, size.width, size.height)
  } catch (error) {
    // Frames decoded before the failure have no other owner.
    for (const frame of frames) frame.close()
    throw error
  } finally {
    decoder.close()
  }
}

function describeFrames(
  frames: ImageBitmap[],
  durations: number[],
  width: number,
  height: number,
): AnimatedImageFrames {
  let totalDuration = 0
  // Three frames of 200 ms give 200, 400 and 600.
  const cumulativeDelays = durations.map((duration) => {
    totalDuration += duration
    return totalDuration
  })
  // Four bytes per pixel, counted from the bitmaps, so reduced frames weigh what they really take.
  const sizeBytes = frames.reduce((bytes, frame) => bytes + frame.width * frame.height * 4, 0)
  return { frames, durations, cumulativeDelays, totalDuration, width, height, sizeBytes, isComplete: true }
}

/** A long animation in a large size would not fit; its frames then are smaller than the picture. */
function fitInMemory(size: { width: number; height: number }, frameCount: number): ImageBitmapOptions {
  // The root spreads the reduction over both sides. 100 frames of 2000 × 2000 would take 1.6
  // billion bytes; the scale is about 0.579, and rounding down to 1158 × 1158 stays within the
  // limit.
  const scale = Math.sqrt(MAX_BYTES / (size.width * size.height * 4 * frameCount))
  if (scale >= 1) return {}
  const [resizeWidth, resizeHeight] = [size.width, size.height].map((side) =>
    Math.max(1, Math.floor(side * scale)),
  )
  return { resizeWidth, resizeHeight, resizeQuality: 'medium' }
}

/** The next start of the studio then finds them. */
function storeLater(mediaId: string, animation: AnimatedImageFrames): void {
  if (animation.sizeBytes > MAX_STORED_BYTES) return
  const store = async () => {
    // Until this runs, the frames may have been cleared, released or replaced; closed bitmaps
    // could not be drawn.
    if (framesByMedia.get(mediaId) !== animation) return
    const { durations, totalDuration, width, height, frames } = animation
    const record: GifFramesRecord = {
      id: mediaId,
      mediaId,
      durations,
      totalDuration,
      width,
      height,
      frameCount: frames.length,
      createdAt: Date.now(),
      frames: await Promise.all(frames.map(encodeFrame)),
    }
    await saveGifFrames(record)
  }
  scheduleBackgroundWork(store, { priority: 'heavy', delayMs: SAVE_DELAY_MS })
}

function encodeFrame(frame: ImageBitmap): Promise<Blob> {
  // Each frame has a canvas of its own, because all of them are encoded at the same time.
  const canvas = new OffscreenCanvas(frame.width, frame.height)
  context2D(canvas).drawImage(frame, 0, 0)
  return canvas.convertToBlob({ type: 'image/png' })
}

function frameDuration(microseconds: number | null): number {
  const milliseconds = (microseconds ?? 0) / 1000
  // 200,000 µs become 200 ms. A missing duration, 0 and exactly 10 ms all become 100 ms.
  return milliseconds > SHORTEST_FRAME_MS ? milliseconds : UNTIMED_FRAME_MS
}

/** The decoder knows animated PNG under the name of the plain one. */
function decoderTypeOf(mimeType: string): string {
  return mimeType === 'image/apng' ? 'image/png' : mimeType
}
