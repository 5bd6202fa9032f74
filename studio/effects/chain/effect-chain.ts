/*
 * Encodes a list of effects as GPU passes, where the result of one is the input of the next. `run`
 * moves the picture back and forth between the chain's two textures and sends each effect down one
 * of three paths: fragment passes, a compute pass or a custom shader. Each path reports how many
 * passes it drew, and 0 means that the effect is skipped and the picture stays where it was.
 * Uniform buffers, data textures and bind groups outlive a run and are used again. Callers may
 * await `prepare` first, then call `run`, submit the encoder and call `afterSubmit`.
 */
import type { Rect } from '@/base/geometry'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { encodeFullScreen } from '@/gpu/full-screen'
import type { CompiledShader } from '@/gpu/records'
import { encodeCustomShaderPass } from '@/gpu/shaders/encode-pass'
import { copySourceToTexture, mediaSourceSize } from '@/gpu/source-upload'
import type { EffectChainEntry } from '../records'
import { effectPassCount, layerInputCount, resolveEffectParams } from '../resolve-params'
import type { BindGroups } from './bind-groups'
import { type ChainFormat, type ChainTexture, type ChainTextures, scratchFormatOf } from './chain-textures'
import { CompiledEffects, readsMaxLight, variantsOf } from './compiled-effects'
import { DataTextures } from './data-textures'
import type { TexturePasses } from './texture-passes'

/** Holds the most uniforms that a built-in effect packs. */
const UNIFORM_SLOT_BYTES = 512

export interface ChainSettings {
  colorSpace: PredefinedColorSpace
  linearLight: boolean
  shaderMode: 'preview' | 'export'
  /** Light of the brightest pixel, where 1 is display white. */
  hdrPeak: number
  /** All that the effects change, in pixels; the rest of the picture is transparent. */
  part?: Rect
}

/**
 * The state of a single run. `slot` and `layerCount` start at 0 and grow from effect to effect.
 */
interface ChainRun extends ChainSettings {
  /** A custom shader submits the encoder and puts a new one here. */
  encoder: { current: GPUCommandEncoder }
  textures: ChainTextures
  holdsHdr: boolean
  /** Passes drawn so far: each has uniforms of its own, as all are submitted together. */
  slot: number
  /**
   * Also the index of the next free layer texture, so that the pictures of two effects in a run
   * don't overwrite each other.
   */
  layerCount: number
}

/** Runs effects one after another over a picture. */
export class EffectChain {
  private readonly compiled: CompiledEffects
  private readonly dataTextures: DataTextures
  private readonly sampler: GPUSampler
  /** By slot. Some effects read a texture alone and have none. */
  private readonly uniforms = new Map<number, GPUBufferBinding>()
  /**
   * Nothing is written to it, and WebGPU textures start out as zeros, so it reads as transparent.
   */
  private readonly emptyLayer: ChainTexture

  constructor(
    private readonly device: GPUDevice,
    private readonly bindGroups: BindGroups,
    private readonly texturePasses: TexturePasses,
  ) {
    this.compiled = CompiledEffects.forDevice(device)
    this.dataTextures = new DataTextures(device)
    this.sampler = device.createSampler({ minFilter: 'linear', magFilter: 'linear' })
    const texture = device.createTexture({
      label: 'effect-layer-empty',
      size: [1, 1],
      format: 'rgba8unorm',
      usage: GPUTextureUsage.TEXTURE_BINDING,
    })
    this.emptyLayer = { texture, view: texture.createView() }
  }

  async prepare(
    entries: readonly EffectChainEntry[],
    format: ChainFormat,
    linearLight: boolean,
  ): Promise<void> {
    const between = scratchFormatOf(format)
    await Promise.all(
      entries.flatMap(({ type }) => {
        // Unknown types and custom shaders have nothing to prepare here.
        const definition = getGpuEffect(type)
        if (!definition || definition.custom) return []
        return variantsOf(definition, format, between, linearLight).map((variant) =>
          this.compiled.prepare(definition, variant),
        )
      }),
    )
  }

