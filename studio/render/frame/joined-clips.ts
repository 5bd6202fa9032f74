/*
 * Lays the two clips of a transition over a frame that is held in plain memory. laidClipsIn works
 * out the layout, joinClips turns it into two layers with their areas and shares, and drawJoined
 * mixes them into the picture. Films are held on loan between the last two steps: joinClips closes
 * them when it has to give up, but drawJoined leaves them open.
 */
import { intersect, type Rect } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { giveBackBytes, takeBytes } from '@/base/spare-bytes'
import {
  type LaidClip,
  type LaidClips,
  laidClipsOf,
  laidPart,
  laidRect,
} from '@/gpu/transitions/canvas/laid-clips'
import { transitionValuesAt } from '@/gpu/transitions/transition-values'
import type { Bt709Picture } from '@/media/export/bt709-frame'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { resolveTransitionSide } from '../layers/transition-drawing'
import type { LayerPixels, LayerRenderRequest, LayerStack, RenderContext } from '../records'
import { defocusFilm } from './film-blur'
import { regionCover } from './film-cover'
import { type Cover, mixFilms } from './film-mixing'
import type { FrameStep, LayerStep } from './frame-steps'
import {
  closeFilm,
  drawOver,
  fillsPart,
  isUpperFilm,
  type LentFilm,
  lendFilm,
  needsWholePicture,
} from './lent-film'
import { isMixable, withRequestAlone } from './memory-frame'
import { openClip } from './opened-clips'
import { transitionSideBlends } from './transition-sides'

type TransitionStep = Extract<FrameStep, { type: 'transition' }>

/** A clip of a transition, ready to be laid over a frame. */
interface JoinedClip {
  /**
   * A film on loan or pixels already drawn, told apart by whether it has a film property.
   */
  layer: LentFilm | LayerPixels
  /** All that it replaces, also where its picture is clear. */
  part: Rect
  /**
   * At 0 the clip adds nothing, at 1 it counts in full. Only that of the upper clip is read when
   * the two are laid.
   */
  share: number
  /** The same for each pixel. */
  cover?: Cover
  blend?: LaidClip['blend']
  defocus?: number
}

export type JoinedClips = Readonly<Record<'lowest' | 'upper', JoinedClip>>

/**
 * Dresses a clip as an ordinary layer step, so that the checks and helpers made for steps can take
 * it.
 */
const PLAIN_STEP = { type: 'item', blendMode: 'normal', readsBelow: false } as const

/** Null for a transition that does more than lay its clips over each other. */
export function laidClipsIn({ transition: entry }: TransitionStep, stack: LayerStack): LaidClips | null {
  const { transition, progress, leftClip, rightClip } = entry
  const { width, height } = stack.rctx.canvasSettings
  const isMatte = [leftClip, rightClip].some(({ id }) => stack.matteSources.has(id))
  if (isMatte || transitionSideBlends(entry, stack)) return null
  const { presentation, direction } = transition
  const values = transitionValuesAt(entry, stack.frame, stack.rctx.canvasSettings)
  return laidClipsOf(presentation, { width, height, progress, direction, values })
}

/** Null where a clip takes the GPU. */
export async function joinClips(
  { transition: entry, trackOrder }: TransitionStep,
  clips: LaidClips,
  stack: LayerStack,
): Promise<JoinedClips | null> {
  // Both sides are prepared at once, and the order of the tuple decides which one is the lowest.
  const [lowest, upper] = await Promise.all(
    mapTuple(clips, async (laid): Promise<JoinedClip | null> => {
      const item = laid.side === 'left' ? entry.leftClip : entry.rightClip
      const request = resolveTransitionSide(item, entry, trackOrder, stack)
      if (request.masks.length > 0) return null
      const part = laidPart(laid, stack.rctx.canvasSettings)
      const film = await lendClip({ ...PLAIN_STEP, item, trackOrder }, request, laid, stack)
      // Without a film the clip must be drawn in memory, which needs a mixable layer and a layout
      // that can do without the whole picture.
      if (!film && (needsWholePicture(laid) || !isMixable({ ...PLAIN_STEP, item, trackOrder }, stack)))
        return null
      // A blend needs a film that fills its part. The film is closed here because the null
      // returned hides it from the clean-up below.
      if (laid.blend && !(film && fillsPart(film, part))) {
        if (film) closeFilm(film)
        return null
      }
      const cover = laid.region && (await regionCover(laid.region, stack.rctx))
      const layer = film ?? (await drawnPixels(request, laid, part, stack.rctx))
      return { layer, part, share: laid.share, cover, blend: laid.blend, defocus: laid.defocus }
    }),
  )
  if (lowest && upper) return { lowest, upper }
  // One side may have been lent its film while the other failed, and nobody else would close it.
  for (const clip of [lowest, upper]) if (clip) closeFilm(clip.layer)
  return null
}

