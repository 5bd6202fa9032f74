/*
 * Puts the layers of one frame together on a canvas, by the simplest of several ways that keeps
 * the colours right. A frame goes through a direct draw of one plain layer, then a mix in memory,
 * then a composition that is picked for its colours and blend modes; if the GPU refuses, the same
 * frame is composed again on a canvas. One loop serves each kind of composition: it fills the
 * background, adds the steps from the bottom up, puts the matte behind them and draws the outcome
 * onto the target. A composition reaches the caller, who must release it, only when that loop
 * succeeds; on failure the loop has released it already.
 */
import { type Canvas2D, liesInMemory } from '@/base/canvas-pool'
import { linearToSrgb, type RgbaUnit, srgbToLinear } from '@/base/color'
import type { Rect } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { canvasBlendOperation } from '@/document/values/canvas-blend'
import { mediaDrawRects } from '@/media/frames/draw-media'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import type { LayerResult, LayerStack, RenderContext } from '../records'
import { CanvasComposition } from './canvas-composition'
import { EncodedComposition } from './encoded-composition'
import { drawPlainLayer, type FrameStep, isPlainLayer, renderFrameStep } from './frame-steps'
import { colorOnSurface, fillCanvas, type LayerComposition, releaseLayerResult } from './layer-composition'
import { holdsHalfFloats, LinearComposition } from './linear-composition'
import { drawInMemory, isWhole } from './memory-frame'
import { isFullyOccludingItem } from './occlusion'
import { renderInOrder } from './ordered-renders'
import { touchedPart } from './touched-part'
import { transitionSideBlends } from './transition-sides'

/** Layers on their way while an earlier one still waits for its picture. */
const LOOK_AHEAD = 3
/**
 * Counts from the call to the settled promise, so time spent waiting inside a step counts too. A
 * step of exactly 8 ms is reported.
 */
const SLOW_TASK_MS = 8

const log = createLogger('FrameComposition')

export interface FrameToCompose {
  stack: LayerStack
  /** The bottom one first. */
  steps: readonly FrameStep[]
  /** Lies behind them all. */
  background?: RgbaUnit | null
  /** Lies behind a see-through background, where no layer blends with it. */
  matte?: RgbaUnit | null
}

/** What the GPU refused, as opposed to a layer that can't be drawn. */
class CompositionError extends Error {}

/**
 * Draws a stack in place of what a canvas of its size holds: on the GPU where colours mix in light or a layer has a
 * blend mode that canvases lack. The caller releases the composition; without one nothing had to be mixed.
 */
export async function composeFrameLayers(
  { stack, steps, background, matte }: FrameToCompose,
  target: Canvas2D,
): Promise<LayerComposition | null> {
  // Without steps, lowest is undefined and above is empty; the checks below allow for that, and a
  // frame with no background may then end as a mere wipe of the target.
  const [lowest, ...above] = steps
  // A lowest item that hides the whole frame makes the background needless, so it is dropped from
  // the frame that gets composed.
  const isCovered =
    lowest?.type === 'item' && (await isFullyOccludingItem(lowest.item, lowest.trackOrder, stack))
  const frame = { stack, steps, background: isCovered ? null : background, matte }
  // True when nothing has to be filled beneath the lowest layer and the target can take that layer
  // without losing light.
  const isStraight =
    !frame.background && (!lowest || isPlainLayer(lowest, stack)) && holdsItsLight(target, stack)
  const isSmallerPhoto =
    lowest !== undefined && !liesInMemory(target) && (await isPhotoMadeSmaller(lowest, stack))
  // One layer has nothing to mix with, so it goes straight onto the wiped target. A shrunken photo
  // is kept out of this way because a canvas that isn't in memory would blur it.
  if (isStraight && above.length === 0 && !isSmallerPhoto) {
    clear(target, stack)
    if (lowest) await timed(lowest, stack.rctx, () => drawPlainLayer(target, lowest, stack))
    return null
  }
  // When this returns true the target already holds the finished picture, so there is no
  // composition to hand over.
  if (await drawInMemory(target, steps, background, stack)) return null
  // A ground is a bottom that the target can hold exactly by itself: a covering lowest layer or an
  // opaque colour. Then just the part that the layers on top of it touch has to be composed; a
  // null part means the whole frame.
  const hasGround = isCovered ? isStraight && above.length > 0 : showsExactly(background, target, stack)
  const part = hasGround ? touchedPart(isCovered ? above : steps, stack) : null
  try {
    // The await is needed here: returning the bare promise would let a rejection slip past the
    // catch below.
    return await compose(frame, await openComposition(frame, part), target)
  } catch (error) {
    // A layer that can't be drawn is passed on, as another compositor wouldn't cure it. After a
    // GPU failure the frame starts anew without a part, so whatever the first attempt left on the
    // target is cleared.
    if (!(error instanceof CompositionError)) throw error
    log.warn('GPU compositor failed - using Canvas2D blend fallback', error.cause)
    return compose(frame, new CanvasComposition(stack.rctx), target)
  }
}

