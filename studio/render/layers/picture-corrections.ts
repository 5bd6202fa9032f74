/*
 * Changes the drawn picture of a video in place, using what was stored by earlier analyses of its
 * footage. The corrections an item asks for run one after another on the same canvas, so each
 * works on what the one before left. Eye data and stored mattes are placed through mediaDrawRects,
 * from the size of the analysed source and the item's crop, so that they lie over the footage.
 * When a matte can't be had, its step reports the item and leaves the picture as it was.
 */
import type { Rect } from '@/base/geometry'
import { newReason } from '@/base/text-error'
import { segmentationJobFor } from '@/document/core/segmentation-job'
import type { EyeContactRecord, ItemTransform, VideoItem } from '@/document/records'
import { depthJobFor, depthSettingsOf } from '@/document/values/depth'
import { outputScale } from '@/document/values/output-scale'
import { mediaDrawRects } from '@/media/frames/draw-media'
import { fillOfMatte, matteCanvas } from '@/media/frames/stored-mattes'
import type { RenderContext } from '../records'
import { compositeCanvas } from './composite-canvas'
import { shiftEyes } from './eye-redraw'
import { eyesAt } from './eye-samples'
import { EFFECTS_UNAVAILABLE } from './layer-effects'

export const CUT_OUT_MISSING = newReason('errors.cutOutMissing')
const FILL_MISSING = newReason('errors.fillMissing')
const DEPTH_MISSING = newReason('errors.depthMissing')

/**
 * Percent, for a record without a strength of its own.
 */
const DEFAULT_STRENGTH = 80
/** Share of the eye's half height that a full lift moves the gaze. */
const FULL_LIFT = 0.6

/** A picture of a video by itself, upright on a canvas. */
export interface VideoPicture {
  context: OffscreenCanvasRenderingContext2D
  item: VideoItem
  transform: ItemTransform
  /** Of the source. */
  seconds: number
  rctx: RenderContext
}

/**
 * Asks for the same conditions as correctPicture, so a new correction has to be entered in both.
 * The set of ids brings in items that have no cut-out set themselves.
 */
export function needsCorrections(item: VideoItem, { subjectMatteItemIds }: RenderContext): boolean {
  const { subjectMatte, eyeContact, depth } = item
  const isCut = subjectMatte?.cutOut || subjectMatte?.erase || subjectMatteItemIds?.has(item.id)
  return Boolean(isCut || eyeContact || depth)
}

/** What earlier analyses of the footage change in its picture; one that is missing is named and changes nothing. */
export async function correctPicture(picture: VideoPicture): Promise<void> {
  const { item, rctx } = picture
  const { subjectMatte, eyeContact } = item
  // The cut comes last: a fill painted after it would put pixels back outside the subject. The
  // depth effect follows the fill, so it also covers the painted area.
  if (eyeContact) drawEyeShifts(picture, eyeContact)
  if (subjectMatte?.erase) await drawObjectFill(picture)
  if (item.depth) await applyDepthEffect(picture)
  if (subjectMatte?.cutOut || rctx.subjectMatteItemIds?.has(item.id)) await applySubjectMatte(picture)
}

/** Leaves only the subject. */
async function applySubjectMatte({ context, item, transform, seconds, rctx }: VideoPicture): Promise<void> {
  const job = segmentationJobFor(item, rctx.fps)
  const matte = job && (await matteCanvas(job, seconds, 'alpha'))
  if (!matte) return rctx.reportLeftOut(item.id, CUT_OUT_MISSING)
  const { sourceWidth, sourceHeight } = matte.manifest
  const { mediaRect } = mediaDrawRects(sourceWidth, sourceHeight, transform, rctx.canvasSettings, item.crop)
  context.save()
  // Keeps the picture by the matte's alpha: an opaque pixel under 0.25 ends at 0.25. Whatever lies
  // outside the drawn matte is cleared too.
  context.globalCompositeOperation = 'destination-in'
  drawInto(context, matte.canvas, mediaRect)
  context.restore()
}

