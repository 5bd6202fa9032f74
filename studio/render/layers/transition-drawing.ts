/*
 * Draws the two clips of a transition and joins their pictures into one. Both sides are rendered
 * at once over a span stretched to cover the transition, handed to a callback, and released when
 * it has settled. Joining tries a composition or optical flow if the transition asks for one, and
 * falls back to the transition's own look when that can't be done. Callers can take the finished
 * canvas, the two pictures, or the raw layer results.
 */
import type { RenderSpan } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import { clampUnit } from '@/base/clamp'
import { mapTuple } from '@/base/map-tuple'
import { itemEnd } from '@/document/core/item-rules'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import type { CompositionItem, TimelineItem } from '@/document/records'
import { drawCanvasTransition, gpuTransitionIdOf } from '@/gpu/transitions/draw-transition'
import { transitionRegistry } from '@/gpu/transitions/registry'
import { releaseLayerResult } from '../frame/layer-composition'
import type { ActiveTransition, DrawOptions, LayerRenderRequest, LayerResult, LayerStack } from '../records'
import { EFFECTS_UNAVAILABLE } from './layer-effects'
import { type LayerOptions, resolveLayerRenderRequest } from './layer-task'
import { resolveRenderTransform } from './layer-values'
import { renderWithMattes } from './stack-layer'

/** Both clips as they stand in the transition. */
export interface TransitionPictures {
  left: OffscreenCanvas
  right: OffscreenCanvas
}

/** Draws both clips and joins them on a canvas of the stack's size. */
export async function drawTransitionOnCanvas(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
): Promise<LayerResult> {
  const { canvasPool: pool, canvasSettings: canvas } = stack.rctx
  const joined = pool.acquire({ width: canvas.width, height: canvas.height })
  try {
    // Nothing of the clips is needed after this, as the join has drawn them into `joined`.
    await withTransitionPictures(entry, trackOrder, stack, {}, (pictures) =>
      joinTransitionPictures(joined.ctx, entry, pictures, stack),
    )
    return { source: joined.canvas, poolCanvases: [joined.canvas] }
  } catch (error) {
    // On success the canvas passes to the caller through `poolCanvases`; on failure nobody else
    // would return it.
    pool.release(joined.canvas)
    throw error
  }
}

/** Draws the clips side by side; their pictures are good until `use` has settled. */
export function withTransitionPictures<Result>(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
  options: DrawOptions,
  use: (pictures: TransitionPictures) => Promise<Result>,
): Promise<Result> {
  return withTransitionClips(entry, trackOrder, stack, options, (left, right) => {
    // A side may come without a canvas, because it drew nothing or stayed on the GPU. Thrown
    // inside the callback, so both sides are still released.
    if (!left.source || !right.source) throw new Error('A clip of a transition has no picture')
    return use({ left: left.source, right: right.source })
  })
}

/** The same for pictures that may stay on the GPU. */
export async function withTransitionClips<Result>(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
  options: LayerOptions,
  use: (left: LayerResult, right: LayerResult) => Promise<Result>,
): Promise<Result> {
  // Waits for both even if one fails. With `Promise.all` the other could finish after the throw,
  // and its canvases would never be released.
  const renders = await Promise.allSettled(
    mapTuple([entry.leftClip, entry.rightClip], (clip) =>
      renderSide(clip, entry, trackOrder, stack, options),
    ),
  )
  try {
    // The left clip's error comes first when both failed.
    const sides = mapTuple(renders, (render) => {
      if (render.status === 'rejected') throw render.reason
      return render.value
    })
    // Awaited so that the release below doesn't come before `use` is done with the pictures.
    return await use(...sides)
  } finally {
    for (const render of renders)
      if (render.status === 'fulfilled') releaseLayerResult(render.value, stack.rctx)
  }
}

/** By the composition that plays as the transition, by optical flow, or by the transition's own look. */
export async function joinTransitionPictures(
  target: Canvas2D,
  entry: ActiveTransition,
  pictures: TransitionPictures,
  stack: LayerStack,
): Promise<void> {
  const { presentation } = entry.transition
  // Both attempts answer false before they have drawn anything, so the next way starts on an
  // untouched target.
  if (presentation === 'composition' && (await playComposition(target, entry, pictures, stack))) return
  if (presentation === 'morph' && (await morph(target, entry, pictures, stack))) return
  const { rctx, frame } = stack
  await rctx.effectsPipeline()
  // Null without a usable GPU transition; `drawCanvasTransition` is called all the same and gets
  // that null.
  const pipeline = rctx.gpu.ensureTransition() ? rctx.gpu.transition : null
  const id = gpuTransitionIdOf(transitionRegistry.getRenderer(presentation), entry.transition)
  // What stands in for a look that still compiles would be kept as the picture of this frame.
  if (id !== undefined) await pipeline?.prepare([id])
  drawCanvasTransition(target, entry, pictures.left, pictures.right, rctx.canvasSettings, pipeline, frame)
}

