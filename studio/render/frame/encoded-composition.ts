/*
 * Collects the layers of a frame as GPU textures and composites them together onto a 2D canvas.
 * `fill` and `add` append to the stack in the order of the calls, and `drawOnto` paints the colour
 * from `fillBehind` first and the stack over it. The textures are read only then, so `release` has
 * to come after `drawOnto`.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import type { RgbaUnit } from '@/base/color'
import type { BlendMode } from '@/document/records'
import {
  type CompositeLayer,
  type CompositorPipeline,
  compositorLayerDefaults,
} from '@/gpu/compositing/layer-compositor'
import { clearTexture } from '@/gpu/frame-textures'
import { copyCanvasInTurn } from '@/gpu/source-upload'
import { drawGpuCanvas } from '../layers/composite-canvas'
import type { LayerResult, RenderContext } from '../records'
import { colorOnSurface, fillCanvas, type LayerComposition, releaseLayerResult } from './layer-composition'

/** Layers mix in the encoding of the canvas, with all blend modes; for projects that blend in `srgb`. */
export class EncodedComposition implements LayerComposition {
  private readonly layers: CompositeLayer[] = []
  /** The textures of the layers, which are read when the stack is drawn. */
  private readonly held: LayerResult[] = []
  private behind: RgbaUnit | null = null

  constructor(
    private readonly compositor: CompositorPipeline,
    private readonly rctx: RenderContext,
    private readonly frame: number,
  ) {}

  fill(color: RgbaUnit): void {
    const texture = this.takeTexture()
    const { colorSpace } = this.rctx.canvasSettings
    clearTexture(this.compositor.getDevice(), texture, [...colorOnSurface(color, colorSpace)])
    this.addLayer({ textureView: texture.createView() })
  }

  /**
   * Has to be awaited before the next call: uploads pause it, and the entries of two layers would
   * mix in the stack.
   */
  async add(result: LayerResult): Promise<void> {
    const { source, gpuTexture, sides, glow, cut, blendMode, opacity } = result
    // Held before the first upload, so that `release` finds it even if one fails. The pool
    // canvases are left out because they go back below, and would otherwise be returned twice.
    this.held.push({ ...result, poolCanvases: [] })
    try {
      // The cut goes in first and takes its shape out of what lies below; the picture is then
      // added into that hole with `alpha-add`.
      if (cut) this.addLayer({ textureView: await this.upload(cut) }, 'silhouette-alpha')
      if (sides) this.addLayer({ sides })
      else if (gpuTexture) this.addLayer({ textureView: gpuTexture.createView() }, blendMode, opacity)
      else if (source)
        this.addLayer({ textureView: await this.upload(source) }, cut ? 'alpha-add' : blendMode)
      if (glow) this.addLayer({ textureView: await this.upload(glow) }, 'linear-dodge')
    } finally {
      for (const canvas of result.poolCanvases) this.rctx.canvasPool.release(canvas)
    }
  }

  fillBehind(color: RgbaUnit): void {
    this.behind = color
  }

  async drawOnto(target: Canvas2D): Promise<void> {
    const { width, height, colorSpace } = this.rctx.canvasSettings
    if (this.behind) fillCanvas(target, this.behind)
    // With no layers the colour behind is the whole frame, and no GPU output is needed.
    if (this.layers.length === 0) return
    const output = this.rctx.gpu.ensureCompositeOutput(width, height, colorSpace)
    if (!output || !this.compositor.compositeToCanvas(this.layers, width, height, output.ctx)) {
      throw new Error('The frame has no canvas on the GPU')
    }
    await drawGpuCanvas(target, output.canvas, this.compositor.getDevice())
  }

  release(): void {
    // `splice` empties the list as it hands it over, so a second call releases nothing.
    for (const result of this.held.splice(0)) releaseLayerResult(result, this.rctx)
    this.layers.length = 0
  }

  private addLayer(
    picture: Pick<CompositeLayer, 'textureView' | 'sides'>,
    blendMode: BlendMode = 'normal',
    opacity = 1,
  ): void {
    const { width, height } = this.rctx.canvasSettings
    // Each texture has the size of the frame, so source and output share one aspect.
    const aspect = width / height
    const params = {
      ...compositorLayerDefaults,
      blendMode,
      opacity,
      frame: this.frame,
      sourceAspect: aspect,
      outputAspect: aspect,
    }
    const maskView = this.rctx.gpu.maskManager?.getFallbackView()
    if (!maskView) throw new Error('The layer compositor has been dropped')
    this.layers.push({ ...picture, params, maskView })
  }

  private async upload(source: OffscreenCanvas): Promise<GPUTextureView> {
    const texture = this.takeTexture()
    const { colorSpace } = this.rctx.canvasSettings
    await copyCanvasInTurn(this.compositor.getDevice(), source, texture, { colorSpace })
    return texture.createView()
  }

  private takeTexture(): GPUTexture {
    const { width, height } = this.rctx.canvasSettings
    const gpuTexture = this.rctx.gpu.ensureTexturePool().acquire(width, height)
    // Noted at once, so the texture is returned even when filling it fails.
    this.held.push({ gpuTexture, poolCanvases: [] })
    return gpuTexture
  }
}
