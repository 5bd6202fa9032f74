import type { Canvas2D } from '@/base/canvas-pool'
import type { DrawingGroups } from '@/document/core/matte-sources'
import type { BlendMode, TimelineItem } from '@/document/records'
import { drawsAsOne } from '../layers/group-box'
import { renderStackLayer, resolveLayerRenderRequest } from '../layers/layer-task'
import { masksAbove } from '../layers/shape-masks'
import { drawTransitionOnCanvas } from '../layers/transition-drawing'
import type { ActiveTransition, LayerResult, LayerStack } from '../records'
import { collapsedBlendRuns } from './collapsed-runs'
import { renderMediaItemOnGpu } from './gpu-picture'
import type { CompositionStack } from './layer-stack'
import { firstOccludingTrackOrder } from './occlusion'
import { planRenderTasks } from './render-plan'
import { transitionSideBlends, transitionSideTextures } from './transition-sides'

/** A step in the composition of a stack. */
export type LayerTask = { trackOrder: number } & (
  | { type: 'item'; item: TimelineItem; blendMode: BlendMode; collapsedLayers?: ReadonlySet<string> }
  /** Cuts the hole that the layer then lies in. */
  | { type: 'knockout'; item: TimelineItem; deepMembersOnly: boolean }
  | { type: 'transition'; transition: ActiveTransition }
)

/** What is drawn of a stack, the bottom one first. */
export async function planLayerTasks(
  { plan: { trackRenderState }, stack, activeTransitions, groups, isLayer }: CompositionStack,
  /** Of a compound clip whose layers blend with those below the clip: the ones to draw now. */
  collapsedLayers?: ReadonlySet<string>,
): Promise<LayerTask[]> {
  const shouldRenderItem = (item: TimelineItem) =>
    isLayer(item) && hasPicture(item) && (collapsedLayers?.has(item.id) ?? true)
  const isDrawn = ({ leftClip, rightClip }: ActiveTransition) =>
    [leftClip, rightClip].some(({ id }) => !stack.matteSources.has(id))
  const tasks = planRenderTasks({
    trackRenderState,
    activeTransitions: collapsedLayers ? [] : activeTransitions.filter(isDrawn),
    occlusionCutoffOrder: await firstOccludingTrackOrder(trackRenderState, stack, shouldRenderItem),
    shouldRenderItem,
  })
  return tasks.flatMap((task): LayerTask[] => {
    if (task.type === 'transition') return [task]
    const item = stack.rctx.getCurrentItem(task.item)
    const layer = {
      ...task,
      item,
      blendMode: collapsedLayers ? 'normal' : (item.blendMode ?? 'normal'),
    } as const
    const runs = collapsedLayers ? null : collapsedBlendRuns(item, stack.frame, stack.rctx)
    if (runs)
      return runs.map(({ layerIds, blendMode }) => ({ ...layer, blendMode, collapsedLayers: layerIds }))
    if (item.layerStyles?.knockout) return [{ ...layer, type: 'knockout', deepMembersOnly: false }, layer]
    const isCutThrough = groups !== null && holdsDeepKnockout(item, groups)
    return isCutThrough ? [{ ...layer, type: 'knockout', deepMembersOnly: true }, layer] : [layer]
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
    return coverage && { ...coverage, blendMode: 'silhouette-alpha' }
  }
  const { collapsedLayers, blendMode } = task
  const isMedia = takesTextures && (item.type === 'image' || item.type === 'video')
  const gpuTexture =
    isMedia && (await renderMediaItemOnGpu(resolveLayerRenderRequest(item, trackOrder, stack), stack.rctx))
  if (gpuTexture) return { gpuTexture, blendMode, poolCanvases: [] }
  const result = await renderStackLayer(item, trackOrder, stack, { collapsedLayers })
  return result && { ...result, blendMode }
}

/** A layer inside, at any depth, cuts through what lies below the group. */
function holdsDeepKnockout(group: TimelineItem, groups: DrawingGroups): boolean {
  return groups
    .layersOf(group.id)
    .some((layer) => layer.layerStyles?.knockout === 'deep' || holdsDeepKnockout(layer, groups))
}

async function renderTransition(
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
): Promise<LayerResult> {
  const blends = transitionSideBlends(entry, stack)
  const sides = blends && (await transitionSideTextures(entry, trackOrder, stack, blends))
  return sides ? { sides, poolCanvases: [] } : drawTransitionOnCanvas(entry, trackOrder, stack)
}

/** It needs nothing but its own pixels and can be drawn straight onto a canvas of the stack. */
export function isPlainLayer(task: LayerTask, { rctx, activeMasks, adjustmentLayers }: LayerStack): boolean {
  if (task.type !== 'item' || task.blendMode !== 'normal' || task.collapsedLayers) return false
  const { item, trackOrder } = task
  const effects = rctx.getPreviewEffectsOverride?.(item.id) ?? item.effects ?? []
  return !(
    effects.some((entry) => entry.enabled !== false) ||
    item.trackMatte ||
    item.occlusion ||
    masksAbove(activeMasks, trackOrder).length > 0 ||
    adjustmentLayers.some((adjustment) => adjustment.trackOrder < trackOrder)
  )
}

export async function drawPlainLayer(target: Canvas2D, task: LayerTask, stack: LayerStack): Promise<void> {
  if (task.type !== 'item') return
  const { item, transform, renderFrame } = resolveLayerRenderRequest(task.item, task.trackOrder, stack)
  await stack.rctx.renderItem(target, item, transform, renderFrame, stack.rctx)
}

/** The layer takes in the picture below it. */
export function readsPictureBelow(task: LayerTask): boolean {
  if (task.type !== 'item') return false
  const { item } = task
  const blur = item.layerStyles?.backgroundBlur
  return item.scene?.backgroundInput === 'composition' || (blur !== undefined && blur.enabled !== false)
}

/** Null objects, cameras and the like only move or light others. */
function hasPicture(item: TimelineItem): boolean {
  const { type, groupStyle } = item
  if (type === 'controller')
    return drawsAsOne(item) || Boolean(groupStyle?.fillColor || groupStyle?.strokeColor)
  return type !== 'audio' && type !== 'adjustment' && type !== 'camera' && type !== 'light'
}
