/*
 * Draws one frame of a transition from two sides and a progress, onto an offscreen canvas or into
 * a caller's texture. A public drawing call gathers its arguments into a frame, asks whether that
 * frame can be drawn, fetches textures and then runs either a project's shader or a look from the
 * catalogue. Buffers, textures and the canvas are kept by name or key between calls, so a result
 * must be used before the next call draws over it. Looks compile in the background: until they are
 * ready the drawing calls answer null or false, which is why `prepare` is awaited first where no
 * frame may be missed.
 */
import type { Size } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { clearTexture } from '../frame-textures'
import { encodeFullScreen } from '../full-screen'
import { copySourceToTexture } from '../source-upload'
import { CompiledLooks, type LookOutput } from './compiled-looks'
import { FrameConversions } from './frame-conversions'
import { directionIndexOf, type TransitionValues } from './look-record'
import { transitionShaders } from './shader-catalogue'
import { shaderTransitions } from './shader-transitions'
import { valuesInColorSpace } from './transition-values'

interface TransitionFrame extends Size {
  id: string
  progress: number
  direction: string | undefined
  values: TransitionValues
  colorSpace: PredefinedColorSpace
}

/** How every drawing ends its arguments. */
type TransitionMoment = [
  progress: number,
  width: number,
  height: number,
  direction: string | undefined,
  values: TransitionValues,
  colorSpace?: PredefinedColorSpace,
]

/** Bytes; WebGPU binds no empty buffer. */
const LEAST_BUFFER = 16

const logger = createLogger('TransitionPipeline')

/**
 * Draws transitions between two rendered clips on one device. Sides and canvases carry premultiplied colour,
 * the textures of callers get straight colour. Nothing throws because something can't be drawn, but a
 * project's shader may in an export.
 */
export class TransitionPipeline {
  private readonly looks: CompiledLooks
  private readonly sampler: GPUSampler
  /**
   * Keyed by look and role, such as `<look id>-settings`; a buffer is replaced only when its
   * numbers outgrow it.
   */
  private readonly buffers = new Map<string, GPUBuffer>()
  /**
   * One texture a name, at the size of the last frame that asked for it. Callers' textures never
   * enter this map, so `destroy` leaves them alone.
   */
  private readonly textures = new Map<string, GPUTexture>()
  private readonly conversions: FrameConversions
  /**
   * The last canvas with the size, colour space and format it was configured for, joined in `key`.
   */
  private output: { canvas: OffscreenCanvas; context: GPUCanvasContext; key: string } | null = null
  /**
   * Reaches project shaders only; looks draw the same in both modes.
   */
  private shaderMode: 'preview' | 'export' = 'preview'
  private hdrPeak = 1

  /**
   * The constructor is private, so a failure while setting up the device's resources ends here as
   * a logged warning and null.
   */
  static create(device: GPUDevice): TransitionPipeline | null {
    try {
      return new TransitionPipeline(device)
    } catch (error) {
      logger.warn('Transitions draw without the GPU', error)
      return null
    }
  }

  private constructor(private readonly device: GPUDevice) {
    this.looks = CompiledLooks.forDevice(device)
    this.conversions = new FrameConversions(device)
    this.sampler = device.createSampler({ magFilter: 'linear', minFilter: 'linear' })
  }

  setShaderMode(mode: 'preview' | 'export'): void {
    this.shaderMode = mode
  }

  /** Above 1, linear light passes display white. */
  setHdrPeak(peak: number): void {
    // Only whether the peak passes 1 counts here: 1.5 and 4 choose the same pipelines. Crossing 1
    // changes which look outputs are needed, so `has` can turn false again for a look that was
    // ready.
    this.hdrPeak = peak
  }

  /** False while a look still compiles, which this first question starts. */
  has(id: string): boolean {
    // A project's shader goes before a look of the same id, here and in `draw`.
    if (shaderTransitions.has(id)) return true
    // Asks for all outputs before judging any, so that one call starts every compilation; stopping
    // at the first missing one would leave the next to start a call later.
    const pipelines = this.lookOutputs().map((output) => this.looks.get(id, output))
    return !pipelines.includes(undefined)
  }

  /** Settles when every look that can be drawn is ready; an export waits for it before its first frame. */
  async prepare(ids: Iterable<string>): Promise<void> {
    // Read once at the call, so the HDR peak has to be set before; a later crossing of 1 needs
    // another `prepare`.
    const outputs = this.lookOutputs()
    await Promise.all([...ids].flatMap((id) => outputs.map((output) => this.looks.compile(id, output))))
  }

