/*
 * Turns an opened composition stack into an ordered list of steps and renders these one at a time.
 * planFrameSteps picks the items and transitions to draw, puts holes and blurs right before the
 * layer they belong to, and joins 3D layers into scenes where the context has 3D. renderFrameStep
 * then gives the compositor a result for a step, with the pool canvases it uses. isPlainLayer and
 * drawPlainLayer are a shorter way for layers that can go straight onto a canvas. The order of the
 * list matters, as a hole or blur acts on what is already drawn.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import type { DrawingGroups } from '@/document/core/drawing-groups'
import { hasAny } from '@/document/core/picture-traits'
import type { BlendMode, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { isBackgroundBlurEnabled } from '@/document/values/paint'
import { classifyLayerFor3DRun } from '@/scene3d/placement/scene-route'
import { controllerDraws, groupScene3dRuns, type SceneRun } from '@/scene3d/run/scene-runs'
import { itemAtFrame } from '../layers/draw-request'
import { actsOnFrame } from '../layers/frame-effects'
import { drawsAsOne } from '../layers/group-box'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { layerTraits } from '../layers/layer-traits'
import { renderScene3dRun } from '../layers/scene-run'
import { masksAbove } from '../layers/shape-masks'
import { renderStackLayer } from '../layers/stack-layer'
import { drawTransitionOnCanvas } from '../layers/transition-drawing'
import type { ActiveTransition, LayerResult, LayerStack } from '../records'
import { blurBackground } from '../styles/background-blur'
import { collapsedBlendRuns } from './collapsed-runs'
import type { CompositionStack } from './layer-stack'
import { firstOccludingTrackOrder } from './occlusion'
import { planRenderTasks } from './render-plan'
import { renderGpuTransition, transitionSideBlends, transitionSideTextures } from './transition-sides'

/** A step in the composition of a stack. */
export type FrameStep = { trackOrder: number } & (
  | {
      type: 'item'
      item: TimelineItem
      blendMode: BlendMode
      /**
       * Set where a clip is split into several steps: the layers inside that this step draws.
       * Without it the clip is drawn whole.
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
  /** Neighbouring 3D layers, drawn as one scene. */
  | { type: 'scene3d'; run: SceneRun }
)

export type LayerStep = Extract<FrameStep, { type: 'item' }>

/** What is drawn of a stack, the bottom one first. */
export async function planFrameSteps(
  { plan: { trackRenderState }, stack, activeTransitions, groups, isLayer }: CompositionStack,
  /** Of a compound clip whose layers blend with those below the clip: the ones to draw now. */
  collapsedLayers?: ReadonlySet<string>,
): Promise<FrameStep[]> {
  // The search for an occluding track and the plan itself get the same test, so both go by the
  // same set of items.
  const shouldRenderItem = (item: TimelineItem) =>
    isLayer(item) && hasPicture(item) && (collapsedLayers?.has(item.id) ?? true)
  // A transition goes only when both its clips serve as mattes; one clip that is no matte source
  // is enough to keep it.
  const isDrawn = ({ leftClip, rightClip }: ActiveTransition) =>
    [leftClip, rightClip].some(({ id }) => !stack.matteSources.has(id))
  const tasks = planRenderTasks({
    trackRenderState,
    activeTransitions: collapsedLayers ? [] : activeTransitions.filter(isDrawn),
    occlusionCutoffOrder: await firstOccludingTrackOrder(trackRenderState, stack, shouldRenderItem),
    shouldRenderItem,
  })
  const steps = tasks.flatMap((task): FrameStep[] => {
    if (task.type === 'transition') return [task]
    const item = stack.rctx.getCurrentItem(task.item)
    // Inside a collapsed clip the mode is normal, because the run as a whole is blended by the
    // step outside. Using the layer's mode here too would apply it twice.
    const layer = {
      ...task,
      item,
      blendMode: collapsedLayers ? 'normal' : (item.blendMode ?? 'normal'),
      readsBelow: readsPictureBelow(item, groups, stack),
    } as const
    // The layers of a run aren't split again. Where there are runs, they replace the layer and the
    // steps before it.
    const runs = collapsedLayers ? null : collapsedBlendRuns(item, stack.frame, stack.rctx)
    if (runs)
      return runs.map(({ layerIds, blendMode }) => ({ ...layer, blendMode, collapsedLayers: layerIds }))
    // Order counts: first the hole of deep layers inside a group, then the layer's own blur or
    // hole, and last the layer that lies in it.
    const before: FrameStep[] = []
    if (groups !== null && holdsDeepKnockout(item, groups)) {
      before.push({ ...layer, type: 'knockout', deepMembersOnly: true })
    }
    // Frosted glass replaces what it covers, so it needs no hole.
    const blurPx = backgroundBlurSize(item, stack)
    if (blurPx > 0) before.push({ ...layer, type: 'frosted', blurPx })
    else if (item.layerStyles?.knockout) {
      before.push({ ...layer, type: 'knockout', deepMembersOnly: false })
    }
    return [...before, layer]
  })
  return stack.rctx.scene3d ? withSceneRuns(steps, stack) : steps
}

/** Layers join one scene as long as the same masks and adjustment layers lie above them. */
function withSceneRuns(steps: readonly FrameStep[], stack: LayerStack): FrameStep[] {
  const { activeMasks, adjustmentLayers } = stack
  // Counts are enough to compare: going down the tracks, adjustment layers are only added. With
  // one at order 1, layers at 2 and 3 both count 1 and may join, while a layer at 0 counts none.
  const above = (trackOrder: number) => [
    masksAbove(activeMasks, trackOrder).length,
    adjustmentLayers.filter((adjustment) => adjustment.trackOrder < trackOrder).length,
  ]
  return groupScene3dRuns(
    steps,
    (item) =>
      classifyLayerFor3DRun(item, {
        backdropStyle: backgroundBlurSize(item, stack) > 0,
        timeEffects: item.effects?.some(actsOnFrame),
        collapsedWithFlatLayers: item.collapseTransformations,
      }),
    ({ trackOrder }) => above(trackOrder).join(),
  )
}

/** The layer by itself, for the compositor; null when it shows nothing. */
export async function renderFrameStep(
  step: FrameStep,
  stack: LayerStack,
  takesTexture: boolean,
): Promise<LayerResult | null> {
  if (step.type === 'transition') {
    return renderTransition(step.transition, step.trackOrder, stack, takesTexture)
  }
  if (step.type === 'scene3d') return renderScene3dRun(step.run, stack, takesTexture)
  const { item, trackOrder } = step
  if (step.type === 'knockout') {
    // A group's deep hole takes its shape from the deep layers only, a layer's own hole from its
    // full coverage.
    const options = step.deepMembersOnly ? { deepKnockoutOnly: true } : { coverageOnly: true }
    const coverage = await renderStackLayer(item, trackOrder, stack, { ...options, takesTexture })
    // This blend mode uses the alpha of the source to erase what is below, so the coverage becomes
    // a hole and its colours don't show.
    return coverage && { ...coverage, blendMode: 'silhouette-alpha' }
  }
  if (step.type === 'frosted') return frostBackground(item, trackOrder, step.blurPx, stack)
  const { collapsedLayers, blendMode } = step
  const result = await renderStackLayer(item, trackOrder, stack, { collapsedLayers, takesTexture })
  return result && { ...result, blendMode }
}

/** px of the surface; 0 for a layer that leaves the picture behind it sharp. */
function backgroundBlurSize(item: TimelineItem, { rctx, frame }: LayerStack): number {
  if (!isBackgroundBlurEnabled(item, rctx.getCurrentKeyframes(item.id))) return 0
  // Read at this frame, because the blur size may be animated.
  const blur = itemAtFrame(item, frame, rctx).layerStyles?.backgroundBlur
  // A missing `enabled` counts as on. The size is scaled to the surface: 10 becomes 5 where the
  // uniform scale is 0.5.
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
    const { canvas } = await blurBackground(graphicBackground, coverage.source, blurPx, canvasPool)
    // The blurred picture is cut to the layer's shape. All canvases go along in `poolCanvases`,
    // those of the coverage too, as `cut` still needs them after the return.
    return { source: canvas, cut: coverage.source, poolCanvases: [canvas, ...coverage.poolCanvases] }
  } catch (error) {
    // On failure the caller gets no result and so can't give these canvases back.
    for (const canvas of coverage.poolCanvases) canvasPool.release(canvas)
    throw error
  }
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
  takesTexture: boolean,
): Promise<LayerResult> {
  // Three ways, tried in turn: both sides as separate textures where they have blends, one joined
  // GPU result where textures are taken, and a canvas for the rest. If blends exist but their
  // textures don't come about, the joined way is passed over as well, since it isn't given the
  // blends.
  const blends = transitionSideBlends(entry, stack)
  const sides = blends && (await transitionSideTextures(entry, trackOrder, stack, blends))
  if (sides) return { sides, poolCanvases: [] }
  const joined = takesTexture && !blends && (await renderGpuTransition(entry, trackOrder, stack))
  return joined ? { ...joined, poolCanvases: [] } : drawTransitionOnCanvas(entry, trackOrder, stack)
}

