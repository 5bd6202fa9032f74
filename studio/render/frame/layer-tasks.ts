/*
 * Turns a stack of timeline items into an ordered list of drawing steps, and renders a step into a
 * result for the compositor. Planning decides for each item whether something must be cut or
 * blurred beneath it first, whether it splits into runs of collapsed layers, and which blend mode
 * it takes. Rendering then branches on the type of the step. The steps of one item share its track
 * order and have to be composited in list order, because the earlier ones change the picture that
 * the layer lands on. Plain layers can skip the separate result and be drawn straight onto a
 * canvas.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import type { DrawingGroups } from '@/document/core/matte-sources'
import type { BlendMode, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { isBackgroundBlurEnabled } from '@/document/values/paint'
import { itemAtFrame } from '../layers/draw-request'
import { drawsAsOne } from '../layers/group-box'
import { renderStackLayer, resolveLayerRenderRequest } from '../layers/layer-task'
import { masksAbove } from '../layers/shape-masks'
import { drawTransitionOnCanvas } from '../layers/transition-drawing'
import type { ActiveTransition, LayerResult, LayerStack } from '../records'
import { blurBackground } from '../styles/background-blur'
import { collapsedBlendRuns } from './collapsed-runs'
import { renderMediaItemOnGpu } from './gpu-picture'
import type { CompositionStack } from './layer-stack'
import { firstOccludingTrackOrder } from './occlusion'
import { planRenderTasks } from './render-plan'
import { transitionSideBlends, transitionSideTextures } from './transition-sides'

/** A step in the composition of a stack. */
export type LayerTask = { trackOrder: number } & (
  | {
      type: 'item'
      item: TimelineItem
      blendMode: BlendMode
      /**
       * Set when the item was split into runs: the step then draws just the layers with these ids,
       * so one item may give several steps.
       */
      collapsedLayers?: ReadonlySet<string>
      /** It takes in the picture below it. */
      readsBelow: boolean
    }
  /** Cuts the hole that the layer then lies in. */
  | { type: 'knockout'; item: TimelineItem; deepMembersOnly: boolean }
  /** Blurs what the layer then lies on. */
  | { type: 'frosted'; item: TimelineItem; blurPx: number }
  | { type: 'transition'; transition: ActiveTransition }
)

/** What is drawn of a stack, the bottom one first. */
export async function planLayerTasks(
  { plan: { trackRenderState }, stack, activeTransitions, groups, isLayer }: CompositionStack,
  /** Of a compound clip whose layers blend with those below the clip: the ones to draw now. */
  collapsedLayers?: ReadonlySet<string>,
): Promise<LayerTask[]> {
  // Without a set of collapsed layers the last test passes for all items; an empty set lets none
  // through.
  const shouldRenderItem = (item: TimelineItem) =>
    isLayer(item) && hasPicture(item) && (collapsedLayers?.has(item.id) ?? true)
  // One clip that isn't a matte source is enough to keep a transition; it is dropped when both of
  // them are.
  const isDrawn = ({ leftClip, rightClip }: ActiveTransition) =>
    [leftClip, rightClip].some(({ id }) => !stack.matteSources.has(id))
  // The occlusion search and the planner get the same test, so both judge by the same items.
  // Transitions are left out while the layers of a collapsed clip are planned.
  const tasks = planRenderTasks({
    trackRenderState,
    activeTransitions: collapsedLayers ? [] : activeTransitions.filter(isDrawn),
    occlusionCutoffOrder: await firstOccludingTrackOrder(trackRenderState, stack, shouldRenderItem),
    shouldRenderItem,
  })
  return tasks.flatMap((task): LayerTask[] => {
    if (task.type === 'transition') return [task]
    const item = stack.rctx.getCurrentItem(task.item)
    // The current item replaces the planned one, so it has to come after the spread. Layers
    // planned from a collapsed set are 'normal', as the blend mode of their run sits on the step
    // that names them.
    const layer = {
      ...task,
      item,
      blendMode: collapsedLayers ? 'normal' : (item.blendMode ?? 'normal'),
      readsBelow: readsPictureBelow(item, groups, stack),
    } as const
    // Runs stand in for all other steps of the item: two runs give two steps that differ in blend
    // mode and layer ids, with no knockout or frosted step before them.
    const runs = collapsedLayers ? null : collapsedBlendRuns(item, stack.frame, stack.rctx)
    if (runs)
      return runs.map(({ layerIds, blendMode }) => ({ ...layer, blendMode, collapsedLayers: layerIds }))
    const steps: LayerTask[] = []
    if (groups !== null && holdsDeepKnockout(item, groups)) {
      steps.push({ ...layer, type: 'knockout', deepMembersOnly: true })
    }
    // Frosted glass replaces what it covers, so it needs no hole.
    const blurPx = backgroundBlurSize(item, stack)
    // A disabled blur also has size 0, so such an item still gets its knockout.
    if (blurPx > 0) steps.push({ ...layer, type: 'frosted', blurPx })
    else if (item.layerStyles?.knockout) {
      steps.push({ ...layer, type: 'knockout', deepMembersOnly: false })
    }
    // The layer goes last, so that it lands on the hole or the blur made for it.
    return [...steps, layer]
  })
}

