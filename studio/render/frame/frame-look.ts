/*
 * Writes down what a frame shows as a string, so that two frames can be compared without drawing
 * them. frameLook takes the planned steps one by one through stepLook, which resolves the layer
 * and has layerLook put its record, place, surface and content into one JSON text. A compound clip
 * leads from there back into frameLook, with the steps of its nested composition. A null travels
 * all the way up, since one layer that can't be told makes the whole frame unknown.
 */
import { hasAny, pictureTraits } from '@/document/core/picture-traits'
import type { CompositionItem } from '@/document/records'
import { cueSecondsAt } from '@/document/values/cue-times'
import { subtitleLook } from '@/text/captions/pages'
import { buildItemDrawRequest } from '../layers/draw-request'
import { withGroupLayers } from '../layers/group-layers'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { layerTraits } from '../layers/layer-traits'
import { masksWhileDrawing } from '../layers/pinned-quad'
import { holdsStill } from '../layers/styled-item'
import { lookOf, numberOf } from '../layers/surface-cache'
import type { LayerDrawRequest, LayerStack } from '../records'
import type { FrameToCompose } from './compose-frame'
import { type FrameStep, planFrameSteps } from './frame-steps'
import { openNestedStack } from './nested-stack'

/** Equal for frames that show the same, as long as titles and photos stand still; null where something may move. */
export async function frameLook({ stack, steps, background }: FrameToCompose): Promise<string | null> {
  const looks = [JSON.stringify(background)]
  for (const step of steps) {
    const look = await stepLook(step, stack)
    if (look === null) return null
    looks.push(look)
  }
  // JSON escapes line breaks within strings, so a break can only stand between two looks.
  return looks.join('\n')
}

/** How one layer looks; null where that can't be told. */
export async function stepLook(step: FrameStep, stack: LayerStack): Promise<string | null> {
  // Transitions, 3D scenes, holes and frosted glass have no look here: one such step gives the
  // whole frame null. A layer that reads the picture below would change with that picture.
  if (step.type !== 'item' || step.readsBelow || step.blendMode === 'dancing-dissolve') return null
  const { type } = step.item
  const isStillKind = type === 'image' || type === 'text' || type === 'shape' || type === 'subtitle'
  if (!isStillKind && type !== 'composition') return null
  const { rctx } = stack
  const request = resolveLayerRenderRequest(step.item, step.trackOrder, stack)
  const { item, transform, effects, masks, renderFrame } = request
  const cuts = masks.map((mask) => mask.look)
  const traits = layerTraits(item, rctx, effects)
  if (cuts.includes(null) || hasAny(traits, ['reads', 'moves', 'smears', 'plays'])) return null
  const options = { collapsedLayers: step.collapsedLayers }
  const look = await layerLook(
    buildItemDrawRequest(item, transform, renderFrame, rctx, { masksAbove: masks, options }),
  )
  // Opacity comes in here because layerLook leaves it out: a fade changes the look of the step,
  // not that of the layer.
  return look && JSON.stringify([look, transform.opacity, step.blendMode, effects.map(numberOf), cuts])
}

/** Equal for layers that look the same, opacity aside; null for one that changes on every frame. */
export async function layerLook(draw: LayerDrawRequest): Promise<string | null> {
  const { item, transform, rctx } = draw
  const { width, height, logicalWidth, logicalHeight } = rctx.canvasSettings
  // Masks that cut during the drawing end up in the layer's own pixels, yet the look returned
  // below doesn't list them.
  const isCutWhileDrawn = draw.masksAbove.length > 0 && masksWhileDrawing(item)
  if (isCutWhileDrawn || pictureTraits(item, []).has('plays')) return null
  const content = await contentLook(draw)
  if (content === null) return null
  const { opacity, ...place } = transform
  const surface = [width, height, logicalWidth, logicalHeight]
  return JSON.stringify([lookOf(item), place, surface, content])
}

/** What a layer shows beside its own record. */
async function contentLook(draw: LayerDrawRequest): Promise<string | null> {
  const { item, frame, rctx } = draw
  if (item.type === 'composition') return compoundLook(draw, item)
  // Captions depend on the time within the layer: with `from` at 30, frame 75 counts as 45 frames
  // in.
  if (item.type === 'subtitle')
    return subtitleLook(item, cueSecondsAt(frame - item.from, rctx.canvasSettings.fps))
  return (await holdsStill(draw)) ? '' : null
}

/**
 * Layers inside are held to the same rules as those outside, so a single video or transition among
 * the steps makes the clip unknown.
 */
async function compoundLook(
  { frame, rctx, renderSpan, options }: LayerDrawRequest,
  item: CompositionItem,
): Promise<string | null> {
  const nested = openNestedStack(item, frame, rctx, renderSpan)
  if (!nested) return null
  const composition = withGroupLayers(nested.composition)
  return frameLook({
    stack: composition.stack,
    steps: await planFrameSteps(composition, options.collapsedLayers),
  })
}
