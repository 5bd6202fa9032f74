/*
 * Builds the render and compute pipelines of effects and keeps them by device, effect and variant.
 * `prepare` compiles without blocking and settles when the outcome is known, while `fragment` and
 * `compute` return a pipeline at once and make it on the spot if it is absent. Both ways fill the
 * same maps, so a prepared pipeline is found later by the same key. An effect that the GPU refuses
 * goes into `failed`, after which the lookups return null for it.
 */
import { scheduleBackgroundWork } from '@/base/background-work'
import { createLogger } from '@/base/logger'
import { gpuEffectRegistry } from '@/document/core/effect-registry'
import type { GpuEffectDefinition } from '@/document/records'
import { drawsOnProcessor } from '@/gpu/device'
import { EFFECT_PRELUDE_WGSL } from '../prelude'
import { layerInputCount } from '../resolve-params'

const log = createLogger('GpuEffects')

const WARM_UP_DELAY_MS = 5_000

/** The most light that an average lets through where the chain holds more than display white. */
const MAX_LIGHT = 64

export interface FragmentVariant {
  format: GPUTextureFormat
  /** Averages are taken in linear light. */
  linear: boolean
  /** The chain holds light above display white. */
  hdr: boolean
}

/**
 * The layout goes with its pipeline because bind groups have to be made against it.
 */
export interface CompiledPass<Pipeline> {
  pipeline: Pipeline
  layout: GPUBindGroupLayout
}

/**
 * One module and one layout serve all variants of an effect; `passes` holds the pipelines by
 * `variantKey`.
 */
interface FragmentShader {
  module: GPUShaderModule
  layout: GPUBindGroupLayout
  pipelineLayout: GPUPipelineLayout
  passes: Map<string, CompiledPass<GPURenderPipeline>>
}

/**
 * Weak keys, so that this map doesn't keep a device alive that nothing else uses.
 */
const setsByDevice = new WeakMap<GPUDevice, CompiledEffects>()

/** The pipelines of the effects on one device: made when first used and shared by all chains. */
export class CompiledEffects {
  static forDevice(device: GPUDevice): CompiledEffects {
    let set = setsByDevice.get(device)
    if (!set) {
      set = new CompiledEffects(device)
      setsByDevice.set(device, set)
      // The processor compiles an effect in no time, but its pictures would wait for all of them.
      if ('document' in globalThis && !drawsOnProcessor(device)) set.warmUp()
    }
    return set
  }

  private readonly shaders = new WeakMap<GpuEffectDefinition, FragmentShader>()
  private readonly computePasses = new Map<string, CompiledPass<GPUComputePipeline>>()
  private readonly prepared = new Map<string, Promise<void>>()
  private readonly failed = new WeakSet<GpuEffectDefinition>()
  private isLost = false

  private constructor(private readonly device: GPUDevice) {
    // A lost device ends the warm-up and keeps later compile errors from being counted against an
    // effect.
    void device.lost.then(() => {
      this.isLost = true
    })
  }

  /**
   * Settles once the GPU has taken or refused the effect. It tells only afterwards, and a refused pipeline that is used
   * until then leaves the layer blank.
   */
  prepare(definition: GpuEffectDefinition, variant: FragmentVariant): Promise<void> {
    // The promise itself is kept, so callers that ask during a compilation share it. `compile`
    // catches its errors, so a refusal shows in `failed` and not as a rejection.
    const key = `${definition.id} ${variantKey(variant)}`
    let prepared = this.prepared.get(key)
    if (!prepared) {
      prepared = this.compile(definition, variant)
      this.prepared.set(key, prepared)
    }
    return prepared
  }

  /** Null for an effect that this GPU refuses. */
  fragment(
    definition: GpuEffectDefinition,
    variant: FragmentVariant,
  ): CompiledPass<GPURenderPipeline> | null {
    if (this.failed.has(definition)) return null
    const key = variantKey(variant)
    const known = this.shaders.get(definition)?.passes.get(key)
    if (known) return known
    const shader = this.fragmentShader(definition)
    const descriptor = fragmentDescriptor(definition, shader, variant)
    // This returns a pipeline object even if it is invalid. The error arrives later, so the first
    // calls may still hand out a pipeline that is then refused.
    const pipeline = this.watched(definition, 'pipeline', () => this.device.createRenderPipeline(descriptor))
    const pass = { pipeline, layout: shader.layout }
    shader.passes.set(key, pass)
    return pass
  }

