import { intersect, type Rect } from '@/base/geometry'
import { giveBackBytes } from '@/base/spare-bytes'
import { patchItem } from '@/document/core/item-patch'
import { hasOnly, type PictureTrait } from '@/document/core/picture-traits'
import type { ItemTransform, TimelineItem } from '@/document/records'
import type { MediaDraw } from '@/gpu/compositing/media-pipelines'
import { type LaidClip, laidPart, laidRect, lieBack } from '@/gpu/transitions/canvas/laid-clips'
import { canBecomeBt709, changeToBt709 } from '@/media/export/bt709-film'
import { type Bt709Picture, drawOnBt709 } from '@/media/export/bt709-frame'
import { filmPlanes } from '@/media/frames/film-planes'
import { SMALLEST_SIDE } from '@/media/frames/plane-scaling'
import { stillPlanes } from '@/media/frames/still-planes'
import { buildItemDrawRequest } from '../layers/draw-request'
import { partAround } from '../layers/frame-part'
import { layerTraits } from '../layers/layer-traits'
import { lendVideoFrame, placementOf } from '../layers/source-picture'
import type { DecodedImage, LayerPixels, LayerRenderRequest, LayerStack, RenderContext } from '../records'
import { type FilmEffect, filmEffectsOf, tinting } from './film-effects'
import { type FilmPart, mixFilms } from './film-mixing'
import { rushing } from './film-rush'
import type { FrameStep, LayerStep } from './frame-steps'
import { lightMixer, softLightMixer } from './light-mixing'
import { blendOf } from './memory-frame'

/** Of a pixel, by which a picture may miss the edge of its part: whole numbers seldom have its exact shape. */
const SLACK = 0.5
/** Far less than a pixel. */
const SAME = 1e-5
const WHOLE: Rect = { x: 0, y: 0, width: 1, height: 1 }

/** What a film may have on it that is done on its planes. */
const LENT: readonly PictureTrait[] = ['places', 'crops', 'filters', 'retimes']

/** A film or photo that can be drawn on planes. */
export interface LentFilm extends Omit<FilmPart, 'planes'> {
  /** Null for a photo. */
  film: VideoFrame | null
  /** The film shows in the frame as it is. */
  isWhole: boolean
  effects: readonly FilmEffect[]
  /** What the box holds of the clip's own frame, as a transition may move that. */
  shown: Rect
  /** Of what lies in the box. */
  readPlanes(): Promise<Uint8Array<ArrayBuffer>> | Uint8Array<ArrayBuffer>
}

/** A film or photo above others that may be lent, once what cuts it is seen to. */
export function isUpperFilm(step: FrameStep, stack: LayerStack): step is LayerStep {
  if (step.type !== 'item' || step.readsBelow || step.collapsedLayers) return false
  if (step.blendMode !== 'normal' && !blendOf(step.blendMode)) return false
  const { item } = step
  const isFilm = item.type === 'video' || item.type === 'image'
  return isFilm && hasOnly(layerTraits(uncut(item), stack.rctx), LENT)
}

/** Without what is done while it is laid over others: its masks, its matte and its blending. */
export function uncut(item: TimelineItem): TimelineItem {
  const { masks, trackMatte, blendMode } = item
  if (!(masks || trackMatte || blendMode)) return item
  return patchItem(item, { masks: undefined, trackMatte: undefined, blendMode: undefined })
}

/** Nothing below it shows in the part. */
export function fillsPart(
  { place, opacity, cover, blend }: Pick<LentFilm, 'place' | 'opacity' | 'cover' | 'blend'>,
  part: Rect,
): boolean {
  const right = part.x + part.width - place.x - place.width
  const bottom = part.y + part.height - place.y - place.height
  return (
    !(cover || blend) && opacity === 1 && Math.max(place.x - part.x, place.y - part.y, right, bottom) <= SLACK
  )
}

export function closeFilm(layer: LentFilm | LayerPixels): void {
  if ('film' in layer) layer.film?.close()
}

/** Of a layer whose picture is only moved, scaled, cropped, graded and blurred, maybe within a transition. */
export async function lendFilm(
  { item, transform, renderFrame, renderSpan, effects: entries, masks }: LayerRenderRequest,
  { rctx }: LayerStack,
  laid?: LaidClip,
): Promise<LentFilm | null> {
  const { width, height } = rctx.canvasSettings
  const frame = { x: 0, y: 0, width, height }
  const draw = buildItemDrawRequest(item, transform, renderFrame, rctx, { renderSpan })
  if (masks.length > 0 || !hasOnly(layerTraits(draw.item, rctx), LENT)) return null
  const still = await opaqueStill(draw.item, rctx)
  const size = still ?? rctx.videoExtractors.get(draw.item.id)?.getDimensions()
  if (!size) return null
  const drawn = placementOf(draw, { ...size, fit: 'contain', isStill: still !== null }, frame)
  if (!drawn?.sourceRect || !isUpright(drawn, transform)) return null
  const { sourceRect: from, destRect: to } = drawn
  const place = laid?.runsOn
    ? frame
    : laid
      ? intersect(laidRect(to, laid, frame), laidPart(laid, frame))
      : intersect(to, frame)
  const box = partAround(place, frame)
  // It would leave the edges of a smaller picture sharp.
  const mayBlur = fillsPart({ place: to, opacity: 1 }, frame)
  const effects = await filmEffectsOf(entries, rctx, mayBlur)
  if (!effects || (laid && needsWholePicture(laid) && !mayBlur)) return null
  if (laid?.rush) effects.push(rushing(laid.rush))
  if (laid?.tint) effects.push(tinting(laid.tint))
  const shown = laid ? laidRect(box, lieBack(laid), frame) : box
  const [unitX, unitY] = [from.width / to.width, from.height / to.height]
  const part = {
    x: from.x + (shown.x - to.x) * unitX,
    y: from.y + (shown.y - to.y) * unitY,
    width: shown.width * unitX,
    height: shown.height * unitY,
  }
  const lent = { effects, shown, box, place, opacity: transform.opacity * (laid?.opacity ?? 1) }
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

/** A clip that doesn't fill the frame is clear around its picture. */
export function needsWholePicture({ rush, runsOn, tint }: LaidClip): boolean {
  return Boolean(rush || runsOn || tint)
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

function isSame(one: Rect, other: Rect): boolean {
  return (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(one[side] - other[side]) < SAME)
}

/** Lays a film or another layer over what the picture holds. */
export async function drawOver(picture: Bt709Picture, layer: LentFilm | LayerPixels): Promise<void> {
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
export async function changedPlanes({
  readPlanes,
  box,
  shown,
  effects,
}: LentFilm): Promise<Uint8Array<ArrayBuffer>> {
  const planes = await readPlanes()
  for (const change of effects) change(planes, box, shown)
  return planes
}
