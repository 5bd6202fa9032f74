import type { Point, Size } from '@/base/geometry'
import { createFrameTexture } from '@/gpu/frame-textures'
import {
  bindPass,
  createUniformBuffer,
  encodeFullScreen,
  type FullScreenPass,
  fullScreenPass,
  type PassBinding,
} from '@/gpu/full-screen'
import type { BloomSettings, DepthOfFieldRequest, FinishingSettings, ToneMapping } from '../pass/records'
import type { DepthSlab } from './depth-slabs'
import { FINISHING_WGSL, IRIS_POINTS } from './finishing-shader'
import { lensUniforms } from './lens-blur'

const FORMAT = 'rgba16float'
export const BLOOM_LEVELS = 5
const TONE_MAPPINGS: Record<ToneMapping, number> = { none: 0, aces: 1, agx: 2, neutral: 3 }
const UNIFORM_FLOATS = 12 + IRIS_POINTS * 4
/** A smaller blur does not show. */
const SHARP_PX = 0.5
/** So wide a blur looks the same at half the size. */
const SOFT_PX = 4
/** What so many renders in a row did without is freed. */
const KEPT_RENDERS = 4
const ADD: GPUBlendComponent = { srcFactor: 'one', dstFactor: 'one' }
const OVER: GPUBlendComponent = { srcFactor: 'one', dstFactor: 'one-minus-src-alpha' }

export interface OcclusionSettings {
  intensity: number
  /** px of the picture, for surfaces at the focus distance. */
  radius: number
  focusDistance: number
  /** px, as `focusDistance`. */
  zoom: number
  /** Where the camera looks straight ahead. */
  centre: Point
}

const PASSES = {
  occludeFragment: ['texture', 'uniform', 'texture'],
  accumulateFragment: ['texture', 'uniform'],
  spreadingFragment: ['texture', 'uniform', 'texture'],
  sourceFragment: ['texture', 'uniform', 'texture'],
  widestFragment: ['texture', 'uniform', 'texture'],
  spreadFragment: ['texture', 'uniform'],
  gatherFragment: ['texture', 'uniform', 'sampler', 'texture', 'texture', 'texture', 'texture'],
  coverFragment: ['texture'],
  enlargeFragment: ['texture', 'uniform', 'sampler'],
  brightFragment: ['texture', 'uniform'],
  halveFragment: ['texture'],
  blurFragment: ['texture', 'uniform'],
  finishFragment: ['texture', 'uniform'],
  glowFragment: ['texture', 'uniform', 'sampler', 'texture', 'texture', 'texture', 'texture', 'texture'],
} as const satisfies Record<string, readonly PassBinding[]>

type PassName = keyof typeof PASSES

const BLENDS: { [Name in PassName]?: GPUBlendState } = {
  accumulateFragment: { color: ADD, alpha: ADD },
  coverFragment: { color: OVER, alpha: OVER },
  gatherFragment: { color: OVER, alpha: OVER },
  enlargeFragment: { color: OVER, alpha: OVER },
}

interface Uniforms {
  step?: readonly [number, number]
  threshold?: number
  gain?: number
  toneMapping?: number
  bloom?: number
  encodedGlow?: boolean
  levels?: readonly number[]
}

/** What happens to the light of a drawn scene: samples add up, bright spots glow, tones are mapped. */
export class Finisher {
  private readonly sampler: GPUSampler
  private readonly uniforms: GPUBuffer
  /** Of the last picture size, by what they hold. */
  private readonly textures = new Map<string, { texture: GPUTexture; usedAt: number }>()
  private renders = 0

  constructor(private readonly device: GPUDevice) {
    this.sampler = device.createSampler({ magFilter: 'linear', minFilter: 'linear', mipmapFilter: 'linear' })
    this.uniforms = createUniformBuffer(device, 'scene3d-finishing', UNIFORM_FLOATS * 4)
  }

  /** Surfaces that stand close together shade each other; `aux` tells where they lie. */
  occlude(light: GPUTexture, aux: GPUTexture, settings: OcclusionSettings): GPUTexture {
    const { centre, zoom, intensity } = settings
    const shaded = this.texture('occluded', light)
    this.draw(
      'occludeFragment',
      shaded,
      [light, aux],
      [...[centre.x, centre.y, zoom, occlusionReach(settings), intensity]],
    )
    return shaded
  }