/** It needs nothing but its own pixels and can be drawn straight onto a canvas of the stack. */
export function isPlainLayer(step: FrameStep, { rctx, activeMasks, adjustmentLayers }: LayerStack): boolean {
  // Masks or adjustment layers above rule out the short way: they must work on this layer's pixels
  // before these mix with the canvas.
  if (step.type !== 'item' || step.blendMode !== 'normal' || step.collapsedLayers) return false
  const { item, trackOrder } = step
  return !(
    hasAny(layerTraits(item, rctx), ['filters', 'reads']) ||
    masksAbove(activeMasks, trackOrder).length > 0 ||
    adjustmentLayers.some((adjustment) => adjustment.trackOrder < trackOrder)
  )
}

/**
 * Ask isPlainLayer first: effects and masks of the resolved request aren't used here, and steps of
 * another type are passed over without drawing.
 */
export async function drawPlainLayer(target: Canvas2D, step: FrameStep, stack: LayerStack): Promise<void> {
  if (step.type !== 'item') return
  const { item, transform, renderFrame } = resolveLayerRenderRequest(step.item, step.trackOrder, stack)
  await stack.rctx.renderItem(target, item, transform, renderFrame, stack.rctx)
}

/** A group needs the picture below it when a layer inside does. */
function readsPictureBelow(item: TimelineItem, groups: DrawingGroups | null, stack: LayerStack): boolean {
  if (item.scene?.backgroundInput === 'composition') return true
  // Layers inside a group that is drawn as one are searched at any depth. A blur counts for them
  // but not for the item itself, which gets a frosted step instead.
  const layers = (drawsAsOne(item) && groups?.layersOf(item.id)) || []
  return layers.some(
    (layer) => backgroundBlurSize(layer, stack) > 0 || readsPictureBelow(layer, groups, stack),
  )
}

/** Null objects, cameras and the like only move or light others. */
function hasPicture(item: TimelineItem): boolean {
  const { type } = item
  // A controller is the one kind that may or may not draw. Kinds that aren't named below count as
  // having a picture.
  if (type === 'controller') return controllerDraws(item)
  return type !== 'audio' && type !== 'adjustment' && type !== 'camera' && type !== 'light'
}