  compute(
    definition: GpuEffectDefinition,
    format: GPUTextureFormat,
  ): CompiledPass<GPUComputePipeline> | null {
    if (this.failed.has(definition)) return null
    // Must have the same form as the key that `compile` writes. The format is enough here, as
    // `linear` and `hdr` don't enter a compute pipeline.
    const key = `${definition.id}-${format}`
    const known = this.computePasses.get(key)
    if (known) return known
    const pass = this.watched(definition, 'compute pipeline', () => {
      const { layout, descriptor } = describeCompute(this.device, definition, format)
      return { pipeline: this.device.createComputePipeline(descriptor), layout }
    })
    this.computePasses.set(key, pass)
    return pass
  }

  /** Compiles the effects that nobody used yet, one at a time, so that adding one shows it at once. */
  private warmUp(): void {
    for (const definition of gpuEffectRegistry.values()) {
      if (definition.custom || definition.compute) continue
      scheduleBackgroundWork(() => this.warmEffect(definition), {
        priority: 'heavy',
        delayMs: WARM_UP_DELAY_MS,
      })
    }
  }

  private async warmEffect(definition: GpuEffectDefinition): Promise<void> {
    // The variants of an 8-bit chain in linear light. An effect with several passes gets two, one
    // for `rgba8unorm` and one for `rgba16float`; other variants wait for their first use.
    for (const variant of variantsOf(definition, 'rgba8unorm', 'rgba16float', true)) {
      // Asked again before each variant, since the device can be lost or the effect refused during
      // the wait.
      if (this.isLost || this.failed.has(definition)) return
      await this.prepare(definition, variant)
    }
  }

  private async compile(definition: GpuEffectDefinition, variant: FragmentVariant): Promise<void> {
    const { device } = this
    try {
      if (definition.compute) {
        // The scope covers the shader module and the layouts. The pipeline needs none, as its
        // asynchronous creation rejects when it fails.
        const { layout, descriptor } = this.watched(definition, 'compute pipeline', () =>
          describeCompute(device, definition, variant.format),
        )
        const pipeline = await device.createComputePipelineAsync(descriptor)
        // Pipeline and layout are stored together, because each call of `describeCompute` makes a
        // new layout.
        this.computePasses.set(`${definition.id}-${variant.format}`, { pipeline, layout })
      } else {
        const shader = this.fragmentShader(definition)
        const pipeline = await device.createRenderPipelineAsync(
          fragmentDescriptor(definition, shader, variant),
        )
        shader.passes.set(variantKey(variant), { pipeline, layout: shader.layout })
      }
    } catch (error) {
      // Errors that follow the loss of the device say nothing about the effect.
      if (!this.isLost)
        this.markFailed(definition, definition.compute ? 'compute pipeline' : 'pipeline', error)
    }
  }

  private fragmentShader(definition: GpuEffectDefinition): FragmentShader {
    let shader = this.shaders.get(definition)
    if (!shader) {
      shader = this.watched(definition, 'pipeline', () => createFragmentShader(this.device, definition))
      this.shaders.set(definition, shader)
    }
    return shader
  }

  /**
   * Error scopes form a stack, so `create` must be synchronous: the scope then encloses its calls
   * alone. The result is returned before the verdict is in, and a scope that can't be popped is
   * ignored.
   */
  private watched<T>(definition: GpuEffectDefinition, kind: string, create: () => T): T {
    this.device.pushErrorScope('validation')
    const made = create()
    void this.device.popErrorScope().then(
      (error) => error && this.markFailed(definition, kind, error.message),
      () => {},
    )
    return made
  }

  private markFailed(definition: GpuEffectDefinition, kind: string, error: unknown): void {
    // Several variants can fail, but the effect is logged once. A single failure shuts it out in
    // all its variants.
    if (this.failed.has(definition)) return
    this.failed.add(definition)
    log.warn(`Failed to create ${kind} for ${definition.id}`, error)
  }
}

/** All that a chain of this format draws the effect with; `between` is the format between its passes. */
export function variantsOf(
  definition: GpuEffectDefinition,
  format: GPUTextureFormat,
  between: GPUTextureFormat,
  linearLight: boolean,
): FragmentVariant[] {
  // `hdr` follows the chain's format and not that of the single target. An 8-bit chain with
  // `rgba16float` between its passes therefore gives two variants that both have `hdr` false.
  const linear = linearLight && definition.averagesLight === true
  const hdr = format !== 'rgba8unorm'
  const formats = definition.passes && between !== format ? [format, between] : [format]
  return formats.map((each) => ({ format: each, linear, hdr }))
}

/**
 * For example `rgba16float-linear-light` when both flags are set.
 */