/** The stretch over which a clip shows while the transition runs, past its own edge. */
export function transitionSpanOf(
  clip: TimelineItem,
  { transitionStart, transitionEnd }: Pick<ActiveTransition, 'transitionStart' | 'transitionEnd'>,
  fps: number,
): RenderSpan {
  const { sourceStart, sourceFps = fps, speed } = clipSourceTiming(clip)
  // A clip at 100 to 150 with a transition from 90 to 110 gets from 90 and 60 frames. Its source
  // start moves back by what those 10 frames come to in the source, so frame 100 still shows the
  // same moment. A clip that began before the transition keeps its start and only gets a later
  // end.
  const from = Math.min(clip.from, transitionStart)
  return {
    from,
    durationInFrames: Math.max(itemEnd(clip), transitionEnd) - from,
    sourceStart: sourceStart - timelineFramesToSourceFrames(clip.from - from, speed, sourceFps, fps),
  }
}

/** A clip's values, effects and masks while the transition runs. */
export function resolveTransitionSide(
  clip: TimelineItem,
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
): LayerRenderRequest {
  const { frame, rctx } = stack
  const { canvasSettings: canvas } = rctx
  const request = resolveLayerRenderRequest(clip, trackOrder, stack)
  const { item, renderFrame } = request
  const renderSpan = transitionSpanOf(item, entry, canvas.fps)
  const keyframes = rctx.getCurrentKeyframes(item.id)
  // Worked out again, because the request was resolved for the clip's own span. Transform and span
  // have to be replaced together, or the values would follow another stretch of time than the
  // picture.
  const transform = resolveRenderTransform(item, keyframes, renderFrame, canvas, renderSpan, frame)
  return { ...request, transform, renderSpan }
}

async function renderSide(
  clip: TimelineItem,
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
  options: LayerOptions,
): Promise<LayerResult> {
  const { matteSources } = stack
  // A copy, so the flag holds for this side alone. With it `itemSurfaceKey` gives null, and the
  // pictures stay out of the surface cache.
  const rctx = { ...stack.rctx, isRenderingTransition: true }
  const { canvasSettings: canvas, canvasPool } = rctx
  // A clip that serves as a matte isn't shown itself. It gives an empty canvas rather than no
  // source, which `withTransitionPictures` would take for an error.
  if (matteSources.has(clip.id)) {
    const empty = canvasPool.acquire({ width: canvas.width, height: canvas.height }).canvas
    return { source: empty, poolCanvases: [empty] }
  }
  const side = resolveTransitionSide(clip, entry, trackOrder, stack)
  const result = await renderWithMattes(side, { ...stack, rctx }, options)
  // Nothing drawn still makes a result, one without source or canvases, so that releasing it needs
  // no special case.
  return result ?? { poolCanvases: [] }
}

/** False without the composition. Its layers read both clips as their paint. */
async function playComposition(
  target: Canvas2D,
  { transition, progress }: ActiveTransition,
  { left, right }: TransitionPictures,
  { rctx, frame }: LayerStack,
): Promise<boolean> {
  const { id, trackId, compositionId = '' } = transition
  // A composition that isn't there answers false, and the transition's own look is drawn instead.
  const data = rctx.subCompRenderData.get(compositionId)
  if (!data) return false
  const { width, height } = rctx.canvasSettings
  // A clip made up for this one frame. Progress picks the moment through `sourceStart`: with 101
  // frames, 0.5 gives 50 and 1 gives 100, the last one.
  const item = {
    id: `transition:${id}`,
    type: 'composition',
    label: '',
    trackId,
    compositionId,
    compositionWidth: data.width,
    compositionHeight: data.height,
    from: frame,
    durationInFrames: 1,
    sourceFps: data.fps,
    sourceStart: clampUnit(progress) * (data.durationInFrames - 1),
  } satisfies Partial<CompositionItem> as CompositionItem
  const transform = { x: 0, y: 0, width, height, rotation: 0, opacity: 1, cornerRadius: 0 }
  // Passed in a copy, so only layers inside this composition see the two pictures.
  const inner = { ...rctx, transitionSources: { outgoing: left, incoming: right } }
  await rctx.renderItem(target, item, transform, frame, inner)
  return true
}

/** False when the motion between the clips can't be told. */
async function morph(
  target: Canvas2D,
  { progress }: ActiveTransition,
  { left, right }: TransitionPictures,
  { rctx }: LayerStack,
): Promise<boolean> {
  const { width, height, colorSpace, colorBlending, strictEffects } = rctx.canvasSettings
  const flow = await rctx.opticalFlowPipeline()
  // Strict effects turn a missing pipeline into an error; otherwise `picture` stays undefined and
  // the answer is false.
  if (!flow && strictEffects) throw new Error(EFFECTS_UNAVAILABLE)
  const picture = flow?.interpolate(left, right, {
    weight: clampUnit(progress),
    linear: colorBlending === 'linear',
    colorSpace,
    halfFloat: colorBlending === 'linear',
  })
  // Drawn at the size of the canvas, whatever size the flow worked in.
  if (picture) target.drawImage(picture, 0, 0, width, height)
  return Boolean(picture)
}
