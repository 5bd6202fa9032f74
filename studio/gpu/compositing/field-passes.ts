import type { Point, Size } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import {
  bindPass,
  createUniformBuffer,
  encodeFullScreen,
  type FullScreenPass,
  fullScreenPass,
} from '../full-screen'
import type { GpuTexturePool, PooledFormat } from '../texture-pool'
import { FIELD_WGSL } from './field-shader'

type Step =
  | 'alphaMain'
  | 'halveMain'
  | 'blurMain'
  | 'shadeMain'
  | 'satinMain'
  | 'edgeMain'
  | 'spreadMain'
  | 'strokeMain'
  | 'heightMain'
  | 'litMain'

/** One value a pixel. */
export interface Field {
  texture: GPUTexture
  /** Px of the layer for a texel; soft fields are kept small. */
  texelSize: number
}

/** Which way a relief rises from the edge of its layer, by the code in the shader. */
const RELIEFS = { inner: 0, outer: 1, emboss: 2, pillow: 3 } as const

interface Settings {
  offset: Point
  axis: readonly [x: number, y: number]
  texelSize: number
  sigma: number
  choke: number
  inverted: boolean
  width: number
  side: 'outside' | 'inside'
  spread: number
  relief: keyof typeof RELIEFS
  light: Vector3
  steepness: number
}

interface DrawOptions {
  /** That of the field when left out. */
  size?: Size
  edges?: GPUTexture
  format?: PooledFormat
  settings?: Partial<Settings>
}

const SLOT_BYTES = 256
/** More than all styles of a layer take together. */
const MAX_STEPS = 160
/** Texels; a wider blur runs on a smaller field. */
const WIDEST_SIGMA = 6

/** The passes on one device; each compiles when it is first drawn with. */
export class FieldPasses {
  readonly uniforms: GPUBuffer

  constructor(readonly device: GPUDevice) {
    this.uniforms = createUniformBuffer(device, 'layer-field-uniforms', MAX_STEPS * SLOT_BYTES)
  }

  pass(entryPoint: Step, format: PooledFormat): FullScreenPass {
    return fullScreenPass(this.device, {
      label: `layer-field-${entryPoint}`,
      code: FIELD_WGSL,
      entryPoint,
      format,
      bindings: ['data-texture', 'data-texture', 'uniform'],
    })
  }

  destroy(): void {
    this.uniforms.destroy()
  }
}

/** What is worked out of one layer. All runs at `finish`; the textures go back to the pool with `release`. */
export class LayerFields {
  private readonly encoder: GPUCommandEncoder
  private readonly settings = new DataView(new ArrayBuffer(MAX_STEPS * SLOT_BYTES))
  private readonly held = new Set<GPUTexture>()
  private steps = 0
  private knownAlpha: Field | null = null
  private knownEdges: { texture: GPUTexture; reach: number } | null = null

  constructor(
    private readonly passes: FieldPasses,
    private readonly pool: GpuTexturePool,
    private readonly layer: GPUTexture,
  ) {
    this.encoder = passes.device.createCommandEncoder({ label: 'layer-fields' })
  }

  alpha(): Field {
    this.knownAlpha ??= { texture: this.draw('alphaMain', this.layer), texelSize: 1 }
    return this.knownAlpha
  }

  /** `sigma` in px of the layer. */
  blur(field: Field, sigma: number): Field {
    if (!(sigma > 0)) return field
    let { texture, texelSize } = field
    const next = (step: Step, options: DrawOptions) => {
      const drawn = this.draw(step, texture, options)
      if (texture !== field.texture) this.giveBack(texture)
      texture = drawn
    }
    while (sigma / texelSize > WIDEST_SIGMA) {
      next('halveMain', {
        size: { width: Math.ceil(texture.width / 2), height: Math.ceil(texture.height / 2) },
      })
      texelSize *= 2
    }
    // Making the field smaller, and reading between its texels, have softened it already.
    const softened = texelSize === 1 ? 0 : (texelSize ** 2 - 1) / 12 + texelSize ** 2 / 6
    const settings = { sigma: Math.sqrt(sigma ** 2 - softened) / texelSize }
    next('blurMain', { settings: { ...settings, axis: [1, 0] } })
    next('blurMain', { settings: { ...settings, axis: [0, 1] } })
    return { texture, texelSize }
  }

  /** As large as the layer again, moved, inverted and laid over itself. */
  shade({ texture, texelSize }: Field, settings: Partial<Settings> = {}): GPUTexture {
    return this.draw('shadeMain', texture, { size: this.layer, settings: { ...settings, texelSize } })
  }