  /** The canvas stays the pipeline's; the next call draws over it. */
  render(
    id: string,
    left: CanvasImageSource,
    right: CanvasImageSource,
    ...[progress, width, height, direction, values, colorSpace, linear = false]: [
      ...TransitionMoment,
      linear?: boolean,
    ]
  ): OffscreenCanvas | null {
    const frame = frameOf(id, [progress, width, height, direction, values, colorSpace])
    if (!this.canDraw(frame)) return null
    // A project's shader takes no linear light, so for it `linear` is ignored and the ordinary
    // path below draws.
    if (linear && !shaderTransitions.has(id)) return this.renderLinear(frame, left, right)
    const sides = this.uploadSides(frame, left, right)
    const output = this.outputContext(frame, false)
    if (!output || !this.draw(frame, sides, output.context.getCurrentTexture())) return null
    return output.canvas
  }

  /** All three textures have the frame's size; the output is an `rgba8unorm` render target. */
  renderTexturesToTexture(
    id: string,
    left: GPUTexture,
    right: GPUTexture,
    output: GPUTexture,
    ...moment: TransitionMoment
  ): boolean {
    const frame = frameOf(id, moment)
    // Sizes must match exactly, as nothing here scales: a 1920x1080 frame with a 1280x720 side
    // gives false.
    if (!this.canDraw(frame) || ![left, right, output].every((texture) => fits(texture, frame))) return false
    // Looks and shaders draw premultiplied colour while the caller expects straight colour, so the
    // picture lands in a texture of our own first and a second pass converts it.
    const premultiplied = this.frameTexture('premultiplied', frame, 'rgba8unorm')
    if (!this.draw(frame, [left, right], premultiplied)) return false
    this.encodeAndSubmit((encoder) => this.conversions.encode(encoder, 'straighten', premultiplied, output))
    return true
  }

  /** The same where all three hold premultiplied linear light; false for a project's shader, which takes none. */
  renderLight(
    id: string,
    left: GPUTexture,
    right: GPUTexture,
    output: GPUTexture,
    ...moment: TransitionMoment
  ): boolean {
    const frame = frameOf(id, moment)
    const isDrawn = !shaderTransitions.has(id) && this.canDraw(frame)
    if (!isDrawn || ![left, right, output].every((texture) => fits(texture, frame))) return false
    this.encodeAndSubmit((encoder) => this.drawLook(encoder, frame, 'linear', left, right, output))
    return true
  }

  /** One side alone, the other transparent; without a texture a white one, which gives the side's weight. */
  renderSideToTexture(
    id: string,
    side: 'left' | 'right',
    texture: GPUTexture | null,
    output: GPUTexture,
    ...moment: TransitionMoment
  ): boolean {
    // Checked before the probes are made, so that a frame of unusable size creates no textures.
    // `renderTexturesToTexture` checks again, with the sizes of the textures.
    const frame = frameOf(id, moment)
    if (!this.canDraw(frame)) return false
    const present = texture ?? this.probe('white', frame)
    const absent = this.probe('clear', frame)
    // The absent side keeps its place: for 'right' the pair is [clear, texture], so direction and
    // progress mean the same as in a full drawing.
    const [left, right] = side === 'left' ? [present, absent] : [absent, present]
    return this.renderTexturesToTexture(id, left, right, output, ...moment)
  }

  /**
   * Unconfiguring the context lets go of the canvas's own textures. With the maps emptied and the
   * output null, a second call does nothing.
   */
  destroy(): void {
    for (const texture of this.textures.values()) texture.destroy()
    for (const buffer of this.buffers.values()) buffer.destroy()
    this.textures.clear()
    this.buffers.clear()
    this.output?.context.unconfigure()
    this.output = null
  }

  private lookOutputs(): LookOutput[] {
    // With a peak of 1 this is display and linear, with 2 it is display and hdr. `mixLight`
    // chooses by the same test, so it draws with a pipeline that `has` asked about.
    return ['display', this.hdrPeak > 1 ? 'hdr' : 'linear']
  }

  private canDraw({ id, width, height }: TransitionFrame): boolean {
    // The size comes first, so a frame of 1x180 is refused without starting a compilation. A NaN
    // size fails the comparison too.
    return width >= 2 && height >= 2 && this.has(id)
  }

