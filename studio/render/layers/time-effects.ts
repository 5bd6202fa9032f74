/*
 * Runs the effects of a layer that need its picture at other frames. The effects form a chain:
 * each gets the canvas the last successful one made, or the source at first, and answers with a
 * new pooled canvas or null for no change. Other frames are drawn through `renderLayerAtFrame` and
 * go back to the pool once they have been read. A result belongs to whoever receives it, who has
 * to release it; the source passed in is never released here.
 */
import type { PooledCanvas } from '@/base/canvas-pool'
import { clamp } from '@/base/clamp'
import type { Rect } from '@/base/geometry'
import { newReason } from '@/base/text-error'
import { matteSourceItemAt } from '@/document/core/matte-sources'
import type { EffectEntry, EffectValues } from '@/document/records'
import { finiteOr } from '@/effects/packing'
import { VIDEO_DENOISE_NEXT, VIDEO_DENOISE_PREVIOUS } from '@/effects/time/video-denoise'
import { uploadFormat } from '@/gpu/source-upload'
import { releaseLayerResult } from '../frame/layer-composition'
import type { DrawOptions, LayerRenderRequest, LayerResult, LayerStack, RenderContext } from '../records'
import { applyMasksAndEffects, EFFECTS_UNAVAILABLE, type PictureOf } from './layer-effects'
import { renderLayerAtFrame } from './layer-moments'
import { boxOnCanvas } from './layer-placement'
import { resolveLayerRenderRequest } from './layer-task'
import { shownSpan } from './shown-span'
import { displacementGrid, echoSettings } from './time-settings'

/** Ids that no layer has. */
const PREVIOUS_FRAME = 'frame:previous'
const NEXT_FRAME = 'frame:next'

/** A layer whose effects read other frames of it. */
interface TimedLayer {
  /** With its other effects. */
  request: LayerRenderRequest
  /**
   * Its `frame` is the present one, from which the effects count their offsets.
   */
  stack: LayerStack
  options: DrawOptions & { pictureOf?: PictureOf }
}

/** Null: the layer stays as it is. */
type TimeEffect = (
  source: OffscreenCanvas,
  effect: EffectEntry,
  layer: TimedLayer,
) => Promise<LayerResult | null>

/**
 * Looked up by the effect's type; a type without an entry is passed over and the chain goes on.
 */
const TIME_EFFECTS: Readonly<Record<string, TimeEffect>> = {
  'gpu-echo': drawEchoes,
  'gpu-video-denoise': denoiseVideo,
  'gpu-time-displacement': displaceTime,
  'gpu-pixel-motion-blur': blurPixelMotion,
}

/**
 * Each effect acts on what the one before it made; null when none changed the picture. Neighbouring frames have the
 * effects of the request alone.
 */
export async function runTimeEffects(
  source: OffscreenCanvas,
  timeEffects: readonly EffectEntry[],
  request: LayerRenderRequest,
  stack: LayerStack,
  options: DrawOptions & { pictureOf?: PictureOf } = {},
): Promise<LayerResult | null> {
  const layer = { request, stack, options }
  let result = null as LayerResult | null
  try {
    for (const entry of timeEffects) {
      const run = TIME_EFFECTS[entry.effect.gpuEffectType]
      const next: LayerResult | null | undefined = await run?.(result?.source ?? source, entry, layer)
      if (!next) continue
      // Only now may the earlier result go: the effect that just ran was reading its canvas.
      if (result) releaseLayerResult(result, stack.rctx)
      result = next
    }
    return result
  } catch (error) {
    // The result so far would reach no caller after a throw, so it is released here.
    if (result) releaseLayerResult(result, stack.rctx)
    throw error
  }
}

/** The nearest echo lies next to the picture itself, before or behind it; each fades by the decay. */
async function drawEchoes(
  source: OffscreenCanvas,
  { effect }: EffectEntry,
  layer: TimedLayer,
): Promise<LayerResult | null> {
  const { frame, rctx } = layer.stack
  const settings = echoSettings(effect.params, rctx.canvasSettings.fps)
  if (!settings) return null
  const { count, echoTimeFrames, start, decay, operation } = settings
  // The echoes go on a canvas of their own, since the source may belong to the caller or to an
  // earlier effect.
  return drawnOnCanvas(source, rctx, async ({ ctx }) => {
    ctx.drawImage(source, 0, 0)
    ctx.globalCompositeOperation = operation
    for (let echo = 1; echo <= count; echo++) {
      // With start 1 and decay 0.5 the echoes get 0.5, 0.25 and 0.125. A start of 4 gives 2, 1 and
      // 0.5, so the first two are both drawn at 1. A negative decay makes the odd echoes negative;
      // they become 0 and are skipped without drawing their frame.
      const opacity = clamp(start * decay ** echo, 0, 1)
      if (opacity === 0) continue
      // Awaited one by one: the order decides which echo covers which, and only one neighbouring
      // picture is held at a time.
      await withFrame(frame + echo * echoTimeFrames, layer, (picture) => {
        ctx.globalAlpha = opacity
        if (picture) ctx.drawImage(picture, 0, 0)
      })
    }
    return true
  })
}

