import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { clampUnit } from '@/base/clamp'
import { intersect, type Rect, type Size } from '@/base/geometry'
import { giveBackBytes } from '@/base/spare-bytes'
import { hasOnly, type PictureTrait } from '@/document/core/picture-traits'
import type { ItemTransform, TimelineItem } from '@/document/records'
import type { MediaDraw } from '@/gpu/compositing/media-pipelines'
import { CROSSFADES } from '@/gpu/transitions/canvas/dissolves'
import { canBecomeBt709, changeToBt709 } from '@/media/export/bt709-film'
import { type Bt709Picture, bt709Planes, drawOnBt709 } from '@/media/export/bt709-frame'
import { filmPlanes, frameOfPlanes } from '@/media/frames/film-planes'
import { SMALLEST_SIDE } from '@/media/frames/plane-scaling'
import { stillPlanes } from '@/media/frames/still-planes'
import type { FilmTaker } from '@/media/records'
import { buildItemDrawRequest } from '../layers/draw-request'
import { partAround } from '../layers/frame-part'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { layerTraits } from '../layers/layer-traits'
import { lendVideoFrame, placementOf } from '../layers/source-picture'
import { resolveTransitionSide } from '../layers/transition-drawing'
import type { DecodedImage, LayerPixels, LayerRenderRequest, LayerStack, RenderContext } from '../records'
import type { FrameToCompose } from './compose-frame'
import { type FilmEffect, filmEffectsOf } from './film-effects'
import { type FilmPart, mixFilms } from './film-mixing'
import type { FrameStep } from './frame-steps'
import { type PixelReader, pixelReaderOf } from './layer-pixels'
import { lightMixer, softLightMixer } from './light-mixing'
import { fillsFrame, isMixable } from './memory-frame'
import { isFullyOccludingItem } from './occlusion'
import { openClips, type StackedStep } from './opened-clips'

/** Of a pixel, by which a picture may miss the edge of the frame: whole numbers seldom have its exact shape. */
const SLACK = 0.5
/** Far less than a pixel. */
const SAME = 1e-5
const WHOLE: Rect = { x: 0, y: 0, width: 1, height: 1 }

/** What a film may have on it that is done on its planes. */
const LENT: readonly PictureTrait[] = ['places', 'crops', 'filters', 'retimes']

/** A film or photo that fills the frame, one of two that fade over, or one above them. */
interface Fill {
  request: LayerRenderRequest
  stack: LayerStack
  /** Of its picture, about the middle of the frame. */
  scale?: number
  /** How much of it lies over the one before. */
  opacity: number
  isInset?: boolean
}

interface LentFilm extends Omit<FilmPart, 'planes'> {
  /** Null for a photo. */
  film: VideoFrame | null
  /** The film shows in the frame as it is. */
  isWhole: boolean
  effects: readonly FilmEffect[]
  /** Of what lies in the box. */
  readPlanes(): Promise<Uint8Array<ArrayBuffer>> | Uint8Array<ArrayBuffer>
}

/** A frame of films and plain layers. */
interface FilmFrame {
  /** Films that fill it: one, or two that fade over; none where the background does. */
  fills: readonly Fill[]
  above: readonly (StackedStep & { pixels: PixelReader })[]
}

/**
 * Hands over a frame without a canvas: as the film's file has it where nothing changes it, else drawn on planes, with
 * its films scaled, graded and faded into each other. Layers above them change only the pixels that they lie on. False
 * for a frame that needs more.
 */
export async function passFilm(frame: FrameToCompose, taker: FilmTaker): Promise<boolean> {
  const { stack, background } = frame
  const planned = await planFrame(frame)
  if (!planned) return false
  const { fills, above } = planned
  const lendInset = ({ step, stack }: StackedStep) => {
    const inset = insetOf(step, stack)
    return inset && lendFilm(inset)
  }
  const [covers, insets] = await Promise.all([
    Promise.all(fills.map(lendFilm)),
    Promise.all(above.map(lendInset)),
  ])
  const [first, fading] = covers
  const isUnchanged = !fading && above.length === 0 && first?.isWhole && first.effects.length === 0
  if (isUnchanged && first.film && taker.fits(first.film)) {
    taker.take(first.film)
    return true
  }
  const size = sizeOf(stack)
  try {
    if (covers.includes(null) || !hasEvenSides(size)) return false
    const layers = await startLayers(above.map(({ pixels }, at) => insets[at] ?? pixels))
    const planes = first ? await changedPlanes(first) : bt709Planes(background!, size)
    if (fading) await drawOver({ planes, ...size }, fading)
    for (const take of layers) {
      const layer = await take()
      if (!layer) return false
      await drawOver({ planes, ...size }, layer)
    }
    taker.take(frameOfPlanes(planes, size))
    return true
  } finally {
    for (const lent of [...covers, ...insets]) lent?.film?.close()
  }
}