  /**
   * Both sides and the output are premultiplied. A project's shader reports its own success and
   * gets no direction; a look is recorded, submitted and counts as drawn.
   */
  private draw(frame: TransitionFrame, sides: readonly GPUTexture[], output: GPUTexture): boolean {
    const [left, right] = sides as [GPUTexture, GPUTexture]
    const { width, height, progress, values, colorSpace } = frame
    const shader = shaderTransitions.get(frame.id)
    if (shader) {
      return shader.draw({
        device: this.device,
        from: left.createView(),
        to: right.createView(),
        output: output.createView(),
        width,
        height,
        progress,
        values,
        colorSpace,
        mode: this.shaderMode,
      })
    }
    this.encodeAndSubmit((encoder) => this.drawLook(encoder, frame, 'display', left, right, output))
    return true
  }

  /**
   * Records one full-screen pass and leaves submitting to the caller. The number buffers are named
   * by look, not by target, so one encoder may hold a look only once: a second recording before
   * the submit would give both passes the later numbers.
   */
  private drawLook(
    encoder: GPUCommandEncoder,
    frame: TransitionFrame,
    target: LookOutput,
    left: GPUTexture,
    right: GPUTexture,
    output: GPUTexture,
  ): void {
    const look = lookUp(transitionShaders, frame.id)
    const { progress, width, height } = frame
    const direction = directionIndexOf(frame.direction)
    const values = valuesInColorSpace(frame.values, frame.colorSpace, target !== 'display')
    const settings = look.packUniforms(progress, width, height, direction, values)
    const parts = look.packParts({ progress, width, height, direction, values })
    // Made for each draw, because the side textures differ between calls and `write` may have
    // replaced a buffer.
    const bindGroup = this.device.createBindGroup({
      layout: this.looks.layout,
      entries: [
        { binding: 0, resource: this.sampler },
        { binding: 1, resource: left.createView() },
        { binding: 2, resource: right.createView() },
        { binding: 3, resource: { buffer: this.write(`${look.id}-settings`, settings) } },
        { binding: 4, resource: { buffer: this.write(`${look.id}-parts`, parts) } },
      ],
    })
    encodeFullScreen(encoder, output.createView(), this.looks.get(frame.id, target)!, bindGroup)
  }

  /**
   * Uploads numbers into the named buffer, growing it when needed. Three floats are 12 bytes and
   * get 16; five floats need 20, so the buffer is replaced; three floats after that reuse the 20
   * bytes and leave the tail as it was. Both usages are set so that either block can go through
   * here.
   */
  private write(name: string, numbers: Float32Array<ArrayBuffer>): GPUBuffer {
    let buffer = this.buffers.get(name)
    if (!buffer || buffer.size < numbers.byteLength) {
      // Work already submitted still finishes with a destroyed buffer, but a recorded pass that
      // isn't submitted yet would fail. This is another reason to submit after each look.
      buffer?.destroy()
      buffer = this.device.createBuffer({
        label: `transition-${name}`,
        size: Math.max(numbers.byteLength, LEAST_BUFFER),
        usage: GPUBufferUsage.UNIFORM | GPUBufferUsage.STORAGE | GPUBufferUsage.COPY_DST,
      })
      this.buffers.set(name, buffer)
    }
    // The queue runs this write before any later submit, so the pass being recorded sees these
    // numbers.
    this.device.queue.writeBuffer(buffer, 0, numbers)
    return buffer
  }

  private renderLinear(
    frame: TransitionFrame,
    left: CanvasImageSource,
    right: CanvasImageSource,
  ): OffscreenCanvas | null {
    const hdr = this.hdrPeak > 1
    // Fetched before the uploads, so that a missing context costs none.
    const output = this.outputContext(frame, hdr)
    if (!output) return null
    const sides = this.uploadSides(frame, left, right, 'rgba16float')
    this.mixLight(frame, sides, hdr ? 'fromLightHdr' : 'fromLight', output.context.getCurrentTexture())
    return output.canvas
  }

