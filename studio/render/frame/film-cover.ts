/*
 * Works out how much of each frame pixel a layer keeps, as one number from 0 to `BRIGHTEST` per
 * canvas pixel. Masks and paths are drawn on a pooled canvas and their alpha is read back, while a
 * matte is taken from the film or pixels of its source layer. The shares of one layer are
 * multiplied into a single cover, which travels with the lent film. A null passed up the chain
 * means that this way cannot serve the layer, and whatever was borrowed is given back first.
 */
import { IDENTITY } from '@/animation/values/box-matrix'
import type { CanvasPool } from '@/base/canvas-pool'
import type { Rect, Size } from '@/base/geometry'
import { giveBackBytes } from '@/base/spare-bytes'
import { getGpuEffect } from '@/document/core/effect-registry'
import { matteSourceItemAt, matteSourceKey } from '@/document/core/matte-sources'
import type { TimelineItem, TrackMatte } from '@/document/records'
import type { Region } from '@/gpu/transitions/canvas/laid-clips'
import { colorOf } from '@/media/export/bt709-frame'
import { buildItemDrawRequest } from '../layers/draw-request'
import { drawItemMasks, layerMaskPlan, type MaskPlan } from '../layers/item-masks'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { LUMA } from '../layers/luma-alpha'
import { ownMaskGeometry } from '../layers/plain-item'
import { cutByMask } from '../layers/shape-masks'
import { numberOf } from '../layers/surface-cache'
import type {
  LayerDrawRequest,
  LayerPixels,
  LayerRenderRequest,
  LayerStack,
  RenderContext,
  ShapeMaskRecord,
} from '../records'
import type { Cover } from './film-mixing'
import type { LayerStep } from './frame-steps'
import { lightTables, pixelReaderOf } from './layer-pixels'
import { changedPlanes, closeFilm, isUpperFilm, type LentFilm, lendFilm, uncut } from './lent-film'
import { BRIGHTEST, CODE_OF_LIGHT } from './light-mixing'
import { blendOf } from './memory-frame'

const CODE = BRIGHTEST / 255

/** The same as `lendFilm` for one that masks and a matte may cut. */
export async function lendCutFilm(request: LayerRenderRequest, stack: LayerStack): Promise<LentFilm | null> {
  const { item, masks, effects } = request
  const bare = uncut(item)
  if (bare === item && masks.length === 0) return lendFilm(request, stack)
  // A blur takes in what masks leave, and only a matte comes after it.
  const isMasked = masks.length > 0 || layerMaskPlan(item.masks) !== null
  // The cover is applied after the effects have run on the uncut film, which comes to the same
  // only if each pixel is changed by itself. An effect missing from the registry fails this test
  // too.
  if (isMasked && !effects.every(({ effect }) => getGpuEffect(effect.gpuEffectType)?.pointwise)) return null
  const film = await lendFilm({ ...request, item: bare, masks: [] }, stack)
  const isCut = isMasked || item.trackMatte !== undefined
  // Undefined means that nothing cuts the film, while null means that the cut could not be worked
  // out; only the latter gives the film up.
  const cover = film && isCut ? await coverOf(request, stack) : undefined
  if (film && cover !== null)
    return { ...film, cover, blend: blendOf(item.blendMode ?? 'normal'), isWhole: false }
  // The film was already lent when its cover failed, so it has to be closed here; the caller gets
  // null and cannot do it.
  if (film) closeFilm(film)
  return null
}

/** What its masks, those above it and its matte leave of a film; null where that takes the GPU. */
async function coverOf(
  { item, transform, masks, renderFrame }: LayerRenderRequest,
  stack: LayerStack,
): Promise<Cover | null> {
  const draw = buildItemDrawRequest(item, transform, renderFrame, stack.rctx)
  const covers: Cover[] = []
  const own = layerMaskPlan(draw.item.masks)
  // Those that compare brightness do so on the GPU.
  if (own?.gray) return null
  if (own) covers.push(await ownMaskCover(draw, own))
  for (const mask of masks) covers.push(await maskCover(mask, stack))
  const matte = item.trackMatte && (await matteCover(item.trackMatte, stack))
  // Without a matte the value is undefined and the masks alone count; null gives up the whole
  // cover.
  if (matte === null) return null
  if (matte) covers.push(matte)
  const [first, ...others] = covers
  // A lone cover is passed on without copying and may be the very array that `stillCovers` keeps,
  // so whoever gets it must not write to it.
  if (!first || others.length === 0) return first ?? null
  // Dividing by `BRIGHTEST` keeps the product in range: two covers of a half each leave a quarter.
  // Fractions are dropped only when the final product is stored.
  return first.map((share, at) => others.reduce((rest, cover) => (rest * cover[at]!) / BRIGHTEST, share))
}

