import type { Canvas2D, CanvasSettings2D } from '@/base/canvas-pool'
import { type RgbaUnit, srgbToLinear } from '@/base/color'
import type { Rect } from '@/base/geometry'
import type { LinearCompositor, LinearTarget } from '@/gpu/compositing/linear-compositor'
import { frameSizedDraw } from '@/gpu/compositing/media-pipelines'
import type { GpuSurface } from '@/gpu/pipeline-manager'
import { drawGpuCanvas } from '../layers/composite-canvas'
import type { LayerResult, RenderContext } from '../records'
import { colorOnSurface, type LayerComposition, releaseLayerResult } from './layer-composition'

/** Layers mix as light does, in all of the frame or in one part of it. */
export class LinearComposition implements LayerComposition {
  private target: LinearTarget | null
  /** The only layer so far: it needs no mixing unless another one follows. */
  private single: LayerResult | null = null
  private isEmpty = true
  /** The light that lies behind them all, also around a part. */
  private ground: GPUColor | null = null

  constructor(
    private readonly compositor: LinearCompositor,
    private readonly rctx: RenderContext,
    private readonly frame: number,
    readonly part: Rect | null = null,
  ) {
    const { width, height, hdrPeak } = rctx.canvasSettings
    const { x, y, ...size } = part ?? { x: 0, y: 0, width, height }
    this.target = compositor.begin(size.width, size.height, hdrPeak, { x, y })
  }

  fill(color: RgbaUnit): void {
    this.isEmpty = false
    const [red, green, blue, alpha] = colorOnSurface(color, this.rctx.canvasSettings.colorSpace)
    const light = [red, green, blue].map((part) => srgbToLinear(part) * alpha)
    this.ground = [...light, alpha]
    this.compositor.fill(this.openTarget(), this.ground)
  }

  async add(result: LayerResult): Promise<void> {
    if (this.isEmpty && this.isShownAsItIs(result)) {
      this.single = result
      this.isEmpty = false
      return
    }
    this.mixSingle()
    this.isEmpty = false
    try {
      await this.draw(result)
    } finally {
      releaseLayerResult(result, this.rctx)
    }
  }

  fillBehind(color: RgbaUnit): void {
    this.mixSingle()
    const light = this.compositor.light(this.openTarget())
    this.fill(color)
    this.compositor.addPremultipliedLinear(this.openTarget(), light)
  }

  /** An 8-bit canvas gets the colours dithered, one of half floats also light above display white. */
  async drawOnto(target: Canvas2D): Promise<void> {
    const { gpu, canvasSettings } = this.rctx
    const { colorSpace } = canvasSettings
    const { width, height, corner } = this.openTarget()
    if (holdsHalfFloats(target)) {
      this.mixSingle()
      const output = outputOf(gpu.ensureLightOutput(width, height, colorSpace))
      this.compositor.backdrop(this.openTarget(), output.ctx)
      await drawGpuCanvas(target, output.canvas, gpu.made('effects').getDevice(), corner)
    } else if (this.compositor.pixels) {
      const { pixels } = this.compositor
      const layer = this.single?.gpuTexture
      if (layer) {
        await pixels.putOnto(target, layer, corner, colorSpace, false)
        return
      }
      const texture = gpu.ensureTexturePool().acquire(width, height)
      try {
        this.show(texture)
        await pixels.putOnto(target, texture, corner, colorSpace)
      } finally {
        gpu.texturePool?.release(texture)
      }
    } else {
      const output = outputOf(gpu.ensureCompositeOutput(width, height, colorSpace))
      this.show(output.ctx.getCurrentTexture())
      await drawGpuCanvas(target, output.canvas, gpu.made('effects').getDevice(), corner)
    }
  }

  /** Premultiplied, 1 is display white; the next call on any composition overwrites it. Null for a part of a picture. */
  light(): GPUTexture | null {
    this.mixSingle()
    if (!this.part) return this.compositor.light(this.openTarget())
    return (
      this.ground && this.compositor.lightOnGround(this.openTarget(), this.ground, this.rctx.canvasSettings)
    )
  }

