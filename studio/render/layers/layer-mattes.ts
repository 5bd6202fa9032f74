/*
 * Cuts a drawn layer by other layers: by its track matte, and by the subject of a clip that it
 * stands behind. The other layer is rendered alone, on a stack derived from this one that
 * remembers which layers already wait for a matte, so circles end. The canvas path changes the
 * picture in place, the matte first and then the occlusion. The GPU path handles the track matte
 * alone and gives back a result that takes the layer's place.
 */
import { context2D } from '@/base/canvas-pool'
import { matteSourceItemAt, matteSourceKey, occlusionSourceAt } from '@/document/core/matte-sources'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import type { TimelineItem, TrackMatte } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { frameSizedDraw } from '@/gpu/compositing/media-pipelines'
import { textureFormat } from '@/gpu/texture-pool'
import { hasStoredMatte } from '@/media/frames/stored-mattes'
import { releaseLayerResult } from '../frame/layer-composition'
import type { LayerResult, LayerStack } from '../records'
import { CUT_OUT_MISSING } from './picture-corrections'
import { resultTexture } from './result-texture'
import { applyOcclusion } from './subject-occlusion'
import { applyTrackMatte } from './track-mattes'

/** Draws a layer of the stack by itself, with all that is on it. */
type RenderLayer = (
  layer: TimelineItem,
  trackOrder: number,
  stack: LayerStack,
  options?: { takesTexture: boolean },
) => Promise<LayerResult | null>

/** Cuts a drawn layer by its track matte and by the subject that it stands behind. */
export async function applyLayerMattes(
  picture: OffscreenCanvas,
  layer: TimelineItem,
  stack: LayerStack,
  renderLayer: RenderLayer,
): Promise<void> {
  const { trackMatte, occlusion } = layer
  const { rctx, frame } = stack
  const context = context2D(picture)
  const matte = trackMatte && matteStack(trackMatte.itemId, layer, stack)
  // A matte that waits for this layer gives null, and the layer stays uncut. A matte that shows
  // nothing still goes on as a null source, so that the mode decides what is left.
  if (matte) {
    const source = await renderMatteSource(trackMatte.itemId, matte, renderLayer)
    try {
      await applyTrackMatte(context, source?.source ?? null, trackMatte.mode, rctx)
    } finally {
      release(source, stack)
    }
  }
  if (!occlusion || occlusion.mode === 'front') return
  const clip = occlusionSourceAt(layer, stack.getItems(), ({ id }) => stack.getTrackOrder(id), frame)
  const inner = clip && matteStack(clip.id, layer, stack)
  // There is a subject, but drawing it would need this layer, so the layer shows whole.
  if (clip && !inner) return
  const job = clip && segmentationJobFor(clip, rctx.fps)
  if (clip && !(job && (await hasStoredMatte(job)))) {
    // Until the subject is known the layer shows whole.
    rctx.reportLeftOut(clip.id, CUT_OUT_MISSING)
    return
  }
  const subject = inner ? await renderMatteSource(clip.id, withSubjectsOnly(clip, inner), renderLayer) : null
  try {
    const { uniform } = outputScale(rctx.canvasSettings)
    applyOcclusion(context, subject?.source ?? null, occlusion, uniform, rctx.canvasPool)
  } finally {
    release(subject, stack)
  }
}

