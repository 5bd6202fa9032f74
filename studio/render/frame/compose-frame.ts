import type { Canvas2D } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'
import { canvasBlendOperation } from '@/gpu/compositing/blend-modes'
import type { LayerResult, LayerStack, RenderContext } from '../records'
import { CanvasComposition } from './canvas-composition'
import { EncodedComposition } from './encoded-composition'
import { type LayerComposition, type RgbaUnit, releaseLayerResult } from './layer-composition'
import { drawPlainLayer, isPlainLayer, type LayerTask, renderTask } from './layer-tasks'
import { holdsHalfFloats, LinearComposition } from './linear-composition'
import { renderInOrder } from './ordered-renders'
import { transitionSideBlends } from './transition-sides'

/** Layers on their way while an earlier one still waits for its picture. */
const LOOK_AHEAD = 3
const SLOW_TASK_MS = 8

const log = createLogger('FrameComposition')

export interface FrameToCompose {
  stack: LayerStack
  /** The bottom one first. */
  tasks: readonly LayerTask[]
  background?: RgbaUnit | null
}

/** What the GPU refused, as opposed to a layer that can't be drawn. */
class CompositionError extends Error {}

/**
 * Draws a stack in place of what a canvas of its size holds: on the GPU where colours mix in light or a layer has a
 * blend mode that canvases lack. The caller releases the composition.
 */
export async function composeFrameLayers(frame: FrameToCompose, target: Canvas2D): Promise<LayerComposition> {
  try {
    return await compose(frame, await openComposition(frame, target), target)
  } catch (error) {
    if (!(error instanceof CompositionError)) throw error
    log.warn('GPU compositor failed - using Canvas2D blend fallback', error.cause)
    return compose(frame, new CanvasComposition(frame.stack.rctx), target)
  }
}

/** The same without a canvas; null where light isn't mixed on the GPU, or it failed. The caller releases it. */
export async function composeAsLight({ stack, tasks }: FrameToCompose): Promise<LinearComposition | null> {
  const { gpu } = stack.rctx
  if (!gpu.ensureLinear() || !gpu.linear) return null
  const composition = new LinearComposition(gpu.linear, stack.rctx, stack.frame)
  try {
    await compose({ stack, tasks }, composition, null)
    return composition
  } catch (error) {
    if (!(error instanceof CompositionError)) throw error
    return null
  }
}

async function compose(
  { stack, tasks, background }: FrameToCompose,
  composition: LayerComposition,
  target: Canvas2D | null,
): Promise<LayerComposition> {
  const { rctx } = stack
  const isOnGpu = !(composition instanceof CanvasComposition)
  const onGpu = <Result>(step: () => Result): Result => {
    try {
      return step()
    } catch (cause) {
      if (!isOnGpu) throw cause
      throw new CompositionError('The layers could not be composed on the GPU', { cause })
    }
  }
  const add = (result: LayerResult | null) => {
    if (result) onGpu(() => composition.add(result))
  }
  try {
    if (background) onGpu(() => composition.fill(background))
    await renderInOrder<LayerTask, LayerResult | null>(tasks, LOOK_AHEAD, {
      isDirect: (task) =>
        readsBelow(task) || (composition instanceof CanvasComposition && isPlainLayer(task, stack)),
      async drawDirect(task) {
        if (!readsBelow(task) && composition instanceof CanvasComposition) {
          const { context } = composition
          await timed(task, rctx, () => drawPlainLayer(context, task, stack))
          return
        }
        const below = rctx.canvasPool.acquire(rctx.canvasSettings)
        try {
          if (rctx.graphicBackground) below.ctx.drawImage(rctx.graphicBackground, 0, 0)
          onGpu(() => composition.drawOnto(below.ctx))
          const inner = { ...stack, rctx: { ...rctx, graphicBackground: below.canvas } }
          add(await timed(task, rctx, () => renderTask(task, inner, isOnGpu)))
        } finally {
          rctx.canvasPool.release(below.canvas)
        }
      },
      renderIsolated: (task) => timed(task, rctx, () => renderTask(task, stack, isOnGpu)),
      composite: (_, result) => add(result),
      discard: (result) => result && releaseLayerResult(result, rctx),
    })
    if (!target) return composition
    onGpu(() => {
      target.clearRect(0, 0, rctx.canvasSettings.width, rctx.canvasSettings.height)
      composition.drawOnto(target)
    })
    return composition
  } catch (error) {
    composition.release()
    throw error
  }
}

async function timed<Result>(
  task: LayerTask,
  { reportSlowTask }: RenderContext,
  work: () => Promise<Result>,
): Promise<Result> {
  const start = performance.now()
  const result = await work()
  const ms = Math.round((performance.now() - start) * 100) / 100
  if (!reportSlowTask || ms < SLOW_TASK_MS) return result
  if (task.type === 'transition') reportSlowTask({ id: task.transition.transition.id, kind: task.type, ms })
  else if (task.type === 'scene3d') reportSlowTask({ id: task.run.members.at(-1)!.id, kind: task.type, ms })
  else reportSlowTask({ id: task.item.id, kind: task.item.type, ms })
  return result
}

function readsBelow(task: LayerTask): boolean {
  return task.type === 'frosted' || (task.type === 'item' && task.readsBelow)
}

async function openComposition(
  { stack, tasks, background }: FrameToCompose,
  target: Canvas2D,
): Promise<LayerComposition> {
  const { rctx, frame } = stack
  const { colorBlending, width, height, hdrPeak } = rctx.canvasSettings
  // A plain layer alone mixes with nothing. An export may still want the light that a canvas would round.
  const isAlone = tasks.length < 2 && !background && tasks.every((task) => isPlainLayer(task, stack))
  const fitsCanvas = hdrPeak <= 1 || rctx.renderMode === 'preview' || holdsHalfFloats(target)
  if (isAlone && fitsCanvas) return new CanvasComposition(rctx)
  const isLinear = colorBlending === 'linear'
  const needsGpu = isLinear || tasks.some((task) => blendsUnlikeCanvases(task, stack))
  const effects = needsGpu ? await rctx.effectsPipeline() : null
  const largest = effects?.getDevice().limits.maxTextureDimension2D ?? 0
  if (Math.max(width, height) > largest) return new CanvasComposition(rctx)
  const { gpu } = rctx
  if (isLinear && gpu.ensureLinear() && gpu.linear) return new LinearComposition(gpu.linear, rctx, frame)
  if (!isLinear && gpu.ensureCompositor() && gpu.compositor) {
    return new EncodedComposition(gpu.compositor, rctx, frame)
  }
  return new CanvasComposition(rctx)
}

function blendsUnlikeCanvases(task: LayerTask, stack: LayerStack): boolean {
  if (task.type === 'transition') return transitionSideBlends(task.transition, stack) !== null
  if (task.type !== 'item' || task.blendMode === 'normal') return false
  return canvasBlendOperation(task.blendMode) !== task.blendMode
}
