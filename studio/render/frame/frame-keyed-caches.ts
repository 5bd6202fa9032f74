import type { Size } from '@/base/geometry'
import { createFrameTexture } from '@/gpu/frame-textures'
import { copySourceToTexture } from '@/gpu/source-upload'

/** Where the playhead is and which way it plays: above 0 forward, below 0 backward, 0 when it stands. */
export interface EvictionHint {
  currentFrame: number
  direction: number
}

const BYTES_WITHOUT_MEMORY_REPORT = 500_000_000
const MAX_TEXTURE_BYTES = 1_000_000_000
const MEMORY_SHARE = 1 / 8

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

/** The same on the GPU. */
export class GpuFrameTextureCache {
  private readonly frames = new Map<number, GPUTexture>()
  private hint: EvictionHint | null = null
  private bound: { device: GPUDevice; size: Size; maxFrames: number } | null = null

  constructor(private readonly configuredMaxFrames: number) {}

  get size(): number {
    return this.frames.size
  }

  get maxFrames(): number {
    return this.bound?.maxFrames ?? Math.max(1, this.configuredMaxFrames)
  }

  setEvictionHint(hint: EvictionHint): void {
    this.hint = hint
  }

  setDevice(device: GPUDevice, width: number, height: number): void {
    const { bound } = this
    if (bound?.device === device && bound.size.width === width && bound.size.height === height) return
    this.clear()
    const fitting = Math.floor(textureBudget() / (width * height * 4))
    const maxFrames = Math.max(1, Math.min(this.configuredMaxFrames, fitting))
    this.bound = { device, size: { width, height }, maxFrames }
  }

  has(frame: number): boolean {
    return this.frames.has(frame)
  }

  get(frame: number): GPUTexture | undefined {
    return touch(this.frames, frame)
  }

  /** Null when the GPU can't take it: upload it when it is drawn. */
  put(frame: number, source: CanvasImageSource): GPUTexture | null {
    const known = this.get(frame)
    if (known || !this.bound) return known ?? null
    const { device, size, maxFrames } = this.bound
    if (size.width < 2 || size.height < 2) return null
    if (this.frames.size >= maxFrames) this.drop(evictionVictim(this.frames, this.hint))
    const texture = createFrameTexture(device, 'cached-frame', size, 'rgba8unorm')
    try {
      copySourceToTexture(device, source, texture, { premultiplied: true })
    } catch {
      texture.destroy()
      return null
    }
    this.frames.set(frame, texture)
    return texture
  }

  deleteMatching(matches: (frame: number) => boolean): void {
    for (const frame of [...this.frames.keys()]) if (matches(frame)) this.drop(frame)
  }

  clear(): void {
    this.deleteMatching(() => true)
  }

  private drop(frame: number): void {
    this.frames.get(frame)?.destroy()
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

/** An eighth of the device's memory. */
function textureBudget(): number {
  const { deviceMemory } = navigator as Navigator & { deviceMemory?: number }
  if (deviceMemory === undefined) return BYTES_WITHOUT_MEMORY_REPORT
  return Math.min(deviceMemory * MEMORY_SHARE * 1_000_000_000, MAX_TEXTURE_BYTES)
}
