import { clampUnit } from '@/base/clamp'
import type { Rect } from '@/base/geometry'
import type { TimelineItem } from '@/document/records'
import { CROSSFADES } from '@/gpu/transitions/canvas/dissolves'
import { changeBt709Part } from '@/media/export/bt709-frame'
import { type Bt709Grade, gradeBt709 } from '@/media/export/bt709-grade'
import { filmPlanes, frameOfPlanes } from '@/media/frames/film-planes'
import type { FilmTaker } from '@/media/records'
import { buildItemDrawRequest } from '../layers/draw-request'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { lendVideoFrame, placementOf } from '../layers/source-picture'
import { resolveTransitionSide } from '../layers/transition-drawing'
import type { LayerRenderRequest, LayerStack } from '../records'
import type { FrameToCompose } from './compose-frame'
import { filmGradeOf } from './film-grades'
import { mixFilms } from './film-mixing'
import type { LayerTask } from './layer-tasks'
import { mixLight } from './light-mixing'
import { coversFrame, isMixable, withLayerAlone } from './memory-frame'
import { isFullyOccludingItem } from './occlusion'
import { touchedPart } from './touched-part'

/** Of a pixel, by which a box may miss the edge that it lies on. */
const SLACK = 0.01
/** Far less than a pixel. */
const SAME = 1e-5
const WHOLE: Rect = { x: 0, y: 0, width: 1, height: 1 }

/** A film that fills the frame, or one of two that fade over. */
interface Fill {
  request: LayerRenderRequest
  /** Of its picture, about the middle of the frame. */
  scale: number
  /** How much of it lies over the one before. */
  share: number
}

interface Cover extends Fill {
  film: VideoFrame
  /** What shows of it, in shares of its sides; all of it when left out. */
  part?: Rect
  grade?: Bt709Grade
}

/**
 * Hands over the picture of a film that fills the frame: as its file has it where nothing changes it, else drawn on its
 * planes: scaled, graded, faded into the next one. Layers above it change only the pixels that they lie on. False for any
 * other frame.
 */
export async function passFilm({ stack, tasks }: FrameToCompose, taker: FilmTaker): Promise<boolean> {
  const [lowest, ...above] = tasks
  const { colorBlending, width, height } = stack.rctx.canvasSettings
  const hasEvenSides = width % 2 === 0 && height % 2 === 0
  const canMix = colorBlending === 'linear' && hasEvenSides
  if (!lowest || !above.every((task) => canMix && isMixable(task, stack))) return false
  const fills = await fillsOf(lowest, stack)
  if (fills.length > 1 && !canMix) return false
  const lent = await Promise.all(fills.map((fill) => lendCover(fill, stack)))
  const covers = lent.filter((cover) => cover !== null)
  const [first] = covers
  const isAsFilmed = fills.length === 1 && !first?.part && !first?.grade && above.length === 0
  const fits = covers.length === fills.length && covers.every(({ film }) => taker.fits(film))
  if (!first || !fits || !(isAsFilmed || hasEvenSides)) {
    for (const { film } of covers) film.close()
    return false
  }
  taker.take(isAsFilmed ? first.film : await drawPlanes(covers, above, stack))
  return true
}

/** None for a frame that films don't fill. */
async function fillsOf(task: LayerTask, stack: LayerStack): Promise<Fill[]> {
  const { trackOrder } = task
  if (task.type === 'item') {
    const isWhole = task.blendMode === 'normal' && !task.collapsedLayers
    if (!isWhole || !(await isFullyOccludingItem(task.item, trackOrder, stack))) return []
    return [{ request: resolveLayerRenderRequest(task.item, trackOrder, stack), scale: 1, share: 1 }]
  }
  if (task.type !== 'transition' || !(await coversFrame(task, stack))) return []
  const { transition: entry } = task
  const { leftClip, rightClip, transition, progress } = entry
  const { kept, outgoing, incoming } = CROSSFADES[transition.presentation]!(clampUnit(progress))
  const requestOf = (clip: TimelineItem) => resolveTransitionSide(clip, entry, trackOrder, stack)
  return [
    { request: requestOf(rightClip), scale: incoming, share: 1 },
    { request: requestOf(leftClip), scale: outgoing, share: kept },
  ]
}

/** Of a layer whose picture is only moved, scaled, cropped and graded. */
async function lendCover(fill: Fill, stack: LayerStack): Promise<Cover | null> {
  const { request, scale } = fill
  const { transform, renderFrame, renderSpan, effects } = request
  const { rctx } = stack
  const { width, height } = rctx.canvasSettings
  const draw = buildItemDrawRequest(request.item, transform, renderFrame, rctx, { renderSpan })
  const size = rctx.videoExtractors.get(draw.item.id)?.getDimensions()
  if (!size) return null
  const place = placementOf(draw, { ...size, fit: 'contain' }, { x: 0, y: 0, width, height })
  if (!place?.sourceRect || place.rotationRad !== 0 || place.flipX || place.flipY) return null
  const { sourceRect: from, destRect: to } = place
  const [right, bottom] = [to.x + to.width, to.y + to.height]
  if (Math.max(to.x, to.y, width - right, height - bottom) > SLACK) return null
  const grade = effects.length > 0 ? await filmGradeOf(effects, rctx) : undefined
  const film = grade === null ? null : await lendVideoFrame(draw, true)
  if (!film) return null
  const [unitX, unitY] = [from.width / to.width / size.width, from.height / to.height / size.height]
  const shownWidth = (width * unitX) / scale
  const shownHeight = (height * unitY) / scale
  const part = {
    x: from.x / size.width - to.x * unitX + (width * unitX - shownWidth) / 2,
    y: from.y / size.height - to.y * unitY + (height * unitY - shownHeight) / 2,
    width: shownWidth,
    height: shownHeight,
  }
  return { ...fill, film, part: isSame(part, WHOLE) ? undefined : part, grade: grade ?? undefined }
}

function isSame(one: Rect, other: Rect): boolean {
  return (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(one[side] - other[side]) < SAME)
}

async function drawPlanes(
  covers: readonly Cover[],
  above: readonly LayerTask[],
  stack: LayerStack,
): Promise<VideoFrame> {
  const { rctx } = stack
  const { width, height, colorSpace } = rctx.canvasSettings
  const size = { width, height }
  const inMemory = { ...stack, rctx: { ...rctx, canvasPool: rctx.uploadPool } }
  try {
    const [planes, fading] = await Promise.all(
      covers.map(async ({ film, part, grade }) => {
        const own = await filmPlanes(film, size, part)
        if (grade) gradeBt709(own, size, grade)
        return own
      }),
    )
    if (fading) mixFilms(planes!, fading, size, covers[1]!)
    for (const task of above) {
      const part = touchedPart([task], stack) ?? { x: 0, y: 0, ...size }
      await withLayerAlone(task, inMemory, (layer, opacity) => {
        const pixels = layer.getImageData(part.x, part.y, part.width, part.height, { colorSpace })
        changeBt709Part({ planes: planes!, ...size }, part, pixels, (below) =>
          mixLight(below, pixels, opacity),
        )
      })
    }
    return frameOfPlanes(planes!, size, covers[0]!.film)
  } finally {
    for (const { film } of covers) film.close()
  }
}