async function denoiseVideo(
  source: OffscreenCanvas,
  entry: EffectEntry,
  layer: TimedLayer,
): Promise<LayerResult | null> {
  const { frame, rctx } = layer.stack
  // Nested, so that both neighbours are still held when the effect reads them; either may be null.
  return withFrame(frame - 1, layer, (previous) =>
    withFrame(frame + 1, layer, async (next) => {
      // The pictures can't stand in the parameters themselves, so these carry ids, which the
      // lookup passed to `applyMasksAndEffects` turns back into canvases. The parameters are
      // copied because the entry belongs to the document.
      const params: EffectValues = {
        ...entry.effect.params,
        [VIDEO_DENOISE_PREVIOUS]: previous ? PREVIOUS_FRAME : '',
        [VIDEO_DENOISE_NEXT]: next ? NEXT_FRAME : '',
      }
      const pictures = new Map([
        [PREVIOUS_FRAME, previous],
        [NEXT_FRAME, next],
      ])
      const effect = { ...entry, effect: { ...entry.effect, params } }
      const finished = await applyMasksAndEffects(
        source,
        [],
        [effect],
        frame,
        rctx,
        (id) => pictures.get(id) ?? undefined,
      )
      if (finished.lacksEffects) rctx.reportLeftOut(layer.request.item.id, newReason('errors.noiseLeft'))
      // The same canvas back means nothing was changed. Passed on as a result, it would be
      // released by the chain as the earlier one while still in use.
      return finished.source === source ? null : finished
    }),
  )
}

/** Bright places of the map show what comes later, dark ones what came before. */
async function displaceTime(
  source: OffscreenCanvas,
  { effect }: EffectEntry,
  layer: TimedLayer,
): Promise<LayerResult | null> {
  const { stack, request, options } = layer
  const { frame, rctx } = stack
  const { colorSpace, fps } = rctx.canvasSettings
  // A half float pixel takes 8 bytes instead of 4, which halves the number of samples that fit in
  // memory.
  const halfFloat = uploadFormat(source) === 'rgba16float'
  const settings = displacementGrid(effect.params, fps, source, halfFloat ? 8 : 4)
  const pass = settings && (await rctx.gpu.ensureTimeDisplacement())
  if (!pass) return null
  const { mapLayer, mapBehavior } = effect.params
  // Without a chosen map the source serves as its own map further down; a chosen map that has no
  // picture leaves the layer unchanged.
  const layerMap = mapLayer ? options.pictureOf?.(String(mapLayer)) : undefined
  if (mapLayer && !layerMap) return null

  const { first, count, stride } = settings.grid
  const { from, durationInFrames } = shownSpan(request.item, rctx.canvasSettings, request.renderSpan)
  // Beyond its ends the layer stands still.
  const nearest = (wanted: number) => clamp(wanted, from, from + durationInFrames - 1)
  // In order of time, as the pass gets them. Null marks the present frame, for which the source
  // stands in, with what earlier effects did to it.
  const results: (LayerResult | null)[] = []
  const fitted = layerMap && fitMap(layerMap, String(mapLayer), String(mapBehavior), stack)
  try {
    for (let index = 0; index < count; index++) {
      // A grid with first -12, stride 4 and count 7 gives -12, -8, -4, 0, 4, 8 and 12.
      const offset = first + index * stride
      const result =
        offset === 0 ? null : await renderLayerAtFrame(nearest(frame + offset), request, stack, options)
      results.push(result)
    }
    const samples = results.map((result) => result?.source ?? source)
    return await drawnOnCanvas(source, rctx, async ({ ctx }) => {
      const output = pass.render(samples, fitted?.canvas ?? source, { ...settings, colorSpace, halfFloat })
      if (output) ctx.drawImage(output, 0, 0)
      return output !== null
    })
  } finally {
    // The pass reads all samples at once, so none can go earlier. After a failure halfway this
    // releases those already drawn.
    for (const result of results) if (result) releaseLayerResult(result, rctx)
    if (fitted) rctx.canvasPool.release(fitted.canvas)
  }
}