/** The layer by itself, for the compositor; null when it shows nothing. */
export async function renderTask(
  task: LayerTask,
  stack: LayerStack,
  takesTextures: boolean,
): Promise<LayerResult | null> {
  if (task.type === 'transition') return renderTransition(task.transition, task.trackOrder, stack)
  const { item, trackOrder } = task
  if (task.type === 'knockout') {
    const options = task.deepMembersOnly ? { deepKnockoutOnly: true } : { coverageOnly: true }
    const coverage = await renderStackLayer(item, trackOrder, stack, options)
    // The coverage adds no colour of its own: with this blend mode its alpha takes away what lies
    // below. Null coverage stays null, so nothing is cut.
    return coverage && { ...coverage, blendMode: 'silhouette-alpha' }
  }
  if (task.type === 'frosted') return frostBackground(item, trackOrder, task.blurPx, stack)
  const { collapsedLayers, blendMode } = task
  // Images and videos try the GPU first if the caller takes textures; without a texture they fall
  // through to the way that other items are rendered.
  const isMedia = takesTextures && (item.type === 'image' || item.type === 'video')
  const gpuTexture =
    isMedia && (await renderMediaItemOnGpu(resolveLayerRenderRequest(item, trackOrder, stack), stack.rctx))
  if (gpuTexture) return { gpuTexture, blendMode, poolCanvases: [] }
  const result = await renderStackLayer(item, trackOrder, stack, { collapsedLayers })
  return result && { ...result, blendMode }
}

/** px of the surface; 0 for a layer that leaves the picture behind it sharp. */
function backgroundBlurSize(item: TimelineItem, { rctx, frame }: LayerStack): number {
  if (!isBackgroundBlurEnabled(item, rctx.getCurrentKeyframes(item.id))) return 0
  const blur = itemAtFrame(item, frame, rctx).layerStyles?.backgroundBlur
  // Only an explicit false turns the blur off. The size is that of the current frame, scaled to
  // the output: 20 at a uniform scale of 0.5 gives 10.
  return blur && blur.enabled !== false ? blur.size * outputScale(rctx.canvasSettings).uniform : 0
}