/** The same without a canvas; null where light isn't mixed on the GPU, or it failed. The caller releases it. */
export async function composeAsLight(
  { stack, steps }: FrameToCompose,
  /** All that they cover, where that is known. */
  part: Rect | null = null,
): Promise<LinearComposition | null> {
  const { gpu } = stack.rctx
  if (!gpu.ensureLinear() || !gpu.linear) return null
  const composition = new LinearComposition(gpu.linear, stack.rctx, stack.frame, part)
  try {
    // Background and matte are left out even if the caller's frame has them, and the null target
    // makes compose return before it draws on any canvas.
    await compose({ stack, steps }, composition, null)
    return composition
  } catch (error) {
    if (!(error instanceof CompositionError)) throw error
    return null
  }
}

async function compose(
  { stack, steps, background, matte }: FrameToCompose,
  composition: LayerComposition,
  target: Canvas2D | null,
): Promise<LayerComposition> {
  const { rctx } = stack
  const isOnGpu = !(composition instanceof CanvasComposition)
  // Without a part the whole target is cleared and drawn over; with one, the rest of the target
  // has to be right by other means.
  const part = composition instanceof LinearComposition ? composition.part : null
  // The wrapper marks what composeFrameLayers may try again on a canvas. On a CanvasComposition
  // the cause is thrown as it is, since nothing is left to fall back to.
  const failed = (cause: unknown) =>
    isOnGpu ? new CompositionError('The layers could not be composed on the GPU', { cause }) : cause
  // Wrap just the calls to the composition in this. Errors from rendering a step must stay
  // unwrapped, or a broken layer would pass for a GPU failure.
  const onGpu = async (draw: () => void | Promise<void>) => {
    try {
      await draw()
    } catch (error) {
      throw failed(error)
    }
  }
  const drawOnto = (canvas: Canvas2D) => onGpu(() => composition.drawOnto(canvas))
  const add = async (result: LayerResult | null) => {
    if (result) await onGpu(() => composition.add(result))
  }
  try {
    if (background) await onGpu(() => composition.fill(background))
    await renderInOrder<FrameStep, LayerResult | null>(steps, LOOK_AHEAD, {
      // A step that reads what lies below can't be rendered ahead, because the earlier steps must
      // be in the composition first. Plain layers are direct on a canvas composition since they
      // can be drawn onto its context without a surface between.
      isDirect: (step) =>
        readsBelow(step) || (composition instanceof CanvasComposition && isPlainLayer(step, stack)),
      async drawDirect(step) {
        if (!readsBelow(step) && composition instanceof CanvasComposition) {
          const { context } = composition
          await timed(step, rctx, () => drawPlainLayer(context, step, stack))
          return
        }
        // Gathers what the step will read: the background handed down from an outer render, and
        // over it the layers composed so far.
        const below = rctx.canvasPool.acquire(rctx.canvasSettings)
        try {
          if (rctx.graphicBackground) below.ctx.drawImage(rctx.graphicBackground, 0, 0)
          await drawOnto(below.ctx)
          // A copy of the context, so that other steps of this stack don't get this canvas as
          // their background.
          const inner = { ...stack, rctx: { ...rctx, graphicBackground: below.canvas } }
          // The result is added before the finally block gives the canvas back, so the canvas
          // stays held as long as the result may need it.
          await add(await timed(step, rctx, () => renderFrameStep(step, inner, isOnGpu)))
        } finally {
          rctx.canvasPool.release(below.canvas)
        }
      },
      async renderIsolated(step) {
        // A part without a background means that the lowest layer covers the frame. That layer is
        // then drawn onto the target itself, and a cut-out of it enters the composition for the
        // layers above to mix with.
        if (!part || !target || background || step !== steps[0]) {
          return timed(step, rctx, () => renderFrameStep(step, stack, isOnGpu))
        }
        const below = await composeFrameLayers({ stack, steps: [step] }, target)
        below?.release()
        return takePart(target, part, rctx)
      },
      composite: (_, result) => add(result),
      // Results may hold pooled canvases, so one that was rendered ahead but isn't composited must
      // be handed back here.
      discard: (result) => result && releaseLayerResult(result, rctx),
    })
    // Comes after the last step, so that blend modes have met the layers and the background but
    // not the matte.
    if (matte) await onGpu(() => composition.fillBehind(matte))
    if (!target) return composition
    // With a part, the target keeps its surroundings: the covering layer drawn earlier, or the
    // background colour filled in here. Clearing it would leave a hole around the part.
    if (!part) clear(target, stack)
    else if (background) fillCanvas(target, background)
    await drawOnto(target)
    return composition
  } catch (error) {
    // Callers must not release after a failure, as it has been done here.
    composition.release()
    throw error
  }
}