  /**
   * The texture that holds the result: the output, where the last effect can write to it. The input stays as it is unless
   * it is one of the chain's own. The caller submits the encoder and then calls `afterSubmit`.
   */
  run(
    encoder: { current: GPUCommandEncoder },
    textures: ChainTextures,
    entries: readonly EffectChainEntry[],
    settings: ChainSettings,
    input = textures.first,
    output?: ChainTexture,
  ): ChainTexture {
    const holdsHdr = textures.format !== 'rgba8unorm'
    const run: ChainRun = { ...settings, encoder, textures, holdsHdr, slot: 0, layerCount: 0 }
    if (holdsHdr) this.texturePasses.setPeak(run.hdrPeak)

    let current = input
    // The one of the chain's two textures that doesn't hold the picture. With an input from
    // outside, the first target is `first`, then `second`, then `first` again.
    const free = () => (current === textures.first ? textures.second : textures.first)
    let isCompressed = false
    // Switches the picture between its compressed and its expanded form, which takes a pass of its
    // own. Nothing happens if it already has the wanted form, so neighbouring effects with the
    // same need share one switch.
    const setCompressed = (compressed: boolean) => {
      if (compressed === isCompressed) return
      const target = free()
      const pass = compressed ? 'compress' : 'expand'
      this.texturePasses.encode(encoder.current, pass, current.texture, target.texture)
      isCompressed = compressed
      current = target
    }

    for (const entry of entries) {
      const definition = getGpuEffect(entry.type)
      if (!definition) continue
      // In a chain with light above display white, effects work on the compressed picture, except
      // those that handle such light themselves, and these only in linear light.
      setCompressed(holdsHdr && !(run.linearLight && readsMaxLight(definition)))
      // In a floating-point chain an expanding pass may still follow, so the last effect isn't the
      // last to write. A compute effect writes through a storage binding, which an output from
      // outside needn't allow.
      const isLast = entry === entries.at(-1) && !holdsHdr && !definition.compute
      // The pipelines are built for the chain's format, so an output of another format is passed
      // over. Callers must go by the returned texture.
      const target = isLast && output?.texture.format === textures.format ? output : free()
      const passes = this.drawEffect(run, entry, definition, current, target)
      // After 0 passes the picture is still in `current`, and the next effect can take the same
      // target.
      if (passes > 0) current = target
      run.slot += passes
    }
    // The result leaves the chain expanded, whatever the last effect needed.
    setCompressed(false)
    return current
  }

  /**
   * Textures that were evicted during the run may still be bound in its commands, and submitting
   * commands that use a destroyed texture fails.
   */
  afterSubmit(): void {
    this.dataTextures.destroyRetired()
  }

  /**
   * The compiled effects stay, as other chains on the device share them; so do the bind groups and
   * texture passes that the constructor was given.
   */
  destroy(): void {
    for (const { buffer } of this.uniforms.values()) buffer.destroy()
    this.dataTextures.destroy()
    this.emptyLayer.texture.destroy()
  }

  /** How many passes it drew; with none the input keeps the picture. */
  private drawEffect(
    run: ChainRun,
    entry: EffectChainEntry,
    definition: GpuEffectDefinition,
    input: ChainTexture,
    output: ChainTexture,
  ): number {
    // Comes before the parameters are resolved, as custom shaders get those of the entry directly.
    if (definition.custom) return this.drawCustom(run, entry, definition as CompiledShader, input, output)
    const values = resolveEffectParams(definition, entry.params, run.colorSpace)
    if (definition.compute) return this.drawCompute(run, entry, definition, values, input, output)
    return this.drawFragments(run, entry, definition, values, input, output)
  }