/** Cuts a layer that is on the GPU by its track matte; it takes the layer over. */
export async function applyTrackMatteOnGpu(
  layer: LayerResult & { gpuTexture: GPUTexture },
  item: TimelineItem & { trackMatte: TrackMatte },
  stack: LayerStack,
  renderLayer: RenderLayer,
): Promise<LayerResult | null> {
  const { rctx } = stack
  const { itemId, mode } = item.trackMatte
  const inner = matteStack(itemId, item, stack)
  // Has to stay ahead of the `try`: its `finally` releases the layer, which here is handed back.
  if (!inner) return layer
  const pool = rctx.gpu.ensureTexturePool()
  try {
    const matte = await renderMatteSource(itemId, inner, (source, trackOrder, matting) =>
      renderLayer(source, trackOrder, matting, { takesTexture: true }),
    )
    const maskInvert = mode === 'alpha-inverted' || mode === 'luma-inverted'
    const maskLuma = mode === 'luma' || mode === 'luma-inverted'
    // A matte that shows nothing at the frame counts as empty.
    const mask = matte && { maskTexture: resultTexture(matte, rctx), maskInvert, maskLuma }
    // The mask texture is held apart from the matte's result and has its own release after the
    // draw.
    if (matte) releaseLayerResult(matte, rctx)
    // An empty matte leaves nothing of the layer, unless it is inverted: then everything stays,
    // and the draw below runs without a mask.
    if (!mask && !maskInvert) return null
    const { width, height } = rctx.canvasSettings
    const cut = pool.acquire(width, height, textureFormat(layer.gpuTexture))
    // The opacity is drawn into the cut texture, so the result carries none; passing it on would
    // apply it twice.
    const { opacity } = layer
    rctx.gpu
      .made('media')
      .renderTextureToTexture(layer.gpuTexture, cut, { ...frameSizedDraw(cut), ...mask, opacity })
    if (mask) pool.release(mask.maskTexture)
    return { gpuTexture: cut, poolCanvases: [] }
  } finally {
    releaseLayerResult(layer, rctx)
  }
}

/** For drawing a matte of the layer; null when that matte waits for this layer itself. */
function matteStack(sourceId: string, layer: TimelineItem, stack: LayerStack): LayerStack | null {
  // The set grows with each level. If A is matted by B and B by A, drawing B for A starts with A
  // in the set; B then asks for A, finds it there and is drawn uncut.
  const { rctx } = stack
  const source = stack.getItems().find(({ id }) => id === sourceId)
  const above = new Set([...(rctx.mattedSources ?? []), matteSourceKey(layer)])
  if (source && above.has(matteSourceKey(source))) return null
  return { ...stack, rctx: { ...rctx, mattedSources: above, graphicBackground: undefined } }
}

/** Null when the source shows nothing at the frame. */
async function renderMatteSource(
  sourceId: string,
  stack: LayerStack,
  renderLayer: RenderLayer,
): Promise<LayerResult | null> {
  const item = matteSourceItemAt(stack.getItems(), sourceId, stack.frame)
  if (!item) return null
  const key = matteSourceKey(item)
  // A source in the middle of a transition is drawn through that transition, so the matte changes
  // along with it.
  const joined = stack.transitions.find(({ entry }) =>
    [entry.leftClip, entry.rightClip].some((clip) => matteSourceKey(clip) === key),
  )
  if (!joined) return renderLayer(item, stack.getTrackOrder(item.id), stack)
  const { leftClip, rightClip } = joined.entry
  // Names the sides that don't belong to the matte. It is empty when the transition joins two
  // pieces of the same source.
  const others = [leftClip, rightClip].filter((clip) => matteSourceKey(clip) !== key)
  return stack.rctx.renderTransition(joined.entry, joined.trackOrder, {
    ...stack,
    matteSources: new Set(others.map(({ id }) => id)),
  })
}

/**
 * Takes in all pieces with the clip's key, because the piece found at the frame may have another
 * id than the clip.
 */
function withSubjectsOnly(clip: TimelineItem, stack: LayerStack): LayerStack {
  const key = matteSourceKey(clip)
  const pieces = stack.getItems().filter((item) => matteSourceKey(item) === key)
  return { ...stack, rctx: { ...stack.rctx, subjectMatteItemIds: new Set(pieces.map(({ id }) => id)) } }
}

/**
 * Gives back pooled canvases alone, which suits the canvas path: it doesn't ask for textures. A
 * null result is fine.
 */
function release(result: LayerResult | null, { rctx }: LayerStack): void {
  for (const canvas of result?.poolCanvases ?? []) rctx.canvasPool.release(canvas)
}