/** Also the one film or photo that a compound clip shows. */
async function lendClip(
  step: LayerStep,
  request: LayerRenderRequest,
  laid: LaidClip,
  stack: LayerStack,
): Promise<LentFilm | null> {
  if (step.item.type !== 'composition') return lendFilm(request, stack, laid)
  // With two or more layers inside, or one that is no upper film, there is no single film to lend.
  const [inner, ...others] = await openClip(step, stack, request)
  if (!inner || others.length > 0 || !isUpperFilm(inner.step, inner.stack)) return null
  const { item, trackOrder } = inner.step
  return lendFilm(resolveLayerRenderRequest(item, trackOrder, inner.stack), inner.stack, laid)
}

/** Lays both clips over what the picture holds, which shows where they are clear. */
export async function drawJoined(picture: Bt709Picture, clips: JoinedClips): Promise<void> {
  await layClips(picture, clips)
  const { defocus } = clips.upper
  // Runs after the mixing and on all planes, so it blurs the lowest clip and the ground as well.
  if (defocus) defocusFilm(picture.planes, picture, defocus)
}

/**
 * Draws straight into the picture where it can, and otherwise mixes two full copies. A filling
 * film, or an upper clip with no share, needs no copy.
 */
async function layClips(picture: Bt709Picture, { lowest, upper }: JoinedClips): Promise<void> {
  const { width, height } = picture
  const { layer, part, share, cover, blend } = upper
  const isFilled = 'film' in layer && fillsPart(layer, part)
  if (isFilled || share === 0) {
    // The lowest clip may be left out only under a film that covers its part too, in full strength
    // and with neither cover nor blend.
    const isHidden = isFilled && !(cover || blend) && share === 1 && fillsPart(layer, lowest.part)
    if (!isHidden) await drawOver(picture, lowest.layer)
    // The share can take the place of the layer's opacity, as anything with a share above 0 that
    // gets here is a film filling its part.
    if (share > 0) await drawOver(picture, { ...layer, opacity: share, cover, blend })
    return
  }
  // The copy keeps the ground as it was before either clip. The upper clip is drawn on it and the
  // lowest on the picture, so where the upper one is clear the ground comes through and not the
  // lowest clip.
  const planes = takeBytes(picture.planes.length)
  planes.set(picture.planes)
  await drawOver(picture, lowest.layer)
  await drawOver({ planes, width, height }, layer)
  // Around both, all is as it was.
  const place = intersect(around(placeOf(lowest.layer), placeOf(layer)), part)
  mixFilms(picture, { planes, box: { x: 0, y: 0, width, height }, place, opacity: share, cover })
  giveBackBytes(planes)
}

function placeOf(layer: LentFilm | LayerPixels): Rect {
  return 'film' in layer ? layer.place : layer.part
}

function around(one: Rect, other: Rect): Rect {
  // Spans of 10 to 40 and 20 to 70 give 10 to 70, so the width is 60.
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)]
  return {
    x,
    y,
    width: Math.max(one.x + one.width, other.x + other.width) - x,
    height: Math.max(one.y + one.height, other.y + other.height) - y,
  }
}

/** Of a layer that is no plain film, as a title or a photo with clear parts. */
function drawnPixels(
  request: LayerRenderRequest,
  laid: LaidClip,
  part: Rect,
  rctx: RenderContext,
): Promise<LayerPixels> {
  const { canvasSettings, uploadPool: canvasPool } = rctx
  const { width, height, colorSpace } = canvasSettings
  const frame = { x: 0, y: 0, width, height }
  return withRequestAlone(request, { ...rctx, canvasPool }, (drawn, opacity) => {
    const { canvas, ctx } = canvasPool.acquire(frame)
    try {
      // The clip has to be set before drawing, as the laid picture may reach beyond its part.
      // Restoring takes it off again before the canvas returns to the pool.
      ctx.save()
      ctx.beginPath()
      ctx.rect(part.x, part.y, part.width, part.height)
      ctx.clip()
      const place = laidRect(frame, laid, frame)
      ctx.drawImage(drawn.canvas, place.x, place.y, place.width, place.height)
      ctx.restore()
      const { data } = ctx.getImageData(0, 0, width, height, { colorSpace })
      // The part is the whole frame, since that is what was read back; outside the clipped area
      // the words are clear. The opacity travels beside the pixels and is not worked into them.
      return { look: null, part: frame, opacity, words: new Uint32Array(data.buffer) }
    } finally {
      canvasPool.release(canvas)
    }
  })
}