/** Null for a frame that holds anything else. */
async function planFrame({ stack, steps, background }: FrameToCompose): Promise<FilmFrame | null> {
  const layers = await openClips(steps, stack)
  const fills = layers[0] ? await fillsOf(layers[0]) : []
  const isFilled = fills.length > 0
  const canMix = stack.rctx.canvasSettings.colorBlending === 'linear' && hasEvenSides(sizeOf(stack))
  if (fills.length > 1 && !canMix) return null
  if (!isFilled && background?.[3] !== 1) return null
  const above: FilmFrame['above'][number][] = []
  for (const layer of isFilled ? layers.slice(1) : layers) {
    const pixels = canMix && (await pixelReaderOf(layer.step, layer.stack))
    if (!pixels) return null
    above.push({ ...layer, pixels })
  }
  return { fills, above }
}

function sizeOf({ rctx }: LayerStack): Size {
  const { width, height } = rctx.canvasSettings
  return { width, height }
}

function hasEvenSides({ width, height }: Size): boolean {
  return width % 2 === 0 && height % 2 === 0
}

/** None for a frame that films don't fill. */
async function fillsOf({ step, stack }: StackedStep): Promise<Fill[]> {
  const { trackOrder } = step
  if (step.type === 'item') {
    const isWhole = step.blendMode === 'normal' && !step.collapsedLayers
    if (!isWhole || !(await isFullyOccludingItem(step.item, trackOrder, stack))) return []
    return [{ request: resolveLayerRenderRequest(step.item, trackOrder, stack), stack, opacity: 1 }]
  }
  if (step.type !== 'transition' || !(await fillsFrame(step, stack))) return []
  const { transition: entry } = step
  const { leftClip, rightClip, transition, progress } = entry
  const { kept, outgoing, incoming } = CROSSFADES[transition.presentation]!(clampUnit(progress))
  const requestOf = (clip: TimelineItem) => resolveTransitionSide(clip, entry, trackOrder, stack)
  return [
    { request: requestOf(rightClip), stack, scale: incoming, opacity: 1 },
    { request: requestOf(leftClip), stack, scale: outgoing, opacity: kept },
  ]
}

function insetOf(step: FrameStep, stack: LayerStack): Fill | null {
  if (!isMixable(step, stack)) return null
  if (step.item.type !== 'video' && step.item.type !== 'image') return null
  const request = resolveLayerRenderRequest(step.item, step.trackOrder, stack)
  return { request, stack, opacity: request.transform.opacity, isInset: true }
}

