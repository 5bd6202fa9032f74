/*
 * Draws a texture of linear light onto an OffscreenCanvas through one compositor, or copies it on
 * the GPU for a caller that wants the light itself. Canvases are held by key from call to call,
 * and a held one is replaced as soon as its size, colour space or kind of range no longer fits the
 * request.
 */
import type { Size } from '@/base/geometry'
import { LinearCompositor } from '@/gpu/compositing/linear-compositor'
import { createFrameTexture } from '@/gpu/frame-textures'
import type { Scene3DRenderRequest } from './records'

interface OutputCanvas extends Size {
  canvas: OffscreenCanvas
  context: GPUCanvasContext
  colorSpace: PredefinedColorSpace
  isLight: boolean
}

/** Brings the finished light of a scene onto 2D canvases, or hands out a copy of it. */
export class SceneOutput {
  private readonly compositor: LinearCompositor
  private readonly canvases = new Map<string, OutputCanvas>()

  constructor(private readonly device: GPUDevice) {
    this.compositor = new LinearCompositor(device)
  }

  /** The canvas is drawn into again by the next call with the same key. */
  encode(texture: GPUTexture, request: Scene3DRenderRequest, key: 'run' | 'glow'): OffscreenCanvas {
    const { width, height, colorSpace, hdrPeak = 1 } = request
    // A request without a peak counts as 1 and gets the display's preferred format; a peak of 2,
    // say, gets a half-float canvas with extended tone mapping.
    const isLight = hdrPeak > 1
    const { canvas, context } = this.canvasFor({ width, height, colorSpace, isLight }, key)
    const target = this.compositor.begin(width, height, hdrPeak)
    this.compositor.addPremultipliedLinear(target, texture)
    if (isLight) {
      this.compositor.backdrop(target, context)
      this.compositor.release(target)
    } else {
      this.compositor.present(target, context)
    }
    return canvas
  }

  /** The caller's to destroy. */
  copyLinear(texture: GPUTexture, { width, height }: Size): GPUTexture {
    // The copy takes the format of its source, because WebGPU copies just between textures of
    // compatible formats.
    const copy = createFrameTexture(this.device, 'scene3d-linear', { width, height }, texture.format)
    const encoder = this.device.createCommandEncoder({ label: 'scene3d-linear-copy' })
    encoder.copyTextureToTexture({ texture }, { texture: copy }, [width, height])
    this.device.queue.submit([encoder.finish()])
    return copy
  }

  freeCanvases(): void {
    // Unconfiguring comes first, since the map holds the contexts that are needed for it.
    for (const { context } of this.canvases.values()) context.unconfigure()
    this.canvases.clear()
  }

  private canvasFor(wanted: Omit<OutputCanvas, 'canvas' | 'context'>, key: string): OutputCanvas {
    const held = this.canvases.get(key)
    const { width, height, colorSpace, isLight } = wanted
    // With nothing held, the first comparison is undefined against a number and fails, so the
    // later reads of held are not reached.
    const fits = held?.width === width && held.height === height && held.colorSpace === colorSpace
    if (held && fits && held.isLight === isLight) return held
    const canvas = new OffscreenCanvas(width, height)
    const context = canvas.getContext('webgpu')!
    context.configure({
      device: this.device,
      format: isLight ? 'rgba16float' : navigator.gpu.getPreferredCanvasFormat(),
      ...(isLight && { toneMapping: { mode: 'extended' } }),
      alphaMode: 'premultiplied',
      colorSpace,
    })
    const made = { ...wanted, canvas, context }
    this.canvases.set(key, made)
    return made
  }
}