  /** Lays a slab of the scene, as the open lens sees it, over those behind it; `aux` tells where it lies. */
  layThroughLens(
    light: GPUTexture,
    aux: GPUTexture,
    dof: DepthOfFieldRequest,
    slab: DepthSlab,
    isFirst: boolean,
  ): GPUTexture {
    const slabs = this.texture('slabs', light)
    const loadOp = isFirst ? 'clear' : 'load'
    const { values, reach, tile } = lensUniforms(dof, slab, light.height)
    if (reach < SHARP_PX) {
      this.draw('coverFragment', slabs, [light], {}, loadOp)
      return slabs
    }
    const levels = 1 + Math.ceil(Math.log2(Math.max(1, reach)))
    const tiles = { width: Math.ceil(light.width / tile), height: Math.ceil(light.height / tile) }
    const [widest, spread] = [this.texture(`widest-${tile}`, tiles), this.texture(`spread-${tile}`, tiles)]
    const spreading = this.halvings('spreadingFragment', [light, aux], levels, values)
    const sources = this.halvings('sourceFragment', [light, aux], levels, values)
    this.draw('widestFragment', widest, [light, aux], values)
    this.draw('spreadFragment', spread, [widest], values)
    // What is soft all over needs fewer px.
    const shrink = slab.blur.least >= 2 * SOFT_PX ? 4 : slab.blur.least >= SOFT_PX ? 2 : 1
    const size = { width: Math.ceil(light.width / shrink), height: Math.ceil(light.height / shrink) }
    const soft = shrink === 1 ? slabs : this.texture(`soft-${shrink}`, size)
    const gathered = [light, spread, spreading, sources, aux]
    this.draw('gatherFragment', soft, gathered, values, shrink === 1 ? loadOp : 'clear')
    if (soft !== slabs) this.draw('enlargeFragment', slabs, [soft], {}, loadOp)
    return slabs
  }

  enlarge(light: GPUTexture, size: Size): GPUTexture {
    const enlarged = this.texture('enlarged', size)
    this.draw('enlargeFragment', enlarged, [light], {})
    return enlarged
  }

  /** Answers the sum so far; the first sample starts it. */
  accumulate(sample: GPUTexture, index: number, count: number): GPUTexture {
    const sum = this.texture('sum', sample)
    this.draw('accumulateFragment', sum, [sample], { step: [1 / count, 0] }, index === 0 ? 'clear' : 'load')
    return sum
  }

  /** The textures are drawn into again by the next frame. */
  finish(
    light: GPUTexture,
    { bloom, exposure, toneMapping, glowBlending }: FinishingSettings,
  ): { color: GPUTexture; glow: GPUTexture | null } {
    const tones = { gain: 2 ** exposure, toneMapping: TONE_MAPPINGS[toneMapping] }
    const glow = bloom && this.texture('glow', light)
    if (bloom && glow) {
      const settings = { ...tones, bloom: bloom.intensity, encodedGlow: glowBlending === 'srgb' }
      const levels = levelWeights(bloom)
      this.draw('glowFragment', glow, [light, ...this.bloomLevels(light, bloom)], { ...settings, levels })
    }
    if (exposure === 0 && toneMapping === 'none') return { color: light, glow }
    const color = this.texture('color', light)
    this.draw('finishFragment', color, [light], tones)
    return { color, glow }
  }

  /** To be called once a render is submitted. */
  endRender(): void {
    this.renders++
    this.freeUnused(KEPT_RENDERS)
  }

  /** Of the textures those that so many of the last renders did without. */
  freeUnused(renders: number): void {
    for (const [name, { texture, usedAt }] of this.textures) {
      if (this.renders - usedAt <= renders) continue
      texture.destroy()
      this.textures.delete(name)
    }
  }