  /** The same on a texture of any size, in all its channels. */
  shadeOnto(target: GPUTexture, { texture, texelSize }: Field, settings: Partial<Settings>): void {
    this.encode('shadeMain', target, texture, texture, { ...settings, texelSize })
  }

  /** Where two copies differ that lie apart by `offset`. */
  satin({ texture, texelSize }: Field, offset: Point, inverted: boolean): GPUTexture {
    const settings = { texelSize, offset, inverted }
    return this.draw('satinMain', texture, { size: this.layer, settings })
  }

  /** All within `width` px of the layer's edge on one side, and all on the other. */
  stroke(width: number, side: 'outside' | 'inside'): GPUTexture {
    const edges = this.edges(width)
    return this.draw('strokeMain', this.alpha().texture, { edges, settings: { width, side } })
  }

  height(size: number, relief: Settings['relief'], steepness: number): Field {
    const edges = this.edges(size)
    const settings = { width: size, relief, steepness }
    const texture = this.draw('heightMain', this.alpha().texture, { edges, settings })
    return { texture, texelSize: 1 }
  }

  /** How light falls on the slopes of a height, or the shade on them. */
  lit({ texture, texelSize }: Field, light: Settings['light'], inverted: boolean): Field {
    return { texture: this.draw('litMain', texture, { settings: { light, inverted, texelSize } }), texelSize }
  }

  finish(): void {
    const { device, uniforms } = this.passes
    device.queue.writeBuffer(uniforms, 0, this.settings.buffer, 0, Math.max(4, this.steps * SLOT_BYTES))
    device.queue.submit([this.encoder.finish()])
  }

  release(): void {
    for (const texture of this.held) this.pool.release(texture)
    this.held.clear()
  }

  /** A later step may draw into it, as all of them run in their order. */
  private giveBack(texture: GPUTexture): void {
    this.held.delete(texture)
    this.pool.release(texture)
  }

  /** For each pixel the way to the nearest point of the layer's edge, where one lies within reach. */
  private edges(reach: number): GPUTexture {
    if (this.knownEdges && this.knownEdges.reach >= reach) return this.knownEdges.texture
    const alpha = this.alpha().texture
    const format = 'rg32float'
    let texture = this.draw('edgeMain', alpha, { format })
    for (let spread = 2 ** Math.ceil(Math.log2(reach + 2)); spread >= 1; spread /= 2) {
      const wider = this.draw('spreadMain', alpha, { edges: texture, format, settings: { spread } })
      this.giveBack(texture)
      texture = wider
    }
    this.knownEdges = { texture, reach }
    return texture
  }

  private draw(
    step: Step,
    field: GPUTexture,
    { size = field, edges = field, format = 'r32float', settings = {} }: DrawOptions = {},
  ): GPUTexture {
    const target = this.pool.acquire(size.width, size.height, format)
    this.held.add(target)
    this.encode(step, target, field, edges, settings)
    return target
  }

  private encode(
    step: Step,
    target: GPUTexture,
    field: GPUTexture,
    edges: GPUTexture,
    settings: Partial<Settings>,
  ): void {
    const { passes } = this
    const offset = this.steps++ * SLOT_BYTES
    writeSettings(new DataView(this.settings.buffer, offset, SLOT_BYTES), settings)
    const pass = passes.pass(step, target.format as PooledFormat)
    const group = bindPass(passes.device, pass, [
      field.createView(),
      edges.createView(),
      { buffer: passes.uniforms, offset, size: SLOT_BYTES },
    ])
    encodeFullScreen(this.encoder, target.createView(), pass.pipeline, group)
  }
}

/** In the order of the shader's `Settings`. */
function writeSettings(
  view: DataView,
  {
    offset = { x: 0, y: 0 },
    axis = [0, 0],
    texelSize = 1,
    sigma = 0,
    choke = 1,
    inverted = false,
    width = 0,
    side = 'outside',
    spread = 0,
    relief = 'inner',
    light = [0, 0, 0],
    steepness = 0,
  }: Partial<Settings>,
): void {
  const floats = (at: number, ...values: number[]) => {
    for (const [index, value] of values.entries()) view.setFloat32(at + index * 4, value, true)
  }
  floats(0, offset.x, offset.y)
  view.setInt32(8, axis[0], true)
  view.setInt32(12, axis[1], true)
  floats(16, texelSize, sigma, choke, inverted ? 1 : 0, width, side === 'outside' ? 1 : -1)
  view.setInt32(40, spread, true)
  view.setUint32(44, RELIEFS[relief], true)
  floats(48, ...light, steepness)
}
