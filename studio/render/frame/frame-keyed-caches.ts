import type { Size } from '@/base/geometry'

/** Where the playhead is and which way it plays: above 0 forward, below 0 backward, 0 when it stands. */
export interface EvictionHint {
  currentFrame: number
  direction: number
}

/** Rendered frames of a preview, which it owns and closes. */
export class FrameBitmapCache {
  private readonly frames = new Map<number, ImageBitmap>()
  private hint: EvictionHint | null = null
  private frameSize: Size = { width: 0, height: 0 }

  constructor(
    private readonly maxFrames: number,
    readonly budgetBytes: number,
  ) {}

  get size(): number {
    return this.frames.size
  }

  get bytes(): number {
    return this.frames.size * this.bytesPerFrame
  }

  setEvictionHint(hint: EvictionHint): void {
    this.hint = hint
  }

  /** Another size makes all frames useless; true when it is another. */
  setDimensions(width: number, height: number): boolean {
    if (this.frameSize.width === width && this.frameSize.height === height) return false
    this.clear()
    this.frameSize = { width, height }
    return true
  }

  has(frame: number): boolean {
    return this.frames.has(frame)
  }

  get(frame: number): ImageBitmap | undefined {
    return touch(this.frames, frame)
  }

  /** A frame that is there already stays. */
  put(frame: number, bitmap: ImageBitmap): void {
    if (this.frames.has(frame)) {
      bitmap.close()
      return
    }
    while (this.frames.size > 0 && this.isFull()) this.drop(evictionVictim(this.frames, this.hint))
    this.frames.set(frame, bitmap)
  }

  deleteMatching(matches: (frame: number) => boolean): void {
    for (const frame of [...this.frames.keys()]) if (matches(frame)) this.drop(frame)
  }

  clear(): void {
    this.deleteMatching(() => true)
  }

  private get bytesPerFrame(): number {
    return this.frameSize.width * this.frameSize.height * 4
  }

  private isFull(): boolean {
    return this.frames.size >= this.maxFrames || this.bytes + this.bytesPerFrame > this.budgetBytes
  }

  private drop(frame: number): void {
    this.frames.get(frame)?.close()
    this.frames.delete(frame)
  }
}

/** The frame longest unused, of those behind the playhead if there are any. */
export function evictionVictim(frames: ReadonlyMap<number, unknown>, hint: EvictionHint | null): number {
  const keys = [...frames.keys()]
  const isBehind = (frame: number) => hint !== null && (frame - hint.currentFrame) * hint.direction < 0
  return keys.find(isBehind) ?? keys[0]!
}

function touch<Value>(frames: Map<number, Value>, frame: number): Value | undefined {
  const value = frames.get(frame)
  if (value === undefined) return undefined
  frames.delete(frame)
  frames.set(frame, value)
  return value
}
