import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import { type Canvas2D, liesInMemory } from '@/base/canvas-pool'
import { clampUnit } from '@/base/clamp'
import { formatHexColor, type RgbaUnit } from '@/base/color'
import type { Rect } from '@/base/geometry'
import { hasOnly, type PictureTrait } from '@/document/core/picture-traits'
import type { BlendMode, TimelineItem } from '@/document/records'
import { CHANNEL_BLENDS } from '@/gpu/compositing/channel-blends'
import { COLOR_BLENDS } from '@/gpu/compositing/color-blends'
import { fillScaled } from '@/gpu/transitions/canvas/canvas-frame'
import { CROSSFADES } from '@/gpu/transitions/canvas/dissolves'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { layerTraits } from '../layers/layer-traits'
import { transitionSpanOf, withTransitionPictures } from '../layers/transition-drawing'
import type { ActiveTransition, LayerRenderRequest, LayerStack, RenderContext } from '../records'
import { type Recolouring, recolouringOf } from './color-table'
import { drawPlainLayer, type FrameStep, isPlainLayer, type LayerStep } from './frame-steps'
import { type Blend, DITHER_SIDE, mixLight } from './light-mixing'
import { holdsHalfFloats } from './linear-composition'
import { isFullyOccludingItem, opaqueBoxOf } from './occlusion'
import { touchedPart } from './touched-part'
import { transitionSideBlends } from './transition-sides'

/** Far less than a pixel. */
const SAME = 1e-3
/** What a plain layer may have on it that is quickly drawn on a canvas. */
export const DRAWN_ALONE: readonly PictureTrait[] = ['places', 'crops', 'plays', 'retimes']

/** How a layer lies over opaque pixels. */
interface Mixing {
  opacity: number
  blend?: Blend
  recolour?: Recolouring
}

interface MixedLayer extends Omit<Mixing, 'opacity'> {
  step: LayerStep
}

/**
 * Draws the frame without the GPU, as light mixes: an opaque picture, crossfade or colour with layers above it that are
 * plain but for how they blend and are coloured, on a canvas in plain memory. False for any other one, which it leaves as
 * it was.
 */
export async function drawInMemory(
  target: Canvas2D,
  steps: readonly FrameStep[],
  background: RgbaUnit | null | undefined,
  stack: LayerStack,
): Promise<boolean> {
  const { rctx } = stack
  const { colorBlending, hdrPeak, width, height } = rctx.canvasSettings
  if (colorBlending !== 'linear' || hdrPeak > 1 || !liesInMemory(target) || holdsHalfFloats(target))
    return false
  const [lowest, ...others] = steps
  if (!lowest) return false
  const isCovered = await fillsFrame(lowest, stack)
  const above = isCovered ? others : steps
  if (!(isCovered || background?.[3] === 1)) return false
  const layers: MixedLayer[] = []
  for (const step of above) {
    const layer = await mixedLayerOf(step, stack)
    if (!layer) return false
    layers.push(layer)
  }

  target.clearRect(0, 0, width, height)
  const inMemory = { ...stack, rctx: { ...rctx, canvasPool: rctx.uploadPool } }
  if (!isCovered) {
    target.fillStyle = formatHexColor(background!)
    target.fillRect(0, 0, width, height)
  } else if (lowest.type === 'transition') {
    await drawCrossfade(target, lowest.transition, lowest.trackOrder, inMemory)
  } else await drawPlainLayer(target, lowest, stack)
  const mixed: MixedLayer[] = []
  for (const layer of layers) {
    if (!(await hidesWholePixels(layer, stack))) {
      mixed.push(layer)
      continue
    }
    await mixAbove(target, mixed.splice(0), inMemory)
    await drawPlainLayer(target, layer.step, stack)
  }
  await mixAbove(target, mixed, inMemory)
  return true
}

/** Undefined for `normal`, and for those that only the GPU has. */
export function blendOf(mode: BlendMode): Blend | undefined {
  return CHANNEL_BLENDS[mode] ?? COLOR_BLENDS[mode]
}

/** Null for a layer that takes the GPU. */
async function mixedLayerOf(step: FrameStep, stack: LayerStack): Promise<MixedLayer | null> {
  if (step.type !== 'item') return null
  const isPlain: boolean = isMixable(step, stack)
  if (isPlain) return { step }
  const blend = blendOf(step.blendMode)
  if (!blend && step.blendMode !== 'normal') return null
  const item: TimelineItem = { ...step.item, blendMode: 'normal', effects: [] }
  const rctx = { ...stack.rctx, getPreviewEffectsOverride: undefined }
  if (!isMixable({ ...step, item, blendMode: 'normal' }, { ...stack, rctx })) return null
  const { effects } = resolveLayerRenderRequest(step.item, step.trackOrder, stack)
  if (effects.length === 0) return { step, blend }
  // Exports take the exact colours.
  const recolour = rctx.renderMode === 'preview' ? await recolouringOf(effects, rctx) : null
  return recolour && { step, blend, recolour }
}

/** Nothing of it mixes with what lies below. */
async function hidesWholePixels({ step, blend, recolour }: MixedLayer, stack: LayerStack): Promise<boolean> {
  if (blend || recolour) return false
  const box = await opaqueBoxOf(step.item, step.trackOrder, stack)
  return box !== null && [box.x, box.y, box.width, box.height].every(isWhole)
}

export function isWhole(length: number): boolean {
  return Math.abs(length - Math.round(length)) < SAME
}