/** On a canvas of its own, as the GPU would take all of the other one. */
function takePart(picture: Canvas2D, part: Rect, { uploadPool }: RenderContext): LayerResult {
  // For a part at 100, 50 the picture is drawn at -100, -50, so that its pixel 100, 50 lands in
  // the corner of the small canvas.
  const { canvas, ctx } = uploadPool.acquire({ width: part.width, height: part.height })
  ctx.drawImage(picture.canvas, -part.x, -part.y)
  return { source: canvas, poolCanvases: [canvas] }
}

function clear(target: Canvas2D, { rctx: { canvasSettings } }: LayerStack): void {
  target.clearRect(0, 0, canvasSettings.width, canvasSettings.height)
}

async function timed<Result>(
  step: FrameStep,
  { reportSlowTask }: RenderContext,
  work: () => Promise<Result>,
): Promise<Result> {
  // A step that throws is not reported. Times are rounded to hundredths, so 12.3456 becomes 12.35.
  const start = performance.now()
  const result = await work()
  const ms = Math.round((performance.now() - start) * 100) / 100
  if (!reportSlowTask || ms < SLOW_TASK_MS) return result
  if (step.type === 'transition') reportSlowTask({ id: step.transition.transition.id, kind: step.type, ms })
  else if (step.type === 'scene3d') reportSlowTask({ id: lastOf(step.run.members).id, kind: step.type, ms })
  else reportSlowTask({ id: step.item.id, kind: step.item.type, ms })
  return result
}

/** What lies behind the layers: the matte joins the background unless a layer would blend with it. */
export function behindLayers(
  { stack, steps }: FrameToCompose,
  background: RgbaUnit | null,
  matte: RgbaUnit | null,
): Pick<FrameToCompose, 'background' | 'matte'> {
  // No background counts as fully see-through, so that the matte shows alone.
  const [red, green, blue, alpha] = background ?? [0, 0, 0, 0]
  // An opaque background hides the matte, which is therefore dropped.
  if (!matte || alpha === 1) return { background }
  if (steps.some((step) => blendsWithBelow(step, stack))) return { background, matte }
  const isLinear = stack.rctx.canvasSettings.colorBlending === 'linear'
  // White at half cover over a black matte gives 0.5 when the codes are mixed, but about 0.735
  // when light is.
  const mix = (over: number, under: number) =>
    isLinear
      ? linearToSrgb(srgbToLinear(over) * alpha + srgbToLinear(under) * (1 - alpha))
      : over * alpha + under * (1 - alpha)
  return { background: [mix(red, matte[0]), mix(green, matte[1]), mix(blue, matte[2]), 1] }
}

/**
 * Among the remaining types just a 3D scene is known not to blend, so a new type of step counts as
 * blending until it is named here.
 */
