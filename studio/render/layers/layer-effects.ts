import type { CanvasSettings } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'
import type { EffectEntry } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { buildGpuEffectList } from '@/effects/effect-list'
import type { EffectsPipeline } from '@/effects/pipeline'
import type { EffectChainEntry } from '@/effects/records'
import type { RenderContext, ShapeMaskRecord } from '../records'
import { applyLayerMasks } from './shape-masks'

export const EFFECTS_UNAVAILABLE = 'GPU effects are unavailable for visual evidence.'

const log = createLogger('LayerEffects')

/** Draws the result over the layer; inside a batch the answer is the picture instead, which is the pipeline's. */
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
    context.save()
    context.resetTransform()
    context.globalAlpha = 1
    context.globalCompositeOperation = 'copy'
    context.drawImage(output, 0, 0)
    context.restore()
    return null
  } catch (error) {
    if (canvas.strictEffects) throw error
    log.warn('GPU effects failed, keeping the layer without them', { error })
    return null
  }
}

/** A drawn layer cut by the masks above it, then with its effects; the pooled canvases are the caller's. */
export async function applyMasksAndEffects(
  source: OffscreenCanvas,
  masks: readonly ShapeMaskRecord[],
  effects: readonly EffectEntry[],
  frame: number,
  rctx: RenderContext,
  pictureOf?: (itemId: string) => OffscreenCanvas | undefined,
): Promise<{ source: OffscreenCanvas; poolCanvases: OffscreenCanvas[] }> {
  const { canvasSettings: canvas, canvasPool: pool } = rctx
  const scale = outputScale(canvas).uniform
  const seconds = canvas.effectTimeSeconds ?? frame / canvas.fps
  const chain = buildGpuEffectList(effects, seconds, scale, pictureOf)
  const engine = chain.length > 0 ? await rctx.effectsPipeline() : null
  if (chain.length > 0 && !engine && canvas.strictEffects) throw new Error(EFFECTS_UNAVAILABLE)
  if (masks.length === 0 && !engine) return { source, poolCanvases: [] }

  const { width, height } = source
  const result = pool.acquire({ width, height })
  try {
    if (masks.length > 0) applyLayerMasks(result.ctx, source, masks, pool)
    else result.ctx.drawImage(source, 0, 0)
    const batched = engine && applyLayerGpuEffects(result.ctx, canvas, chain, engine)
    return { source: batched ?? result.canvas, poolCanvases: [result.canvas] }
  } catch (error) {
    pool.release(result.canvas)
    throw error
  }
}