/** Paints over an object that was taken out of the shot. */
async function drawObjectFill({ context, item, transform, seconds, rctx }: VideoPicture): Promise<void> {
  const job = segmentationJobFor(item, rctx.fps)
  const fill = job && (await matteCanvas(fillOfMatte(job), seconds, 'colors'))
  if (!fill) return rctx.reportLeftOut(item.id, FILL_MISSING)
  // The rect holds fractions of the whole picture; without one the fill covers all of it.
  const { sourceWidth, sourceHeight, rect = [0, 0, 1, 1] } = fill.manifest
  const [x, y, width, height] = rect
  const rects = mediaDrawRects(sourceWidth, sourceHeight, transform, rctx.canvasSettings, item.crop)
  const { mediaRect: whole, viewportRect: shown } = rects
  context.save()
  context.beginPath()
  // The fill is placed by the whole media rect, which can reach past the shown part, so the clip
  // holds it to what is visible.
  context.rect(shown.x, shown.y, shown.width, shown.height)
  context.clip()
  // With the whole at x 100 and 800 wide, a rect starting at 0.25 and 0.5 wide lands at x 300, 400
  // wide.
  drawInto(context, fill.canvas, {
    x: whole.x + x * whole.width,
    y: whole.y + y * whole.height,
    width: width * whole.width,
    height: height * whole.height,
  })
  context.restore()
}

/** Blur, fog or a matte by the clip's depth map. */
async function applyDepthEffect({ context, item, transform, seconds, rctx }: VideoPicture): Promise<void> {
  const { canvasSettings: canvas, canvasPool } = rctx
  const settings = depthSettingsOf(item)
  const job = depthJobFor(item, rctx.fps)
  if (!settings || !job) return
  const raster = await matteCanvas(job, seconds, 'grey')
  if (!raster) return rctx.reportLeftOut(item.id, DEPTH_MISSING)
  const pass = await rctx.gpu.ensureDepthEffect()
  // Without a GPU pass, strict rendering fails here; otherwise the picture simply stays without
  // the effect.
  if (!pass && canvas.strictEffects) throw new Error(EFFECTS_UNAVAILABLE)
  const { width, height } = context.canvas
  // The depth map is laid out on a canvas as large as the picture, so that both line up pixel by
  // pixel.
  const depth = canvasPool.acquire({ width, height })
  try {
    const { sourceWidth, sourceHeight } = raster.manifest
    const { mediaRect } = mediaDrawRects(sourceWidth, sourceHeight, transform, canvas, item.crop)
    drawInto(depth.ctx, raster.canvas, mediaRect)
    const isLinear = canvas.colorBlending === 'linear'
    const result = pass?.render(context.canvas, depth.canvas, settings, {
      pixelScale: outputScale(canvas).uniform,
      linear: isLinear,
      halfFloat: isLinear,
      colorSpace: canvas.colorSpace,
    })
    // Copying replaces the old picture instead of drawing over it, so it can't show through where
    // the result is transparent.
    if (result) compositeCanvas(context, result, 'copy')
  } finally {
    canvasPool.release(depth.canvas)
  }
}

/** Turns the gaze towards the camera. */
function drawEyeShifts(
  { context, item, transform, seconds, rctx }: VideoPicture,
  record: EyeContactRecord,
): void {
  const eyes = eyesAt(record, seconds)
  if (!eyes) return
  const { sourceWidth, sourceHeight, strength = DEFAULT_STRENGTH, lift = 0 } = record
  const { mediaRect } = mediaDrawRects(sourceWidth, sourceHeight, transform, rctx.canvasSettings, item.crop)
  // One factor, taken from the widths, serves both axes, so the media rect has to keep the
  // source's proportions.
  const scale = mediaRect.width / sourceWidth
  // Places and radii go from source px to canvas px. With `cx` 110, `px` 100, strength 80 and
  // scale 0.5, the shift is 10 * 0.8 * 0.5 = 4 px to the right. A full lift with `ry` 10 adds -10
  // * 0.6 * 0.5 = -3 px, which is upwards.
  const placed = eyes.map((eye) => ({
    eye: {
      ...eye,
      cx: mediaRect.x + eye.cx * scale,
      cy: mediaRect.y + eye.cy * scale,
      rx: eye.rx * scale,
      ry: eye.ry * scale,
      px: mediaRect.x + eye.px * scale,
      py: mediaRect.y + eye.py * scale,
    },
    shift: {
      x: (eye.cx - eye.px) * (strength / 100) * scale,
      y: ((eye.cy - eye.py) * (strength / 100) - eye.ry * FULL_LIFT * (lift / 100)) * scale,
    },
  }))
  shiftEyes(context, placed)
}

/**
 * Stretches the whole picture to the rect, so a matte stored at another size than it is shown
 * still fits.
 */
function drawInto(
  context: OffscreenCanvasRenderingContext2D,
  picture: OffscreenCanvas,
  { x, y, width, height }: Rect,
): void {
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, x, y, width, height)
}