  private bloomLevels(light: GPUTexture, { threshold }: BloomSettings): GPUTexture[] {
    let source = this.texture('bright', light)
    this.draw('brightFragment', source, [light], { threshold })
    return Array.from({ length: BLOOM_LEVELS }, (_, index) => {
      const size = {
        width: Math.max(1, Math.floor(source.width / 2)),
        height: Math.max(1, Math.floor(source.height / 2)),
      }
      const level = this.texture(`level-${index}`, size)
      const scratch = this.texture(`scratch-${index}`, size)
      this.draw('halveFragment', level, [source], {})
      this.draw('blurFragment', scratch, [level], { step: [1, 0] })
      this.draw('blurFragment', level, [scratch], { step: [0, 1] })
      source = level
      return level
    })
  }

  /** What the pass makes of the picture, with smaller ones of it as further levels. */
  private halvings(
    first: PassName,
    pictures: readonly [GPUTexture, GPUTexture],
    most: number,
    values: readonly number[],
  ): GPUTexture {
    const [{ width, height }] = pictures
    const levels = Math.min(most, 1 + Math.floor(Math.log2(Math.max(width, height))))
    const texture = this.texture(`${first}-${levels}`, { width, height }, levels)
    const level = (baseMipLevel: number) => texture.createView({ baseMipLevel, mipLevelCount: 1 })
    this.draw(first, level(0), pictures, values)
    for (let index = 1; index < levels; index++) {
      this.draw('halveFragment', level(index), [level(index - 1)], {})
    }
    return texture
  }

  private texture(name: string, { width, height }: Size, levels = 1): GPUTexture {
    const held = this.textures.get(name)?.texture
    const fits = held?.width === width && held.height === height && held.mipLevelCount === levels
    const texture = fits
      ? held
      : createFrameTexture(this.device, `scene3d-${name}`, { width, height }, FORMAT, 1, levels)
    if (!fits) held?.destroy()
    this.textures.set(name, { texture, usedAt: this.renders })
    return texture
  }

  /** Submits at once, so that the uniforms written before belong to this draw alone. */
  private draw(
    name: PassName,
    target: GPUTexture | GPUTextureView,
    textures: readonly (GPUTexture | GPUTextureView)[],
    values: Uniforms | readonly number[],
    loadOp: GPULoadOp = 'clear',
  ): void {
    const { device } = this
    const block = new Float32Array(UNIFORM_FLOATS)
    block.set('length' in values ? values : uniformFloats(values))
    device.queue.writeBuffer(this.uniforms, 0, block)
    const views = textures.map(viewOf)
    const resources = PASSES[name].map((kind): GPUBindingResource => {
      if (kind === 'uniform') return { buffer: this.uniforms }
      return kind === 'sampler' ? this.sampler : views.shift()!
    })
    const pass = this.pass(name)
    const encoder = device.createCommandEncoder({ label: 'scene3d-finishing' })
    encodeFullScreen(encoder, viewOf(target), pass.pipeline, bindPass(device, pass, resources), loadOp)
    device.queue.submit([encoder.finish()])
  }

  private pass(name: PassName): FullScreenPass {
    return fullScreenPass(this.device, {
      label: `scene3d-${name}`,
      code: FINISHING_WGSL,
      entryPoint: name,
      format: FORMAT,
      bindings: PASSES[name],
      blend: BLENDS[name],
    })
  }
}

function viewOf(texture: GPUTexture | GPUTextureView): GPUTextureView {
  return 'createView' in texture ? texture.createView() : texture
}

/** How far surfaces shade each other, in px of the scene. */
export function occlusionReach({ radius, focusDistance, zoom }: OcclusionSettings): number {
  return (radius * focusDistance) / zoom
}

function uniformFloats(values: Uniforms): number[] {
  const { step = [0, 0], threshold = 0, gain = 1, toneMapping = 0, bloom = 0, levels = [] } = values
  return [...step, threshold, gain, toneMapping, bloom, values.encodedGlow ? 1 : 0, 0, ...levels]
}

/** A small radius keeps to the finest level, a large one spreads over all. */
export function levelWeights({ radius }: BloomSettings): number[] {
  const weights = Array.from({ length: BLOOM_LEVELS }, (_, level) => (0.15 + 0.85 * radius) ** level)
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  return weights.map((weight) => weight / total)
}