  private drawFragments(
    run: ChainRun,
    entry: EffectChainEntry,
    definition: GpuEffectDefinition,
    values: EffectValues,
    input: ChainTexture,
    output: ChainTexture,
  ): number {
    const { textures, holdsHdr } = run
    const whole = { x: 0, y: 0, width: textures.width, height: textures.height }
    const linear = run.linearLight && definition.averagesLight === true
    // Looked up first, so that a refused effect gives up before any layer is uploaded.
    const final = this.compiled.fragment(definition, { format: textures.format, linear, hdr: holdsHdr })
    const data =
      definition.dataTexture &&
      this.dataTextures.textureOf(
        entry.id,
        definition.id,
        definition.dataTexture,
        values,
        run.colorSpace,
        textures,
      )
    // `data` is undefined for an effect without a data texture, which goes on, and null when the
    // texture can't be had, which skips the effect.
    if (!final || data === null) return 0

    const shared: GPUBindGroupEntry[] = []
    if (data) shared.push({ binding: 3, resource: data.view })
    if (definition.readsInput) shared.push({ binding: 4, resource: input.view })
    this.layerViews(run, layerPictures(entry, definition)).forEach((resource, index) => {
      shared.push({ binding: 5 + index, resource })
    })

    const passes = effectPassCount(definition, entry.params)
    let source = input
    // With three passes the picture goes from the input to scratch 0, from there to scratch 1 and
    // then to the output.
    for (let pass = 0; pass < passes; pass++) {
      const isLast = pass === passes - 1
      const target = isLast ? output : textures.scratchPair()[pass % 2]!
      // The scratch textures can have another format than the chain, 16-bit floats in an 8-bit
      // one, so these passes need a variant of their own.
      const variant = { format: target.texture.format, linear, hdr: holdsHdr }
      const compiled = isLast ? final : this.compiled.fragment(definition, variant)
      // The passes so far wrote to scratch textures alone, so the input still holds the picture.
      if (!compiled) return 0
      const bindings: GPUBindGroupEntry[] = [
        { binding: 0, resource: this.sampler },
        { binding: 1, resource: source.view },
      ]
      const uniforms = this.writeUniforms(run, entry, definition, values, pass)
      if (uniforms) bindings.push({ binding: 2, resource: uniforms })
      const bindGroup = this.bindGroups.of(compiled.layout, [...bindings, ...shared])
      // Passes before the last can be limited to an area that the effect works out; the last one
      // covers the part, or the whole picture.
      const area = isLast ? undefined : definition.passArea?.(values, pass, textures, run.part ?? whole)
      // Around a part both textures between the passes begin dark.
      const loadOp = area && (pass > 1 || !run.part) ? 'load' : 'clear'
      encodeFullScreen(
        run.encoder.current,
        target.view,
        compiled.pipeline,
        bindGroup,
        loadOp,
        area ?? run.part,
      )
      source = target
    }
    return passes
  }

  private drawCompute(
    run: ChainRun,
    entry: EffectChainEntry,
    definition: GpuEffectDefinition,
    values: EffectValues,
    input: ChainTexture,
    output: ChainTexture,
  ): number {
    const { width, height, format } = run.textures
    const compiled = this.compiled.compute(definition, format)
    if (!compiled) return 0
    const bindings: GPUBindGroupEntry[] = [
      { binding: 0, resource: input.view },
      { binding: 1, resource: output.view },
    ]
    const uniforms = this.writeUniforms(run, entry, definition, values, 0)
    if (uniforms) bindings.push({ binding: 2, resource: uniforms })
    const pass = run.encoder.current.beginComputePass()
    pass.setPipeline(compiled.pipeline)
    pass.setBindGroup(0, this.bindGroups.of(compiled.layout, bindings))
    // The effect turns the size of the whole texture into workgroup counts; the part isn't
    // considered.
    pass.dispatchWorkgroups(...definition.compute!.dispatch(width, height))
    pass.end()
    return 1
  }

