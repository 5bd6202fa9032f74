import type { Canvas2D, CanvasSettings2D } from '@/base/canvas-pool'
import { srgbToLinear } from '@/base/color'
import type { LinearCompositor, LinearTarget } from '@/gpu/compositing/linear-compositor'
import type { LayerResult, RenderContext } from '../records'
import { colorOnSurface, type LayerComposition, type RgbaUnit, releaseLayerResult } from './layer-composition'

/** Layers mix as light does. */
export class LinearComposition implements LayerComposition {
  private target: LinearTarget | null

  constructor(
    private readonly compositor: LinearCompositor,
    private readonly rctx: RenderContext,
    private readonly frame: number,
  ) {
    const { width, height, hdrPeak } = rctx.canvasSettings
    this.target = compositor.begin(width, height, hdrPeak)
  }

  fill(color: RgbaUnit): void {
    const device = this.openDevice()
    const [red, green, blue, alpha] = colorOnSurface(color, this.rctx.canvasSettings.colorSpace)
    const { working, current } = this.openTarget()
    const clearValue = [...[red, green, blue].map((part) => srgbToLinear(part) * alpha), alpha]
    const view = working[current].createView()
    const encoder = device.createCommandEncoder({ label: 'linear-background' })
    encoder
      .beginRenderPass({ colorAttachments: [{ view, clearValue, loadOp: 'clear', storeOp: 'store' }] })
      .end()
    device.queue.submit([encoder.finish()])
  }

  add(result: LayerResult): void {
    try {
      this.draw(result)
    } finally {
      releaseLayerResult(result, this.rctx)
    }
  }

  /** An 8-bit canvas gets the colours dithered, one of half floats also light above display white. */
  drawOnto(target: Canvas2D): void {
    const { gpu, canvasSettings } = this.rctx
    const { width, height, colorSpace } = canvasSettings
    const isDeep = holdsHalfFloats(target)
    const output = isDeep
      ? gpu.ensureLightOutput(width, height, colorSpace)
      : gpu.ensureCompositeOutput(width, height, colorSpace)
    if (!output) throw new Error('The frame has no canvas on the GPU')
    if (isDeep) this.compositor.backdrop(this.openTarget(), output.ctx)
    else this.compositor.encode(this.openTarget(), output.ctx)
    target.drawImage(output.canvas, 0, 0)
  }

  /** Premultiplied, 1 is display white; the next call on any composition overwrites it. */
  light(): GPUTexture {
    return this.compositor.light(this.openTarget())
  }

  /** The stack in the encoding of the canvas, premultiplied, in a texture of the pool. */
  encode(): GPUTexture {
    const target = this.openTarget()
    const texture = this.rctx.gpu.ensureTexturePool().acquire(target.width, target.height, 'rgba16float')
    this.compositor.encodeTo(target, texture)
    return texture
  }

  release(): void {
    if (this.target) this.compositor.release(this.target)
    this.target = null
  }

  private draw(result: LayerResult): void {
    const { compositor, frame } = this
    const { colorSpace } = this.rctx.canvasSettings
    const target = this.openTarget()
    const { source, gpuTexture, linearTexture, sides, cut, glow, linearGlow } = result
    const { blendMode = 'normal', opacity } = result
    if (sides) compositor.addTransitionSides(target, sides, frame)
    else if (linearTexture) compositor.addPremultipliedLinear(target, linearTexture)
    else if (gpuTexture) compositor.addTexture(target, gpuTexture, { blendMode, opacity, frame })
    else if (source && cut) compositor.replaceWithSource(target, cut, source, colorSpace)
    else if (source) compositor.addSource(target, source, { blendMode, frame }, colorSpace)

    if (linearGlow) compositor.addGlowLinear(target, linearGlow)
    else if (glow) compositor.addSource(target, glow, { blendMode: 'linear-dodge', frame }, colorSpace)
  }

  private openDevice(): GPUDevice {
    const device = this.rctx.gpu.effects?.getDevice()
    if (!device) throw new Error('The GPU has gone')
    return device
  }

  private openTarget(): LinearTarget {
    if (!this.target) throw new Error('The composition has been released')
    return this.target
  }
}

/** The types of a canvas off the page lack the question. */
export function holdsHalfFloats(context: Canvas2D): boolean {
  const settings: CanvasSettings2D = (context as CanvasRenderingContext2D).getContextAttributes()
  return settings.colorType === 'float16'
}