/** With opaque pixels alone, and without a need of the GPU. */
export async function fillsFrame(step: FrameStep, stack: LayerStack): Promise<boolean> {
  if (step.type === 'item') {
    return isPlainLayer(step, stack) && (await isFullyOccludingItem(step.item, step.trackOrder, stack))
  }
  if (step.type !== 'transition') return false
  const { transition, leftClip, rightClip } = step.transition
  if (!Object.hasOwn(CROSSFADES, transition.presentation) || transitionSideBlends(step.transition, stack))
    return false
  for (const clip of [leftClip, rightClip]) {
    if (stack.matteSources.has(clip.id)) return false
    const span = transitionSpanOf(clip, step.transition, stack.rctx.fps)
    if (!(await isFullyOccludingItem(clip, step.trackOrder, stack, span))) return false
  }
  return true
}

/** A plain layer that can lie over opaque pixels without the GPU, but for what the caller sees to. */
export function isMixable(
  step: FrameStep,
  stack: LayerStack,
  seenTo: readonly PictureTrait[] = [],
): step is LayerStep {
  if (step.type !== 'item' || step.readsBelow || !isPlainLayer(step, stack)) return false
  const { type } = step.item
  const isAlone = type !== 'composition' && type !== 'controller'
  return isAlone && hasOnly(layerTraits(step.item, stack.rctx), [...DRAWN_ALONE, ...seenTo])
}

async function drawCrossfade(
  target: Canvas2D,
  entry: ActiveTransition,
  trackOrder: number,
  stack: LayerStack,
): Promise<void> {
  const { canvasSettings, canvasPool } = stack.rctx
  const { width, height } = canvasSettings
  const { kept, outgoing, incoming } = CROSSFADES[entry.transition.presentation]!(clampUnit(entry.progress))
  await withTransitionPictures(entry, trackOrder, stack, {}, async ({ left, right }) => {
    fillScaled({ context: target, width, height }, right, incoming, 1)
    const over = canvasPool.acquire({ width, height })
    fillScaled({ context: over.ctx, width, height }, left, outgoing, 1)
    const frame = { x: 0, y: 0, width, height }
    await mixOnto(target, frame, canvasSettings.colorSpace, (below) =>
      mixLayer(below, over.ctx, frame, { opacity: kept }),
    )
    canvasPool.release(over.canvas)
  })
}

/** The pixels below are taken out once for all of the layers. */
async function mixAbove(target: Canvas2D, layers: readonly MixedLayer[], stack: LayerStack): Promise<void> {
  if (layers.length === 0) return
  const { width, height, colorSpace } = stack.rctx.canvasSettings
  const frame = { x: 0, y: 0, width, height }
  const steps = layers.map(({ step }) => step)
  await mixOnto(target, touchedPart(steps, stack) ?? frame, colorSpace, async (below) => {
    for (const { step, ...how } of layers) {
      const part = touchedPart([step], stack) ?? below.part
      await withLayerAlone(step, stack, (layer, opacity) => mixLayer(below, layer, part, { ...how, opacity }))
    }
  })
}

/** Draws a plain layer on a canvas of the frame's size; its opacity is left to whoever uses it. */
export function withLayerAlone<Result>(
  step: LayerStep,
  stack: LayerStack,
  use: (layer: Canvas2D, opacity: number) => Result | Promise<Result>,
): Promise<Result> {
  return withRequestAlone(resolveLayerRenderRequest(step.item, step.trackOrder, stack), stack.rctx, use)
}

/** The same for a clip as it stands in a transition. */
export async function withRequestAlone<Result>(
  { item, transform, renderFrame, renderSpan }: LayerRenderRequest,
  rctx: RenderContext,
  use: (layer: Canvas2D, opacity: number) => Result | Promise<Result>,
): Promise<Result> {
  const { width, height } = rctx.canvasSettings
  const { canvas, ctx } = rctx.canvasPool.acquire({ width, height })
  try {
    await rctx.renderItem(ctx, item, { ...transform, opacity: 1 }, renderFrame, rctx, 0, renderSpan)
    return await use(ctx, transform.opacity)
  } finally {
    rctx.canvasPool.release(canvas)
  }
}

/** Opaque pixels of a canvas, and where they lie on it. */
interface TakenPixels {
  image: ImageData
  part: Rect
}

async function mixOnto(
  target: Canvas2D,
  part: Rect,
  colorSpace: PredefinedColorSpace,
  mix: (below: TakenPixels) => Promise<void>,
): Promise<void> {
  const image = target.getImageData(part.x, part.y, part.width, part.height, { colorSpace })
  await mix({ image, part })
  target.putImageData(image, part.x, part.y)
}

/** Lays a part of a canvas over them. Large ones go in strips, between which the page gets its turn. */
async function mixLayer(
  { image, part: below }: TakenPixels,
  layer: Canvas2D,
  { x, y, width, height }: Rect,
  { opacity, blend, recolour }: Mixing,
): Promise<void> {
  const { colorSpace } = image
  for (let top = 0; top < height; top += DITHER_SIDE) {
    await pauseAfterSlice()
    const rows = Math.min(DITHER_SIDE, height - top)
    const strip = layer.getImageData(x, y + top, width, rows, { colorSpace })
    recolour?.(new Uint32Array(strip.data.buffer))
    mixLight(image, strip, { x: x - below.x, y: y + top - below.y }, opacity, blend)
  }
}