/** What a clip of a transition keeps of the frame. */
export function regionCover(region: Region, rctx: RenderContext): Promise<Cover> | Cover {
  if (typeof region !== 'function') return drawnCover(null, false, rctx, (context) => context.fill(region))
  const { width, height } = rctx.canvasSettings
  const cover = new Uint16Array(width * height)
  for (let y = 0, at = 0; y < height; y++) {
    // Samples the middle of the pixel. The function has to answer from 0 to 1, since a negative
    // share would wrap round in the 16-bit array.
    for (let x = 0; x < width; x++, at++) cover[at] = BRIGHTEST * region(x + 0.5, y + 0.5)
  }
  return cover
}

function ownMaskCover(draw: LayerDrawRequest, plan: MaskPlan): Promise<Cover> {
  const { item, rctx } = draw
  const geometry = ownMaskGeometry(draw, IDENTITY)
  const { width, height } = rctx.canvasSettings
  // The key has all that the drawing is made from here, and the canvas size as well, because a
  // cover has one entry per canvas pixel.
  const look = JSON.stringify(['own masks', numberOf(item.masks!), geometry, width, height])
  // One feathered step is enough to have the whole plan drawn and read in half floats, which keep
  // finer alpha than 8 bits.
  const isSoft = plan.steps.some(({ feather, pointFeathers }) => feather > 0 || pointFeathers)
  return drawnCover(look, isSoft, rctx, (context, canvasPool) =>
    drawItemMasks(context, plan, geometry, { ...rctx, canvasPool }),
  )
}

function maskCover(mask: ShapeMaskRecord, { rctx }: LayerStack): Promise<Cover> {
  return drawnCover(mask.look, mask.feather > 0, rctx, (context, pool) => {
    // Starts opaque everywhere, so the alpha that remains after the cut is the share that the mask
    // leaves.
    context.fillRect(0, 0, context.canvas.width, context.canvas.height)
    cutByMask(context, mask, pool)
  })
}

/** The alpha of what is drawn; a null look changes on every frame. */
async function drawnCover(
  look: string | null,
  isSoft: boolean,
  { softPool, uploadPool, canvasSettings, stillCovers }: RenderContext,
  draw: (context: OffscreenCanvasRenderingContext2D, pool: CanvasPool) => Promise<void> | void,
): Promise<Cover> {
  const known = look && stillCovers?.get(look)
  if (known) return known
  const { width, height, colorSpace } = canvasSettings
  const pool = isSoft ? softPool : uploadPool
  const { canvas, ctx } = pool.acquire({ width, height })
  try {
    await draw(ctx, pool)
    const cover = new Uint16Array(width * height)
    const settings = { colorSpace, ...(isSoft && { pixelFormat: 'rgba-float16' as const }) }
    const { data } = ctx.getImageData(0, 0, width, height, settings)
    const { units } = lightTables()
    // Views the bits of the half floats as whole numbers, which index the `units` table directly.
    // Hard edges go by 8-bit alpha instead, where 255 becomes `BRIGHTEST`.
    const halves = isSoft ? new Uint16Array(data.buffer) : null
    for (let at = 0; at < cover.length; at++) {
      cover[at] = halves ? units[halves[at * 4 + 3]!]! : data[at * 4 + 3]! * CODE
    }
    // Stored only once drawing and reading have succeeded, so a failure leaves no partial cover
    // behind for later frames.
    if (look) stillCovers?.set(look, cover)
    return cover
  } finally {
    pool.release(canvas)
  }
}

async function matteCover({ itemId, mode }: TrackMatte, stack: LayerStack): Promise<Cover | null> {
  const isInverted = mode === 'alpha-inverted' || mode === 'luma-inverted'
  const readsLuma = mode === 'luma' || mode === 'luma-inverted'
  const item = matteSourceItemAt(stack.getItems(), itemId, stack.frame)
  const cover = await coverOfLayer(item, stack, readsLuma)
  // Null passes through uninverted. With no source layer at this frame the cover is all zeros, so
  // an inverted mode turns it into `BRIGHTEST` everywhere and the layer shows in full.
  return cover && isInverted ? cover.map((share) => BRIGHTEST - share) : cover
}

