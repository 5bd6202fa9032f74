/*
 * Cuts a drawn layer by shape masks, runs its GPU effects on the cut picture, and names effects
 * that can't be drawn. How a failure ends depends mainly on `strictEffects`: with it the functions
 * here throw, without it the layer goes on without the effects and is marked or reported.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { CanvasSettings } from '@/animation/records'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { buildGpuEffectList } from '@/effects/effect-list'
import type { CompiledShader } from '@/gpu/records'
import { CustomShaderError } from '@/gpu/shaders/custom-shader-error'
import { shaderStatus } from '@/gpu/shaders/shader-status'
import type { RenderContext, ShapeMaskRecord } from '../records'
import { compositeCanvas } from './composite-canvas'
import { applyLayerMasks } from './shape-masks'

export const EFFECTS_UNAVAILABLE = 'GPU effects are unavailable for visual evidence.'

const log = createLogger('LayerEffects')

/** Null when nothing came of it: a layer then keeps its look, unless someone takes the picture as proof. */
export function runLayerEffects<Result>(
  { strictEffects }: Pick<CanvasSettings, 'strictEffects'>,
  apply: () => Result | null,
): Result | null {
  try {
    const result = apply()
    // Caught just below and thrown again there, since `strictEffects` is set.
    if (!result && strictEffects) throw new Error('A GPU effect did not produce visual evidence.')
    return result
  } catch (error) {
    // An error in a custom shader gets through even when effects aren't strict.
    if (strictEffects || error instanceof CustomShaderError) throw error
    log.warn('GPU effects zero-copy path failed, skipping', { error })
    return null
  }
}

/** Names a layer that has an effect which nothing here draws. */
export function reportUndrawnEffects(
  item: TimelineItem,
  effects: readonly EffectEntry[],
  { canvasSettings, reportLeftOut }: RenderContext,
): void {
  // Reasons of null fall out through the empty array, and just the first one left is reported for
  // the layer.
  const [reason] = effects.flatMap(({ effect }) => whyUndrawn(effect.gpuEffectType) ?? [])
  if (!reason) return
  if (canvasSettings.strictEffects) throw new TextError(reason)
  reportLeftOut(item.id, reason)
}

function whyUndrawn(type: string): Reason | null {
  const definition = getGpuEffect(type)
  if (!definition) return newReason('errors.effectUnknown', { name: type })
  if (!definition.custom) return null
  const { state, message } = shaderStatus(definition as CompiledShader)
  // A shader that is still compiling isn't reported, as it may yet be ready.
  if (state === 'ready' || state === 'compiling') return null
  const undrawn = newReason('errors.shaderUndrawn', { name: definition.name })
  return { ...undrawn, message: message ?? undrawn.message }
}

/** Other layers that the effects read. */
export type PictureOf = (itemId: string) => OffscreenCanvas | undefined

/**
 * With no masks and no engine, `source` is the caller's own canvas and the pool list is empty.
 * Otherwise the one pooled canvas is `source` itself, so it may be released only after its last
 * use.
 */
interface FinishedLayer {
  source: OffscreenCanvas
  poolCanvases: OffscreenCanvas[]
  /** The GPU refused them. */
  lacksEffects: boolean
}

/** A drawn layer cut by the masks above it, then with its effects; the pooled canvases are the caller's. */
export async function applyMasksAndEffects(
  source: OffscreenCanvas,
  masks: readonly ShapeMaskRecord[],
  effects: readonly EffectEntry[],
  frame: number,
  rctx: RenderContext,
  pictureOf?: PictureOf,
): Promise<FinishedLayer> {
  const { canvasSettings: canvas, canvasPool: pool } = rctx
  const scale = outputScale(canvas).uniform
  // A set effect time wins over the frame's own, which is 1.5 seconds for frame 45 at 30 fps.
  const seconds = canvas.effectTimeSeconds ?? frame / canvas.fps
  const chain = buildGpuEffectList(effects, seconds, scale, pictureOf)
  const engine = chain.length > 0 ? await rctx.effectsPipeline() : null
  if (chain.length > 0 && !engine && canvas.strictEffects) throw new Error(EFFECTS_UNAVAILABLE)
  // Waited for here because the effects are applied in a synchronous call further down.
  await engine?.prepare(chain)
  // Nothing would change the picture, so no copy is made; effects that found no engine are still
  // marked as lacking.
  if (masks.length === 0 && !engine) return { source, poolCanvases: [], lacksEffects: chain.length > 0 }

  const { width, height } = source
  const result = pool.acquire({ width, height })
  try {
    if (masks.length > 0) applyLayerMasks(result.ctx, source, masks, pool)
    else result.ctx.drawImage(source, 0, 0)
    const output =
      engine &&
      runLayerEffects(canvas, () => engine.applyEffectsToCanvas(result.canvas, chain, canvas.colorSpace))
    // Replaces the masked picture instead of lying over it, or the look without effects would show
    // through clear parts.
    if (output) compositeCanvas(result.ctx, output, 'copy')
    return {
      source: result.canvas,
      poolCanvases: [result.canvas],
      lacksEffects: chain.length > 0 && !output,
    }
  } catch (error) {
    // After a throw the caller never learns of this canvas, so it has to go back here.
    pool.release(result.canvas)
    throw error
  }
}