  private drawCustom(
    run: ChainRun,
    entry: EffectChainEntry,
    definition: CompiledShader,
    input: ChainTexture,
    output: ChainTexture,
  ): number {
    const { encoder, textures, holdsHdr } = run
    const values = { ...entry.params, fxColorSpace: run.colorSpace }
    const uniforms = this.writeUniforms(run, entry, definition, values, 0)
    // Without uniforms a custom shader isn't drawn, unlike a built-in effect.
    if (!uniforms) return 0
    // In a floating-point chain the shader draws between two 8-bit textures, with a copy before
    // and a copy after.
    const [source, target] = holdsHdr ? textures.detourPair() : [input, output]
    if (holdsHdr) this.texturePasses.encode(encoder.current, 'copy', input.texture, source.texture)
    const didDraw = encodeCustomShaderPass({
      device: this.device,
      encoder,
      definition,
      effect: entry,
      sampler: this.sampler,
      input: source.view,
      output: target.view,
      width: textures.width,
      height: textures.height,
      uniforms: uniforms.buffer,
      inputViews: this.layerViews(run, layerPictures(entry, definition)),
      mode: run.shaderMode,
    })
    if (!didDraw) return 0
    // Reads `encoder.current` afresh, because the shader pass may have replaced the encoder.
    if (holdsHdr) this.texturePasses.encode(encoder.current, 'copy', target.texture, output.texture)
    return 1
  }

  private writeUniforms(
    run: ChainRun,
    entry: EffectChainEntry,
    definition: GpuEffectDefinition,
    values: EffectValues,
    pass: number,
  ): GPUBufferBinding | null {
    const { width, height } = run.textures
    const packed = definition.packUniforms(values, width, height, entry.timeSeconds, pass)
    if (!packed) return null
    // An effect with two passes at slot 0 takes 0 and 1, and the next one starts at 2. Buffer
    // writes reach the queue ahead of the commands being encoded, so two passes with one buffer
    // would both see the later values.
    const slot = run.slot + pass
    let uniforms = this.uniforms.get(slot)
    // Buffers grow but don't shrink: 48 bytes get a buffer of 512, 600 bytes one of 600. The same
    // binding object is returned while the buffer fits, which lets `BindGroups` recognise it; a
    // new buffer comes with a new object and so with a new bind group.
    if (!uniforms || uniforms.buffer.size < packed.byteLength) {
      uniforms?.buffer.destroy()
      const size = Math.max(UNIFORM_SLOT_BYTES, packed.byteLength)
      const usage = GPUBufferUsage.UNIFORM | GPUBufferUsage.COPY_DST
      uniforms = { buffer: this.device.createBuffer({ label: `effect-uniforms-${slot}`, size, usage }) }
      this.uniforms.set(slot, uniforms)
    }
    this.device.queue.writeBuffer(uniforms.buffer, 0, packed)
    return uniforms
  }

  /** A missing picture, or one of another size than the chain's, reads as transparent. */
  private layerViews(run: ChainRun, pictures: readonly (CanvasImageSource | undefined)[]): GPUTextureView[] {
    return pictures.map((picture) => {
      if (!picture) return this.emptyLayer.view
      const { width, height } = mediaSourceSize(picture)
      // Pictures aren't scaled to fit; both sides must match exactly.
      if (width !== run.textures.width || height !== run.textures.height) return this.emptyLayer.view
      const layer = run.textures.layer(run.layerCount++)
      copySourceToTexture(this.device, picture, layer.texture, { colorSpace: run.colorSpace })
      return layer.view
    })
  }
}

function layerPictures(
  entry: EffectChainEntry,
  definition: GpuEffectDefinition,
): (CanvasImageSource | undefined)[] {
  // Such an effect reads the single `layer`; the others read `layers`. The list has as many items
  // as the effect has inputs, so that the bindings stay complete: with three inputs and one layer
  // it is that layer and twice undefined.
  if (definition.layerInput) return [entry.layer]
  return Array.from({ length: layerInputCount(definition) }, (_, index) => entry.layers?.[index])
}