  /** Decodes both sides, mixes them in linear light and encodes the result. */
  private mixLight(
    frame: TransitionFrame,
    [left, right]: readonly [GPUTexture, GPUTexture],
    encoding: 'fromLight' | 'fromLightHdr',
    output: GPUTexture,
  ): void {
    const hdr = this.hdrPeak > 1
    const decodedLeft = this.frameTexture('linear-left', frame, 'rgba16float')
    const decodedRight = this.frameTexture('linear-right', frame, 'rgba16float')
    const mixed = this.frameTexture('linear-mixed', frame, 'rgba16float')
    // Passes in one encoder run in the order they are recorded: both decodes have to precede the
    // mix that reads them, and the mix has to precede the final encoding.
    this.encodeAndSubmit((encoder) => {
      const { conversions } = this
      conversions.encode(encoder, hdr ? 'toLightHdr' : 'toLight', left, decodedLeft)
      conversions.encode(encoder, hdr ? 'toLightHdr' : 'toLight', right, decodedRight)
      this.drawLook(encoder, frame, hdr ? 'hdr' : 'linear', decodedLeft, decodedRight, mixed)
      conversions.encode(encoder, encoding, mixed, output)
    })
  }

  private uploadSides(
    frame: TransitionFrame,
    left: CanvasImageSource,
    right: CanvasImageSource,
    format: GPUTextureFormat = 'rgba8unorm',
  ): readonly [GPUTexture, GPUTexture] {
    // The format is part of the name because `frameTexture` compares sizes only. Without it, an
    // 8-bit upload texture would be handed out where a half-float one is wanted.
    const sides = [
      this.frameTexture(`upload-left-${format}`, frame, format),
      this.frameTexture(`upload-right-${format}`, frame, format),
    ] as const
    const options = { colorSpace: frame.colorSpace, premultiplied: true }
    copySourceToTexture(this.device, left, sides[0], options)
    copySourceToTexture(this.device, right, sides[1], options)
    return sides
  }

  private outputContext({ width, height, colorSpace }: TransitionFrame, halfFloat: boolean) {
    // For example `1920x1080 srgb false`. Only one canvas is kept, so alternating between two
    // sizes or formats builds a new one at each change.
    const key = `${width}x${height} ${colorSpace} ${halfFloat}`
    if (this.output?.key === key) return this.output
    const canvas = new OffscreenCanvas(width, height)
    const context = canvas.getContext('webgpu')
    // Without a WebGPU context this stores null, so the caller gets null and the next call tries
    // again.
    this.output = context && { canvas, context, key }
    // Extended tone mapping lets values above 1 through to a display that can show them, which
    // only the half-float format can hold.
    context?.configure({
      device: this.device,
      format: halfFloat ? 'rgba16float' : 'rgba8unorm',
      alphaMode: 'premultiplied',
      colorSpace,
      ...(halfFloat && { toneMapping: { mode: 'extended' } }),
    })
    return this.output
  }

  /** Kept over frames and made anew when the frame's size changes. */
  private frameTexture(name: string, { width, height }: Size, format: GPUTextureFormat): GPUTexture {
    const known = this.textures.get(name)
    // The format isn't compared, so a name must always come with the same one.
    if (known?.width === width && known.height === height) return known
    known?.destroy()
    const texture = this.device.createTexture({
      label: `transition-${name}`,
      size: [width, height],
      format,
      usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_DST | GPUTextureUsage.RENDER_ATTACHMENT,
    })
    this.textures.set(name, texture)
    return texture
  }

  private probe(name: 'white' | 'clear', size: Size): GPUTexture {
    const known = this.textures.get(name)
    const texture = this.frameTexture(name, size, 'rgba8unorm')
    // The same texture as before is already filled, and nothing draws into a probe. Only a new
    // one, after a first call or a change of size, needs clearing.
    if (texture === known) return texture
    clearTexture(this.device, texture, name === 'white' ? [1, 1, 1, 1] : undefined)
    return texture
  }

  /**
   * When `encode` throws, nothing has been submitted and the queue is untouched.
   */
  private encodeAndSubmit(encode: (encoder: GPUCommandEncoder) => void): void {
    const encoder = this.device.createCommandEncoder({ label: 'transition' })
    encode(encoder)
    this.device.queue.submit([encoder.finish()])
  }
}

function fits(texture: GPUTexture, { width, height }: Size): boolean {
  return texture.width === width && texture.height === height
}

/**
 * A missing or undefined colour space becomes `srgb`, so the upload, the canvas key and the values
 * all work with the same one.
 */
function frameOf(
  id: string,
  [progress, width, height, direction, values, colorSpace = 'srgb']: TransitionMoment,
): TransitionFrame {
  return { id, progress, width, height, direction, values, colorSpace }
}
