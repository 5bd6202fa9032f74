import type { CanvasSettings } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { buildGpuEffectList } from '@/effects/effect-list'
import type { EffectsPipeline } from '@/effects/pipeline'
import type { EffectChainEntry } from '@/effects/records'
import type { RenderContext, ShapeMaskRecord } from '../records'
import { compositeCanvas } from './composite-canvas'
import { applyLayerMasks } from './shape-masks'

export const EFFECTS_UNAVAILABLE = 'GPU effects are unavailable for visual evidence.'

const log = createLogger('LayerEffects')

/**
 * Draws the result over the layer, outside batches, and answers the pipeline's own picture of it; null: the layer stays as
 * it is.
 */
export function applyLayerGpuEffects(
  context: Canvas2D,
  canvas: Pick<CanvasSettings, 'colorSpace' | 'strictEffects'>,
  effects: readonly EffectChainEntry[],
  engine: EffectsPipeline,
): OffscreenCanvas | null {
  if (effects.length === 0) return null
  try {
    const output = engine.applyEffectsToCanvas(context.canvas, effects, canvas.colorSpace)
    if (!output && canvas.strictEffects) throw new Error('A GPU effect did not produce visual evidence.')
    if (!output || engine.isBatching()) return output
    compositeCanvas(context, output, 'copy')
    return output
  } catch (error) {
    if (canvas.strictEffects) throw error
    log.warn('GPU effects failed, keeping the layer without them', { error })
    return null
  }
}

/** Names a layer that has an effect which nothing here draws. */
export function reportUndrawnEffects(
  item: TimelineItem,
  effects: readonly EffectEntry[],
  { canvasSettings, reportLeftOut }: RenderContext,
): void {
  // Posterize Time acts on the frame that the layer's values are taken from.
  const undrawn = effects.find(({ effect: { gpuEffectType: type } }) => {
    const definition = getGpuEffect(type)
    return type !== 'gpu-posterize-time' && (!definition || definition.category === 'time')
  })
  if (!undrawn) return
  const reason = `Its effect "${undrawn.effect.gpuEffectType}" cannot be drawn yet.`
  if (canvasSettings.strictEffects) throw new Error(reason)
  reportLeftOut(item.id, reason)
}

export interface EffectInputs {
  /** Other layers that the effects read. */
  pictureOf?(itemId: string): OffscreenCanvas | undefined
  /** The result may stay on the GPU. */
  takesTexture?: boolean
}

interface FinishedLayer {
  source: OffscreenCanvas
  /** Of the texture pool, straight alpha; takes the place of `source`. */
  gpuTexture?: GPUTexture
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
  { pictureOf, takesTexture = false }: EffectInputs = {},
): Promise<FinishedLayer> {
  const { canvasSettings: canvas, canvasPool: pool } = rctx
  const scale = outputScale(canvas).uniform
  const seconds = canvas.effectTimeSeconds ?? frame / canvas.fps
  const chain = buildGpuEffectList(effects, seconds, scale, pictureOf)
  const engine = chain.length > 0 ? await rctx.effectsPipeline() : null
  if (chain.length > 0 && !engine && canvas.strictEffects) throw new Error(EFFECTS_UNAVAILABLE)
  if (masks.length === 0 && !engine) return { source, poolCanvases: [], lacksEffects: chain.length > 0 }

  const { width, height } = source
  const result = pool.acquire({ width, height })
  try {
    if (masks.length > 0) applyLayerMasks(result.ctx, source, masks, pool)
    else result.ctx.drawImage(source, 0, 0)
    const gpuTexture = engine && takesTexture && effectsAsTexture(result.canvas, chain, engine, rctx)
    if (gpuTexture) return { source, gpuTexture, poolCanvases: [result.canvas], lacksEffects: false }
    const output = engine && applyLayerGpuEffects(result.ctx, canvas, chain, engine)
    return {
      source: output && engine.isBatching() ? output : result.canvas,
      poolCanvases: [result.canvas],
      lacksEffects: chain.length > 0 && !output,
    }
  } catch (error) {
    pool.release(result.canvas)
    throw error
  }
}

/** Spares the way over a canvas, which holds the layer only to be uploaded again. */
function effectsAsTexture(
  layer: OffscreenCanvas,
  chain: readonly EffectChainEntry[],
  engine: EffectsPipeline,
  { gpu, canvasSettings: canvas }: RenderContext,
): GPUTexture | null {
  // Textures of the pool hold 8 bits, and no light above white.
  if (canvas.hdrPeak > 1) return null
  const texture = gpu.ensureTexturePool().acquire(layer.width, layer.height)
  try {
    if (engine.applyEffectsToTexture(layer, chain, texture, canvas.colorSpace)) return texture
  } catch (error) {
    log.debug('The effects of a layer go over a canvas', error)
  }
  gpu.texturePool?.release(texture)
  return null
}