function variantKey({ format, linear, hdr }: FragmentVariant): string {
  return `${format}${linear ? '-linear' : ''}${hdr ? '-light' : ''}`
}

function createFragmentShader(device: GPUDevice, definition: GpuEffectDefinition): FragmentShader {
  const label = `effect-${definition.id}`
  // An explicit layout, unlike one derived from a pipeline, can be shared, so one bind group fits
  // any variant of the effect.
  const layout = device.createBindGroupLayout({
    label: `${label}-layout`,
    entries: fragmentBindings(definition).map((entry) => ({
      ...entry,
      visibility: GPUShaderStage.FRAGMENT,
    })),
  })
  return {
    module: device.createShaderModule({ label, code: `${EFFECT_PRELUDE_WGSL}\n${definition.shader}` }),
    layout,
    pipelineLayout: device.createPipelineLayout({ label, bindGroupLayouts: [layout] }),
    passes: new Map(),
  }
}

/**
 * The numbers must agree with those that the chain binds. An absent input leaves a gap and doesn't
 * shift the others: two layer inputs take 5 and 6 even if 2, 3 and 4 are unused. Empty objects
 * take the defaults of WebGPU: a filtering sampler, a 2D float texture and a uniform buffer.
 */
function fragmentBindings(definition: GpuEffectDefinition): Omit<GPUBindGroupLayoutEntry, 'visibility'>[] {
  return [
    { binding: 0, sampler: {} },
    { binding: 1, texture: {} },
    ...(definition.uniformSize > 0 ? [{ binding: 2, buffer: {} }] : []),
    ...(definition.dataTexture
      ? [{ binding: 3, texture: { viewDimension: definition.dataTexture.dimension } }]
      : []),
    ...(definition.readsInput ? [{ binding: 4, texture: {} }] : []),
    ...Array.from({ length: layerInputCount(definition) }, (_, index) => ({
      binding: 5 + index,
      texture: {},
    })),
  ]
}

function fragmentDescriptor(
  definition: GpuEffectDefinition,
  shader: FragmentShader,
  variant: FragmentVariant,
): GPURenderPipelineDescriptor {
  const { module, pipelineLayout } = shader
  // Naming a constant that the module doesn't declare is a validation error, so `EFFECT_MAX_LIGHT`
  // is set only where the shader's text mentions it.
  const constants: Record<string, number> = {}
  if (variant.linear) constants.LINEAR_LIGHT = 1
  if (variant.linear && variant.hdr && readsMaxLight(definition)) constants.EFFECT_MAX_LIGHT = MAX_LIGHT
  return {
    label: `effect-${definition.id}-pipeline-${variantKey(variant)}`,
    layout: pipelineLayout,
    vertex: { module, entryPoint: 'vertexMain' },
    fragment: { module, entryPoint: definition.entryPoint, constants, targets: [{ format: variant.format }] },
  }
}

/** Such an effect takes light above display white as it is. */
export function readsMaxLight(definition: GpuEffectDefinition): boolean {
  return definition.averagesLight === true && definition.shader.includes('EFFECT_MAX_LIGHT')
}

function describeCompute(
  device: GPUDevice,
  definition: GpuEffectDefinition,
  format: GPUTextureFormat,
): { layout: GPUBindGroupLayout; descriptor: GPUComputePipelineDescriptor } {
  const label = `effect-${definition.id}-compute`
  // In WGSL the format is part of a storage texture's type, so it has to be written into the text
  // to match the layout below. The search is literal: a declaration with other spacing keeps its
  // format.
  const shader = definition.shader.replaceAll(
    'texture_storage_2d<rgba8unorm, write>',
    `texture_storage_2d<${format}, write>`,
  )
  const module = device.createShaderModule({ label, code: `${EFFECT_PRELUDE_WGSL}\n${shader}` })
  const visibility = GPUShaderStage.COMPUTE
  // Other numbers than for fragments: 0 is the input, 1 the output and 2 the uniforms, and there
  // is no sampler.
  const layout = device.createBindGroupLayout({
    label: `${label}-layout`,
    entries: [
      { binding: 0, visibility, texture: {} },
      { binding: 1, visibility, storageTexture: { format } },
      ...(definition.uniformSize > 0 ? [{ binding: 2, visibility, buffer: {} }] : []),
    ],
  })
  const descriptor = {
    label: `${label}-pipeline`,
    layout: device.createPipelineLayout({ label, bindGroupLayouts: [layout] }),
    compute: { module, entryPoint: definition.entryPoint },
  }
  return { layout, descriptor }
}
