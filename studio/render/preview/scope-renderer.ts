/*
 * Counts a picture's pixels into bins on the GPU and draws the bins as a scope. A canvas must be
 * configured and a picture uploaded first; until then the draw methods do nothing. Each draw
 * clears the shared bins, counts, finds the largest count and paints, all through one command
 * encoder. The luma weights and the range sit in one uniform buffer that both the counting and the
 * drawing shader read, so a change shows with the next draw.
 */
import { requestCachedDevice } from '@/gpu/device'
import { fittingTexture } from '@/gpu/frame-textures'
import {
  bindPass,
  createUniformBuffer,
  type FullScreenPass,
  fullScreenDraw,
  fullScreenPass,
} from '@/gpu/full-screen'
import { copySourceToTexture, mediaSourceSize } from '@/gpu/source-upload'
import { SCOPE_BINS, SCOPE_COUNT_WGSL, SCOPE_DRAW_WGSL } from './scope-shader'

/**
 * Completes the shader entry points: `Parade` leads to `countParade` and `drawParade`, so a new
 * name needs both functions.
 */
type ScopeName = 'Waveform' | 'Parade' | 'Vectorscope' | 'Histogram'

interface ScopePasses {
  count: GPUComputePipeline
  draw: FullScreenPass
}

/** Of `countWaveform` and the others. */
const COUNTED_SIDE = 8
/**
 * Must equal the workgroup size of `findPeak`, and divide `SCOPE_BINS` evenly: 131072 / 64 gives
 * 2048 groups.
 */
const PEAK_GROUP = 64
/**
 * Green gets what is left to 1, here 0.7152.
 */
const REC709 = { red: 0.2126, blue: 0.0722 }

/** Draws the video scopes of a picture onto a canvas. */
export class ScopeRenderer {
  private readonly countModule: GPUShaderModule
  private readonly settings: GPUBuffer
  private readonly bins: GPUBuffer
  private readonly format = navigator.gpu.getPreferredCanvasFormat()
  private readonly passes = new Map<ScopeName, ScopePasses>()
  private readonly findPeak: GPUComputePipeline
  private canvas: GPUCanvasContext | null = null
  private picture: GPUTexture | null = null

  /** Null without a GPU. */
  static async create(): Promise<ScopeRenderer | null> {
    const device = await requestCachedDevice()
    return device && new ScopeRenderer(device)
  }

  /**
   * Writes default weights and range, so drawing works without calling the setters.
   */
  private constructor(private readonly device: GPUDevice) {
    this.countModule = device.createShaderModule({ label: 'scope-count', code: SCOPE_COUNT_WGSL })
    this.settings = createUniformBuffer(device, 'scope-settings', 16)
    // One more slot of four bytes than there are bins, for the peak. `clearBuffer` requires the
    // `COPY_DST` usage.
    this.bins = device.createBuffer({
      label: 'scope-bins',
      size: (SCOPE_BINS + 1) * 4,
      usage: GPUBufferUsage.STORAGE | GPUBufferUsage.COPY_DST,
    })
    this.findPeak = this.computePipeline('findPeak')
    this.setMatrix(REC709.red, REC709.blue)
    this.setRange(0, 1)
  }

  /** False when the canvas cannot be drawn onto by the GPU. */
  configureCanvas(canvas: HTMLCanvasElement | OffscreenCanvas): boolean {
    // A canvas that already has a context of another kind gives null here.
    this.canvas = canvas.getContext('webgpu') as GPUCanvasContext | null
    this.canvas?.configure({ device: this.device, format: this.format, alphaMode: 'opaque' })
    return this.canvas !== null
  }

  /** What red and blue weigh in the luma. */
  setMatrix(red: number, blue: number): void {
    this.device.queue.writeBuffer(this.settings, 0, new Float32Array([red, blue]))
  }

  /** The values at the bottom and the top of the scopes, where 0 is black and 1 white. */
  setRange(low: number, high: number): void {
    // Starts at byte 8, behind the two weights. `low` and `high` must differ, as the shader
    // divides by their difference.
    this.device.queue.writeBuffer(this.settings, 8, new Float32Array([low, high]))
  }

  uploadFrame(picture: CanvasImageSource): void {
    const size = mediaSourceSize(picture)
    this.picture = fittingTexture(this.device, this.picture, 'scope-picture', size, 'rgba8unorm')
    copySourceToTexture(this.device, picture, this.picture, { premultiplied: true })
  }

  drawWaveform(): void {
    this.draw('Waveform')
  }

  drawParade(): void {
    this.draw('Parade')
  }

  drawVectorscope(): void {
    this.draw('Vectorscope')
  }

  drawHistogram(): void {
    this.draw('Histogram')
  }

  destroy(): void {
    this.canvas?.unconfigure()
    // The device is left alone, as it was handed in; the picture is null if none was uploaded.
    for (const resource of [this.settings, this.bins, this.picture]) resource?.destroy()
  }

  private draw(name: ScopeName): void {
    const { device, canvas, picture, settings, bins } = this
    if (!canvas || !picture) return
    const { count, draw } = this.passesOf(name)
    const encoder = device.createCommandEncoder({ label: 'scope' })
    // The shaders only add to the bins and raise the peak, so without this the previous counts
    // would stay in.
    encoder.clearBuffer(bins)
    const pass = encoder.beginComputePass()
    pass.setPipeline(count)
    pass.setBindGroup(
      0,
      device.createBindGroup({
        layout: count.getBindGroupLayout(0),
        entries: [
          { binding: 0, resource: picture.createView() },
          { binding: 1, resource: { buffer: settings } },
          { binding: 2, resource: { buffer: bins } },
        ],
      }),
    )
    // Rounded up to cover the edges: a width of 1001 takes 126 groups, which span 1008 pixels, and
    // the shader skips the 7 outside.
    pass.dispatchWorkgroups(Math.ceil(picture.width / COUNTED_SIDE), Math.ceil(picture.height / COUNTED_SIDE))
    pass.setPipeline(this.findPeak)
    // Needs a bind group of its own: with an automatic layout, groups can't be shared between
    // pipelines, and this one uses binding 2 alone.
    pass.setBindGroup(
      0,
      device.createBindGroup({
        layout: this.findPeak.getBindGroupLayout(0),
        entries: [{ binding: 2, resource: { buffer: bins } }],
      }),
    )
    pass.dispatchWorkgroups(SCOPE_BINS / PEAK_GROUP)
    pass.end()
    // The order sets the binding numbers and must match the drawing shader: settings at 0, bins at
    // 1.
    const bindGroup = bindPass(device, draw, [{ buffer: settings }, { buffer: bins }])
    fullScreenDraw(device, canvas, draw.pipeline, bindGroup, encoder)
  }

  private passesOf(name: ScopeName): ScopePasses {
    // Pipelines are built on the first draw of each scope and kept for later ones.
    const made = this.passes.get(name)
    if (made) return made
    const passes = {
      count: this.computePipeline(`count${name}`),
      draw: fullScreenPass(this.device, {
        label: `scope-${name}`,
        code: SCOPE_DRAW_WGSL,
        entryPoint: `draw${name}`,
        bindings: ['uniform', 'storage'],
        format: this.format,
      }),
    }
    this.passes.set(name, passes)
    return passes
  }

  private computePipeline(entryPoint: string): GPUComputePipeline {
    return this.device.createComputePipeline({
      label: `scope-${entryPoint}`,
      layout: 'auto',
      compute: { module: this.countModule, entryPoint },
    })
  }
}