/** Empty for none; null for a layer that takes the GPU. */
async function coverOfLayer(
  item: TimelineItem | undefined,
  stack: LayerStack,
  readsLuma: boolean,
): Promise<Cover | null> {
  const { width, height } = stack.rctx.canvasSettings
  if (!item) return new Uint16Array(width * height)
  const key = matteSourceKey(item)
  const isJoined = stack.transitions.some(({ entry: { leftClip, rightClip } }) =>
    [leftClip, rightClip].some((clip) => matteSourceKey(clip) === key),
  )
  // A source that is part of a transition, on either side, or that has a matte of its own is not
  // worked out here.
  if (isJoined || item.trackMatte) return null
  const trackOrder = stack.getTrackOrder(item.id)
  const step: LayerStep = { type: 'item', item, trackOrder, blendMode: 'normal', readsBelow: false }
  const film =
    isUpperFilm(step, stack) && (await lendFilm(resolveLayerRenderRequest(item, trackOrder, stack), stack))
  if (film) return coverOfFilm(film, { width, height }, readsLuma)
  const pixels = await (await pixelReaderOf(step, stack))?.read()
  if (!pixels) return null
  const cover = coverOfPixels(pixels, { width, height }, readsLuma)
  // Must come after the cover is made, as that still reads the pixels. Those with a look are not
  // released here.
  if (pixels.look === null) pixels.release?.()
  return cover
}

async function coverOfFilm(film: LentFilm, { width, height }: Size, readsLuma: boolean): Promise<Cover> {
  const { box, place, opacity } = film
  const cover = new Uint16Array(width * height)
  const shown = roundRect(place)
  try {
    const planes = readsLuma ? await changedPlanes(film) : null
    const cb = box.width * box.height
    for (let y = shown.y; y < shown.y + shown.height; y++) {
      // Offsets are set up so that adding the frame's `x` gives the place in the plane. With a box
      // at x 10 that is 8 wide, its fourth row starts from 3 * 8 - 10 = 14, and x 13 gives 27, the
      // fourth sample of that row.
      const row = (y - box.y) * box.width - box.x
      // Chroma has half the columns and rows, so `box.x` must be even for this to stay whole. The
      // second chroma plane follows a quarter of the box's area later, hence `cb / 4` below.
      const chroma = cb + ((y - box.y) >> 1) * (box.width / 2) - box.x / 2
      for (let x = shown.x; x < shown.x + shown.width; x++) {
        const at = chroma + (x >> 1)
        // A film has no alpha of its own, so without brightness each shown pixel counts in full
        // and only the opacity lowers it. Pixels outside `shown` stay 0.
        const luma = planes ? lumaOf(colorOf(planes[row + x]!, planes[at]!, planes[at + cb / 4]!)) : 255
        cover[y * width + x] = opacity * luma * CODE
      }
    }
    if (planes) giveBackBytes(planes)
    return cover
  } finally {
    closeFilm(film)
  }
}

function roundRect({ x, y, width, height }: Rect): Rect {
  // Rounds the edges rather than the size, so rectangles that share an edge still meet: x 0.4 with
  // width 10.2 runs from 0 to 11, though the width alone would round to 10.
  const [left, top] = [Math.round(x), Math.round(y)]
  return { x: left, y: top, width: Math.round(x + width) - left, height: Math.round(y + height) - top }
}

/** What the pixels of a layer cover, by their alpha or by their brightness, too. */
export function coverOfPixels(
  { part, words, light, opacity }: LayerPixels,
  { width, height }: Size,
  readsLuma: boolean,
): Cover {
  const cover = new Uint16Array(width * height)
  for (let y = 0, at = 0; y < part.height; y++) {
    const row = (part.y + y) * width + part.x
    for (let x = 0; x < part.width; x++, at++) {
      const word = words[at]!
      // The cover is already 0 here, and `at` still moves on in the loop's header.
      if (word === 0) continue
      const alpha = light ? light[at * 4 + 3]! : (word >>> 24) * CODE
      // Brought to 0 to 1 so that it scales the alpha: an opaque pixel of half brightness at
      // opacity 0.5 covers a quarter.
      const luma = readsLuma ? (light ? lumaOfLight(light, at * 4) : lumaOf(word)) / 255 : 1
      cover[row + x] = alpha * opacity * luma
    }
  }
  return cover
}

/** Of 255. */
function lumaOf(word: number): number {
  const [red, green, blue] = LUMA
  return red * (word & 255) + green * ((word >> 8) & 255) + blue * ((word >> 16) & 255)
}

/** Of premultiplied light. */
function lumaOfLight(light: Uint16Array, at: number): number {
  const alpha = light[at + 3]! / BRIGHTEST
  return LUMA.reduce((sum, share, channel) => {
    // Divides the alpha out again, capped so that the table index stays in range. At alpha 0 an
    // empty channel gives NaN, which `| 0` turns into 0.
    const own = Math.min(BRIGHTEST, light[at + channel]! / alpha) | 0
    return sum + (share * CODE_OF_LIGHT[own]!) / 256
  }, 0)
}
