import { LruCache } from '@/base/lru-cache'

/** Sizes and colour spaces whose canvases are kept. */
const MAX_SHAPES = 8

export interface OutputCanvas {
  canvas: OffscreenCanvas
  context: GPUCanvasContext
}

export interface CanvasShape {
  width: number
  height: number
  colorSpace: PredefinedColorSpace
  /** In half floats, for light above display white. */
  light: boolean
}

/** Outside a batch each shape has one canvas, which every result overwrites; inside one, each result its own. */
export class OutputCanvases {
  /** The first canvas of a shape serves outside batches. */
  private readonly byShape = new LruCache<string, (OutputCanvas | undefined)[]>({ maxEntries: MAX_SHAPES })
  private readonly taken = new Map<string, number>()
  private batching = false

  constructor(
    private readonly configure: (canvas: OffscreenCanvas, shape: CanvasShape) => GPUCanvasContext | null,
  ) {}

  get isBatching(): boolean {
    return this.batching
  }

  setBatching(on: boolean): void {
    this.batching = on
    this.taken.clear()
  }

  take(shape: CanvasShape): OutputCanvas | null {
    const key = `${shape.width}x${shape.height} ${shape.colorSpace} ${shape.light}`
    let canvases = this.byShape.get(key)
    if (!canvases) {
      canvases = []
      this.byShape.set(key, canvases)
    }
    const index = this.batching ? (this.taken.get(key) ?? 0) + 1 : 0
    if (this.batching) this.taken.set(key, index)
    const output = canvases[index] ?? this.make(shape)
    if (output) canvases[index] = output
    return output
  }

  clear(): void {
    this.byShape.clear()
    this.setBatching(false)
  }

  private make(shape: CanvasShape): OutputCanvas | null {
    const canvas = new OffscreenCanvas(shape.width, shape.height)
    const context = this.configure(canvas, shape)
    return context && { canvas, context }
  }
}
