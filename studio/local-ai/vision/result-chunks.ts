/*
 * Describes a matte result and collects its frames into encoded chunks. Frames may arrive in mixed
 * order; each is copied into the buffer of its chunk, and the last one missing triggers encoding
 * and writing.
 */
import type { Size } from '@/base/geometry'
import { lengthInFrames } from '@/base/seconds-to-frames'
import { encodeMatteChunk, type MatteManifest } from '@/storage/workspace/vision-format'

export const CHUNK_FRAMES = 30

/** Of a result with frames of this size. */
export function resultManifest(
  { start, end, fps }: { start: number; end: number; fps: number },
  source: Size,
  { width, height }: Size,
): MatteManifest {
  return {
    version: 1,
    start,
    end,
    fps,
    frames: lengthInFrames(end - start, fps),
    chunkFrames: CHUNK_FRAMES,
    width,
    height,
    sourceWidth: source.width,
    sourceHeight: source.height,
  }
}

type WriteChunk = (chunk: number, bytes: Uint8Array<ArrayBuffer>) => void

/** Gathers the frames of a result, in whatever order they are worked, and hands each chunk over once it is whole. */
export class ResultChunks {
  private readonly open = new Map<number, { frames: Uint8Array; missing: number }>()

  constructor(
    private readonly total: number,
    private readonly frameBytes: number,
    private readonly write: WriteChunk,
  ) {}

  /**
   * The bytes are copied before anything is awaited, so the caller may reuse its buffer at once.
   * Each frame must come exactly once, as arrivals are counted, not told apart.
   */
  async add(frame: number, bytes: Uint8Array | Uint8ClampedArray): Promise<void> {
    const chunk = Math.floor(frame / CHUNK_FRAMES)
    const first = chunk * CHUNK_FRAMES
    // The last chunk may be shorter: of 70 frames, chunk 2 holds 10.
    const gathered = this.open.get(chunk) ?? this.openChunk(chunk, Math.min(CHUNK_FRAMES, this.total - first))
    gathered.frames.set(bytes, (frame - first) * this.frameBytes)
    gathered.missing--
    if (gathered.missing > 0) return
    // Dropped before the encoding, which frees the entry early. Chunks may thus be written out of
    // order.
    this.open.delete(chunk)
    this.write(chunk, await encodeMatteChunk(gathered.frames))
  }

  private openChunk(chunk: number, count: number) {
    const opened = { frames: new Uint8Array(count * this.frameBytes), missing: count }
    this.open.set(chunk, opened)
    return opened
  }
}