  /** The same in plain memory, also of a part; null where a graphics card draws. */
  async readLight<Result>(read: (halves: Uint16Array, stride: number) => Result): Promise<Result | null> {
    const { pixels } = this.compositor
    if (!pixels) return null
    const light = this.single?.linearTexture
    if (!light) this.mixSingle()
    return pixels.readHalves(light ?? this.compositor.light(this.openTarget()), read)
  }

  /** The stack in the encoding of the canvas, premultiplied, in a texture of the pool. */
  encode(): GPUTexture {
    this.mixSingle()
    const target = this.openTarget()
    const texture = this.rctx.gpu.ensureTexturePool().acquire(target.width, target.height, 'rgba16float')
    this.compositor.encodeTo(target, texture)
    return texture
  }

  release(): void {
    if (this.single) releaseLayerResult(this.single, this.rctx)
    this.single = null
    if (this.target) this.compositor.release(this.target)
    this.target = null
  }

  /** Alone on an empty frame, light stays as it is, and a layer in 8 bits looks the same in light and out of it. */
  private isShownAsItIs(result: LayerResult): boolean {
    const { gpuTexture, linearTexture, opacity = 1, blendMode = 'normal', glow, cut, linearGlow } = result
    const isPlain = opacity === 1 && blendMode === 'normal' && !glow && !cut && !linearGlow
    return isPlain && (linearTexture !== undefined || (!this.part && gpuTexture?.format === 'rgba8unorm'))
  }

  /** As an 8-bit canvas holds it. */
  private show(output: GPUTexture): void {
    const { gpuTexture: texture, linearTexture } = this.single ?? {}
    if (!texture) {
      if (!linearTexture) this.mixSingle()
      this.compositor.ditherTo(this.openTarget(), output, linearTexture)
      return
    }
    const { gpu, canvasSettings } = this.rctx
    const draw = { ...frameSizedDraw(canvasSettings), outputPremultipliedAlpha: true }
    gpu.made('media').renderTextureToTexture(texture, output, draw)
  }

  private mixSingle(): void {
    const { single } = this
    this.single = null
    if (!single) return
    try {
      this.drawTexture(single)
    } finally {
      releaseLayerResult(single, this.rctx)
    }
  }

  private async draw(result: LayerResult): Promise<void> {
    const { compositor, frame } = this
    const { colorSpace } = this.rctx.canvasSettings
    const target = this.openTarget()
    const { source, sides, cut, glow, linearGlow, blendMode = 'normal' } = result
    if (sides) compositor.addTransitionSides(target, sides, frame)
    else if (result.linearTexture || result.gpuTexture) this.drawTexture(result)
    else if (source && cut) await compositor.replaceWithSource(target, cut, source, colorSpace)
    else if (source) await compositor.addSource(target, source, { blendMode, frame }, colorSpace)

    if (linearGlow) compositor.addGlowLinear(target, linearGlow)
    else if (glow) await compositor.addSource(target, glow, { blendMode: 'linear-dodge', frame }, colorSpace)
  }

  private drawTexture({ linearTexture, gpuTexture, blendMode, opacity }: LayerResult): void {
    const { compositor, frame } = this
    const target = this.openTarget()
    if (linearTexture) compositor.addPremultipliedLinear(target, linearTexture)
    else if (gpuTexture) compositor.addTexture(target, gpuTexture, { blendMode, opacity, frame })
  }

  private openTarget(): LinearTarget {
    if (!this.target) throw new Error('The composition has been released')
    return this.target
  }
}

function outputOf(surface: GpuSurface | null): GpuSurface {
  if (!surface) throw new Error('The frame has no canvas on the GPU')
  return surface
}

/** The types of a canvas off the page lack the question. */
export function holdsHalfFloats(context: Canvas2D): boolean {
  const settings: CanvasSettings2D = (context as CanvasRenderingContext2D).getContextAttributes()
  return settings.colorType === 'float16'
}