async function frostBackground(
  item: TimelineItem,
  trackOrder: number,
  blurPx: number,
  stack: LayerStack,
): Promise<LayerResult | null> {
  const { canvasPool, graphicBackground } = stack.rctx
  if (!graphicBackground) return null
  const coverage = await renderStackLayer(item, trackOrder, stack, { coverageOnly: true })
  if (!coverage?.source) return null
  try {
    const { canvas } = blurBackground(graphicBackground, coverage.source, blurPx, canvasPool)
    // The coverage is passed on as the cut, so its canvases must outlive this call. They go to the
    // caller together with the blurred one.
    return { source: canvas, cut: coverage.source, poolCanvases: [canvas, ...coverage.poolCanvases] }
  } catch (error) {
    // No result reaches the caller after an error, so the coverage canvases have to go back to the
    // pool here.
    for (const canvas of coverage.poolCanvases) canvasPool.release(canvas)
    throw error
  }
}

/** A layer inside, at any depth, cuts through what lies below the group. */
function holdsDeepKnockout(group: TimelineItem, groups: DrawingGroups): boolean {
  // Looks at the layers inside and not at the group's own knockout, which gets a step of its own.
  return groups
    .layersOf(group.id)
    .some((layer) => layer.layerStyles?.knockout === 'deep' || holdsDeepKnockout(layer, groups))
}

async function renderTransition(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
): Promise<LayerResult> {
  // Sides are handed over as textures only if both their blends and their textures are available;
  // otherwise the transition is drawn on a canvas.
  const blends = transitionSideBlends(entry, stack)
  const sides = blends && (await transitionSideTextures(entry, trackOrder, stack, blends))
  return sides ? { sides, poolCanvases: [] } : drawTransitionOnCanvas(entry, trackOrder, stack)
}

/** It needs nothing but its own pixels and can be drawn straight onto a canvas of the stack. */
export function isPlainLayer(task: LayerTask, { rctx, activeMasks, adjustmentLayers }: LayerStack): boolean {
  if (task.type !== 'item' || task.blendMode !== 'normal' || task.collapsedLayers) return false
  const { item, trackOrder } = task
  // An override replaces the item's own effects entirely, even when it is an empty list.
  const effects = rctx.getPreviewEffectsOverride?.(item.id) ?? item.effects ?? []
  // An effect without an enabled flag counts as on. An adjustment layer matters to tracks of a
  // higher order: one at order 1 rules out a layer at 2, but not one at 1 or 0.
  return !(
    effects.some((entry) => entry.enabled !== false) ||
    item.trackMatte ||
    item.occlusion ||
    masksAbove(activeMasks, trackOrder).length > 0 ||
    adjustmentLayers.some((adjustment) => adjustment.trackOrder < trackOrder)
  )
}

export async function drawPlainLayer(target: Canvas2D, task: LayerTask, stack: LayerStack): Promise<void> {
  // The task's blend mode and collapsed layers aren't applied here, so isPlainLayer has to accept
  // the task first.
  if (task.type !== 'item') return
  const { item, transform, renderFrame } = resolveLayerRenderRequest(task.item, task.trackOrder, stack)
  await stack.rctx.renderItem(target, item, transform, renderFrame, stack.rctx)
}

/** So does a group for the layers inside it. */
function readsPictureBelow(item: TimelineItem, groups: DrawingGroups | null, stack: LayerStack): boolean {
  if (item.scene?.backgroundInput === 'composition') return true
  // The item's own background blur doesn't count, since that becomes a frosted step; a blur on a
  // layer within a group drawn as one does.
  const layers = (drawsAsOne(item) && groups?.layersOf(item.id)) || []
  return layers.some(
    (layer) => backgroundBlurSize(layer, stack) > 0 || readsPictureBelow(layer, groups, stack),
  )
}

/** Null objects, cameras and the like only move or light others. */
function hasPicture(item: TimelineItem): boolean {
  const { type, groupStyle } = item
  // A controller shows only as a group drawn as one, or through a fill or stroke colour.
  if (type === 'controller')
    return drawsAsOne(item) || Boolean(groupStyle?.fillColor || groupStyle?.strokeColor)
  return type !== 'audio' && type !== 'adjustment' && type !== 'camera' && type !== 'light'
}
