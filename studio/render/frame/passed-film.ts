import { clampUnit } from '@/base/clamp'
import type { Rect, Size } from '@/base/geometry'
import type { ItemTransform, TimelineItem } from '@/document/records'
import type { MediaDraw } from '@/gpu/compositing/media-pipelines'
import { CROSSFADES } from '@/gpu/transitions/canvas/dissolves'
import { changeBt709Part } from '@/media/export/bt709-frame'
import { intersect } from '@/media/frames/draw-media'
import { filmPlanes, frameOfPlanes } from '@/media/frames/film-planes'
import { SMALLEST_SIDE } from '@/media/frames/plane-scaling'
import { stillPlanes } from '@/media/frames/still-planes'
import type { FilmTaker } from '@/media/records'
import { buildItemDrawRequest } from '../layers/draw-request'
import { partAround } from '../layers/frame-part'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { lendVideoFrame, placementOf } from '../layers/source-picture'
import { resolveTransitionSide } from '../layers/transition-drawing'
import type { DecodedImage, LayerRenderRequest, LayerStack, RenderContext } from '../records'
import type { FrameToCompose } from './compose-frame'
import { type FilmEffect, filmEffectsOf } from './film-effects'
import { type FilmPart, mixFilms } from './film-mixing'
import type { LayerTask } from './layer-tasks'
import { mixLight } from './light-mixing'
import { coversFrame, isMixable, withLayerAlone } from './memory-frame'
import { isFullyOccludingItem } from './occlusion'
import { touchedPart } from './touched-part'

/** Of a pixel, by which a picture may miss the edge of the frame: whole numbers seldom have its exact shape. */
const SLACK = 0.5
/** Far less than a pixel. */
const SAME = 1e-5
const WHOLE: Rect = { x: 0, y: 0, width: 1, height: 1 }

/** A film or photo that fills the frame, one of two that fade over, or one above them. */
interface Fill {
  request: LayerRenderRequest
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

/**
 * Hands over the picture of a film or photo that fills the frame: as the film's file has it where nothing changes it, else
 * drawn on its planes: scaled, graded, faded into the next one. Layers above it change only the pixels that they lie on.
 * False for any other frame.
 */
export async function passFilm({ stack, tasks }: FrameToCompose, taker: FilmTaker): Promise<boolean> {
  const [lowest, ...above] = tasks
  const { colorBlending, width, height } = stack.rctx.canvasSettings
  const hasEvenSides = width % 2 === 0 && height % 2 === 0
  const canMix = colorBlending === 'linear' && hasEvenSides
  if (!lowest || !above.every((task) => canMix && isMixable(task, stack))) return false
  const fills = await fillsOf(lowest, stack)
  if (fills.length === 0 || (fills.length > 1 && !canMix)) return false
  const isAlone = fills.length === 1 && above.length === 0
  const staysAsFilmed = ({ isWhole, effects }: LentFilm) => isAlone && isWhole && effects.length === 0
  const lend = async (fill: Fill | null) => {
    const lent = fill && (await lendFilm(fill, stack))
    if (!lent?.film || taker.fits(lent.film, !staysAsFilmed(lent))) return lent
    lent.film.close()
    return null
  }
  const [covers, insets] = await Promise.all([
    Promise.all(fills.map(lend)),
    Promise.all(above.map((task) => lend(insetOf(task, stack)))),
  ])
  const [first, fading] = covers
  if (first?.film && staysAsFilmed(first)) {
    taker.take(first.film)
    return true
  }
  try {
    if (!first || covers.includes(null) || !hasEvenSides) return false
    const layers = above.map((task, at) => insets[at] ?? task)
    taker.take(await drawPlanes(first, fading ? [fading, ...layers] : layers, stack))
    return true
  } finally {
    for (const lent of [...covers, ...insets]) lent?.film?.close()
  }
}

/** None for a frame that films don't fill. */
async function fillsOf(task: LayerTask, stack: LayerStack): Promise<Fill[]> {
  const { trackOrder } = task
  if (task.type === 'item') {
    const isWhole = task.blendMode === 'normal' && !task.collapsedLayers
    if (!isWhole || !(await isFullyOccludingItem(task.item, trackOrder, stack))) return []
    return [{ request: resolveLayerRenderRequest(task.item, trackOrder, stack), opacity: 1 }]
  }
  if (task.type !== 'transition' || !(await coversFrame(task, stack))) return []
  const { transition: entry } = task
  const { leftClip, rightClip, transition, progress } = entry
  const { kept, outgoing, incoming } = CROSSFADES[transition.presentation]!(clampUnit(progress))
  const requestOf = (clip: TimelineItem) => resolveTransitionSide(clip, entry, trackOrder, stack)
  return [
    { request: requestOf(rightClip), scale: incoming, opacity: 1 },
    { request: requestOf(leftClip), scale: outgoing, opacity: kept },
  ]
}

function insetOf(task: LayerTask, stack: LayerStack): Fill | null {
  if (task.type !== 'item' || (task.item.type !== 'video' && task.item.type !== 'image')) return null
  const request = resolveLayerRenderRequest(task.item, task.trackOrder, stack)
  return { request, opacity: request.transform.opacity, isInset: true }
}

/** Of a layer whose picture is only moved, scaled, cropped, graded and blurred. */
async function lendFilm(
  { request, scale = 1, opacity, isInset }: Fill,
  stack: LayerStack,
): Promise<LentFilm | null> {
  const { transform, renderFrame, renderSpan } = request
  const { rctx } = stack
  const { width, height } = rctx.canvasSettings
  const frame = { x: 0, y: 0, width, height }
  const draw = buildItemDrawRequest(request.item, transform, renderFrame, rctx, { renderSpan })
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
  if (!film) return null
  const share = {
    x: part.x / size.width,
    y: part.y / size.height,
    width: part.width / size.width,
    height: part.height / size.height,
  }
  const isWhole = isSame(share, WHOLE)
  return { ...lent, film, isWhole, readPlanes: () => filmPlanes(film, box, isWhole ? undefined : share) }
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

/** Lays films and other layers over the first film. */
async function drawPlanes(
  first: LentFilm,
  above: readonly (LentFilm | LayerTask)[],
  stack: LayerStack,
): Promise<VideoFrame> {
  const { rctx } = stack
  const { width, height, colorSpace } = rctx.canvasSettings
  const size = { width, height }
  const inMemory = { ...stack, rctx: { ...rctx, canvasPool: rctx.uploadPool } }
  const planes = await changedPlanes(first)
  for (const layer of above) {
    if ('film' in layer) {
      mixFilms(planes, size, { ...layer, planes: await changedPlanes(layer) })
      continue
    }
    const part = touchedPart([layer], stack) ?? { x: 0, y: 0, ...size }
    await withLayerAlone(layer, inMemory, (context, opacity) => {
      const pixels = context.getImageData(part.x, part.y, part.width, part.height, { colorSpace })
      changeBt709Part({ planes, ...size }, part, pixels, (below) => mixLight(below, pixels, opacity))
    })
  }
  return frameOfPlanes(planes, size, first.film)
}

/** Of what lies in the film's box, with its effects. */
async function changedPlanes({ readPlanes, box, effects }: LentFilm): Promise<Uint8Array<ArrayBuffer>> {
  const planes = await readPlanes()
  for (const change of effects) change(planes, box)
  return planes
}