function blendsWithBelow(step: FrameStep, stack: LayerStack): boolean {
  if (step.type === 'transition') return transitionSideBlends(step.transition, stack) !== null
  if (step.type === 'item') return step.blendMode !== 'normal' || step.readsBelow
  return step.type !== 'scene3d'
}

function readsBelow(step: FrameStep): boolean {
  return step.type === 'frosted' || (step.type === 'item' && step.readsBelow)
}

async function openComposition(
  { stack, steps }: FrameToCompose,
  /** All that lies above the lowest layer. */
  part: Rect | null,
): Promise<LayerComposition> {
  const { rctx, frame } = stack
  const { colorBlending, width, height } = rctx.canvasSettings
  const isLinear = colorBlending === 'linear'
  // The photos are looked at last, because that waits for their pictures; either of the first two
  // reasons saves the wait.
  const needsGpu =
    isLinear ||
    steps.some((step) => blendsUnlikeCanvases(step, stack)) ||
    (await Promise.all(steps.map((step) => isPhotoMadeSmaller(step, stack)))).includes(true)
  const effects = needsGpu ? await rctx.effectsPipeline() : null
  // Stays 0 when the GPU isn't needed or isn't there, so that any frame is larger than that and
  // the next line chooses the canvas.
  const largest = effects?.getDevice().limits.maxTextureDimension2D ?? 0
  if (Math.max(width, height) > largest) return new CanvasComposition(rctx)
  const { gpu } = rctx
  // If linear mixing isn't to be had, the encoded compositor is not tried in its place: the frame
  // goes to the canvas at the end.
  if (isLinear && gpu.ensureLinear() && gpu.linear)
    return new LinearComposition(gpu.linear, rctx, frame, part)
  if (!isLinear && gpu.ensureCompositor() && gpu.compositor) {
    return new EncodedComposition(gpu.compositor, rctx, frame)
  }
  return new CanvasComposition(rctx)
}

/** An 8-bit canvas holds the colour as the GPU would show it. */
function showsExactly(
  color: RgbaUnit | null | undefined,
  target: Canvas2D,
  { rctx: { canvasSettings } }: LayerStack,
): boolean {
  // Each part has to fall on a whole code: 0.2 gives 51 and passes, 0.5 gives 127.5 and fails.
  // See-through colours, HDR and half-float canvases are refused beforehand.
  if (color?.[3] !== 1 || canvasSettings.hdrPeak > 1 || holdsHalfFloats(target)) return false
  return colorOnSurface(color, canvasSettings.colorSpace).every((part) => isWhole(part * 255))
}

/** An export may still want the light that a canvas would round. */
function holdsItsLight(target: Canvas2D, { rctx }: LayerStack): boolean {
  const { hdrPeak } = rctx.canvasSettings
  return hdrPeak <= 1 || rctx.renderMode === 'preview' || holdsHalfFloats(target)
}

/** Canvases on a graphics card blur it below half its size, and films are drawn as sharply as the GPU does. */
async function isPhotoMadeSmaller(step: FrameStep, stack: LayerStack): Promise<boolean> {
  if (step.type !== 'item' || step.item.type !== 'image') return false
  const { item, transform } = resolveLayerRenderRequest(step.item, step.trackOrder, stack)
  const picture = await stack.rctx.ensureImageItemReady(item)
  // Animated pictures and those that could not be had don't count, and leave the choice of
  // compositor to the other steps.
  if (!picture || picture.animation) return false
  const { width, height } = picture.still
  const { mediaRect } = mediaDrawRects(width, height, transform, stack.rctx.canvasSettings, item.crop)
  // One shorter side is enough: a photo of 4000 by 3000 shown at 1920 by 1440 counts, one shown at
  // its own size does not.
  return mediaRect.width < width || mediaRect.height < height
}

function blendsUnlikeCanvases(step: FrameStep, stack: LayerStack): boolean {
  if (step.type === 'transition') return transitionSideBlends(step.transition, stack) !== null
  // A mode that canvases know has an operation of the same name; a differing name means that a
  // canvas would use a substitute.
  if (step.type !== 'item' || step.blendMode === 'normal') return false
  return canvasBlendOperation(step.blendMode) !== step.blendMode
}