/** Of a layer whose picture is only moved, scaled, cropped, graded and blurred. */
async function lendFilm({ request, stack, scale = 1, opacity, isInset }: Fill): Promise<LentFilm | null> {
  const { transform, renderFrame, renderSpan } = request
  const { rctx } = stack
  const { width, height } = rctx.canvasSettings
  const frame = { x: 0, y: 0, width, height }
  const draw = buildItemDrawRequest(request.item, transform, renderFrame, rctx, { renderSpan })
  if (!hasOnly(layerTraits(draw.item, rctx), LENT)) return null
  const still = await opaqueStill(draw.item, rctx)
  const size = still ?? rctx.videoExtractors.get(draw.item.id)?.getDimensions()
  if (!size) return null
  const drawn = placementOf(draw, { ...size, fit: 'contain', isStill: still !== null }, frame)
  if (!drawn?.sourceRect || !isUpright(drawn, transform)) return null
  const { sourceRect: from, destRect: to } = drawn
  const [right, bottom] = [to.x + to.width, to.y + to.height]
  if (!isInset && Math.max(to.x, to.y, width - right, height - bottom) > SLACK) return null
  const place = intersect(scaledAbout(frame, to, scale), scaledAbout(frame, frame, scale))
  const box = partAround(place, frame)
  const effects = await filmEffectsOf(request.effects, rctx)
  if (!effects) return null
  const shown = scaledAbout(frame, box, 1 / scale)
  const [unitX, unitY] = [from.width / to.width, from.height / to.height]
  const part = {
    x: from.x + (shown.x - to.x) * unitX,
    y: from.y + (shown.y - to.y) * unitY,
    width: shown.width * unitX,
    height: shown.height * unitY,
  }
  const lent = { effects, box, place, opacity }
  if (still) return { ...lent, film: null, isWhole: false, readPlanes: () => stillPlanes(still, box, part) }
  const film = await lendVideoFrame(draw, true)
  if (!film || !canBecomeBt709(film)) {
    film?.close()
    return null
  }
  const share = {
    x: part.x / size.width,
    y: part.y / size.height,
    width: part.width / size.width,
    height: part.height / size.height,
  }
  const isWhole = isSame(share, WHOLE)
  const readPlanes = async () => {
    const planes = await filmPlanes(film, box, isWhole ? undefined : share)
    changeToBt709(planes, box, film.colorSpace)
    return planes
  }
  return { ...lent, film, isWhole, readPlanes }
}

/** Of a photo without a transparent pixel. */
async function opaqueStill(item: TimelineItem, rctx: RenderContext): Promise<DecodedImage | null> {
  const picture = item.type === 'image' ? await rctx.ensureImageItemReady(item) : null
  if (!picture?.still.isOpaque || picture.animation) return null
  return Math.min(picture.still.width, picture.still.height) < SMALLEST_SIDE ? null : picture.still
}

function isUpright(
  { rotationRad, flipX, flipY, cornerRadius = 0, featherPixels }: MediaDraw,
  { skew }: ItemTransform,
) {
  const isSoft = Object.values(featherPixels ?? {}).some((feather) => feather > 0)
  return !(rotationRad || flipX || flipY || skew || cornerRadius > 0 || isSoft)
}

function scaledAbout(frame: Size, { x, y, width, height }: Rect, scale: number): Rect {
  const [middleX, middleY] = [frame.width / 2, frame.height / 2]
  return {
    x: middleX + (x - middleX) * scale,
    y: middleY + (y - middleY) * scale,
    width: width * scale,
    height: height * scale,
  }
}

function isSame(one: Rect, other: Rect): boolean {
  return (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(one[side] - other[side]) < SAME)
}

/** The GPU draws its layers, one after the other, while the processor sees to the film and to the other ones. */
async function startLayers(
  layers: readonly (LentFilm | PixelReader)[],
): Promise<(() => Promise<LentFilm | LayerPixels | null>)[]> {
  let last: Promise<unknown> = Promise.resolve()
  const started = layers.map((layer) => {
    if ('film' in layer) return async () => layer
    if (!layer.isOnGpu) return layer.read
    const drawn = last.then(layer.read)
    last = drawn.catch(() => {}) // whoever takes the layer hears of it
    return () => drawn
  })
  // Until then nothing has reached the GPU.
  if (layers.some((layer) => 'isOnGpu' in layer && layer.isOnGpu)) await yieldToBrowserEventLoop()
  return started
}

/** Lays a film or another layer over what the picture holds. */
async function drawOver(picture: Bt709Picture, layer: LentFilm | LayerPixels): Promise<void> {
  if ('film' in layer) {
    const planes = await changedPlanes(layer)
    mixFilms(picture, { ...layer, planes })
    giveBackBytes(planes)
    return
  }
  const { look, part, words, opacity, light } = layer
  const mix = light ? softLightMixer(light, part.width, opacity) : lightMixer(opacity)
  drawOnBt709(picture, part, words, opacity, mix)
  // Others may be drawn again.
  if (look === null) layer.release?.()
}

/** Of what lies in the film's box, with its effects. */
async function changedPlanes({ readPlanes, box, effects }: LentFilm): Promise<Uint8Array<ArrayBuffer>> {
  const planes = await readPlanes()
  for (const change of effects) change(planes, box)
  return planes
}