/** A map of another size than the frame stays in its place, is stretched over the frame, or repeated across it. */
function fitMap(map: OffscreenCanvas, layerId: string, behavior: string, stack: LayerStack): PooledCanvas {
  const { width, height } = map
  const fitted = stack.rctx.canvasPool.acquire({ width, height })
  const { ctx } = fitted
  const box = behavior === 'center' ? null : placeOfLayer(layerId, stack)
  // Without a place the map stays as it is. An empty box must end here too, since the loops below
  // step by its width and height and would never get on with 0.
  if (!box || !(box.width > 0 && box.height > 0)) {
    ctx.drawImage(map, 0, 0)
    return fitted
  }
  if (behavior === 'stretch') {
    ctx.drawImage(map, box.x, box.y, box.width, box.height, 0, 0, width, height)
    return fitted
  }
  // Steps back by whole boxes to the one that covers or touches the edge: a start of 30 with
  // length 100 gives -70, one of -250 gives -50. The tiles thus stay in line with the layer's own
  // place.
  const firstOf = (start: number, length: number) => start - Math.ceil(start / length) * length
  for (let y = firstOf(box.y, box.height); y < height; y += box.height) {
    for (let x = firstOf(box.x, box.width); x < width; x += box.width) {
      ctx.drawImage(map, box.x, box.y, box.width, box.height, x, y, box.width, box.height)
    }
  }
  return fitted
}

function placeOfLayer(layerId: string, stack: LayerStack): Rect | null {
  // Looked up at the frame being drawn; a layer that isn't found has no place.
  const layer = matteSourceItemAt(stack.getItems(), layerId, stack.frame)
  if (!layer) return null
  const { transform } = resolveLayerRenderRequest(layer, stack.getTrackOrder(layer.id), stack)
  return boxOnCanvas(transform, stack.rctx.canvasSettings)
}

async function blurPixelMotion(
  source: OffscreenCanvas,
  { effect }: EffectEntry,
  layer: TimedLayer,
): Promise<LayerResult | null> {
  const { frame, rctx } = layer.stack
  const { strictEffects, colorBlending, colorSpace } = rctx.canvasSettings
  const shutterAngle = clamp(finiteOr(effect.params.shutterAngle, 180), 0, 720)
  const samples = clamp(finiteOr(effect.params.samples, 16), 2, 64)
  // A closed shutter blurs nothing, so this returns before the pipeline is asked for.
  if (shutterAngle === 0) return null
  const flow = await rctx.opticalFlowPipeline()
  // With strict effects a missing pipeline fails the drawing; otherwise the layer goes on without
  // blur.
  if (!flow && strictEffects) throw new Error(EFFECTS_UNAVAILABLE)
  if (!flow) return null
  const linear = colorBlending === 'linear'
  const blur = async (neighbour: OffscreenCanvas | null) =>
    neighbour &&
    drawnOnCanvas(source, rctx, async ({ ctx }) => {
      const look = {
        shutterAngle,
        samples,
        linear,
        colorSpace,
        halfFloat: uploadFormat(source) === 'rgba16float',
      }
      const blurred = flow.motionBlur(source, neighbour, look)
      if (blurred) ctx.drawImage(blurred, 0, 0)
      return blurred !== null
    })
  // The frame before is drawn only when the one after has no picture or the flow gives nothing, as
  // may happen at the end of a layer.
  return (await withFrame(frame + 1, layer, blur)) ?? withFrame(frame - 1, layer, blur)
}

/** The picture is good until `use` has settled. */
async function withFrame<Result>(
  frame: number,
  { request, stack, options }: TimedLayer,
  use: (picture: OffscreenCanvas | null) => Promise<Result> | Result,
): Promise<Result> {
  const result = await renderLayerAtFrame(frame, request, stack, options)
  try {
    // The await is needed: a bare return would run the release below while `use` still reads the
    // picture.
    return await use(result?.source ?? null)
  } finally {
    if (result) releaseLayerResult(result, stack.rctx)
  }
}

/** Null when `draw` answers that nothing came of it. */
async function drawnOnCanvas(
  { width, height }: OffscreenCanvas,
  { canvasPool }: RenderContext,
  draw: (target: PooledCanvas) => Promise<boolean>,
): Promise<LayerResult | null> {
  const target = canvasPool.acquire({ width, height })
  let isDrawn = false
  try {
    isDrawn = await draw(target)
  } finally {
    // Still false when `draw` throws, so the canvas goes back then too.
    if (!isDrawn) canvasPool.release(target.canvas)
  }
  // Listing the canvas hands it over: `releaseLayerResult` gives it back later.
  return isDrawn ? { source: target.canvas, poolCanvases: [target.canvas] } : null
}
