/*
 * Draws a picture or film frame into the box of its layer, with fit, crop, warp, soft edges and
 * the matte of premultiplied pictures. First the rectangles are worked out, then a target is
 * opened: the caller's own context, or a scratch canvas if the pixels need work after drawing.
 * Once the picture is drawn, finishing takes off clip and warp, treats the scratch pixels and lays
 * them on the caller's context. Rectangles are in the coordinates of the untransformed canvas
 * throughout, and the caller's transform acts on top.
 */
import type { CanvasSettings } from '@/animation/records'
import { placePoint } from '@/animation/values/box-matrix'
import {
  type Canvas2D,
  type CanvasPool,
  type CanvasSettings2D,
  createRenderCanvasContext,
} from '@/base/canvas-pool'
import { parseHexColor } from '@/base/color'
import {
  boundsOfPoints,
  cornersOfRect,
  intersect,
  invertMatrix2D,
  type Point,
  type Rect,
} from '@/base/geometry'
import type { Crop, ItemTransform } from '@/document/records'
import { computeCroppedPlacement } from '@/document/values/crop'
import type { VideoFramePass } from '@/gpu/compositing/frame-passes'
import { framePorts } from './ports'

type Edges = Record<'left' | 'right' | 'top' | 'bottom', number>
type Surface = Pick<CanvasSettings, 'width' | 'height'> & Partial<CanvasSettings>

/** How the alpha of a medium is meant. */
export interface MediaAlpha {
  /**
   * Only 'premultiplied' changes anything here; other values are drawn as they are.
   */
  interpretation?: string
  /** The colour that stands behind premultiplied pictures. */
  matteColor?: string
  /**
   * Without it, or if it gives no result, the pixels are read back and changed one by one.
   */
  gpu?: VideoFramePass | null
}

/** As the media library has it. */
export function mediaAlphaOf(mediaId: string | undefined): MediaAlpha | undefined {
  return mediaId === undefined ? undefined : framePorts.mediaAlpha(mediaId)
}

export interface MediaDrawRects {
  /** Where the whole picture lands, px of the canvas. */
  mediaRect: Rect
  /** What the crop leaves of it. */
  viewportRect: Rect
  /**
   * Measured inwards from the edges of `viewportRect`; 0 keeps an edge hard.
   */
  featherPixels: Edges
}

const BLACK = '#000000'

/**
 * The position of the transform is the offset between the centres of box and canvas. On a canvas
 * 40 wide, a box 40 wide with x 30 starts at 20 + 30 - 20 = 30. Rotation and opacity play no part
 * here.
 */
export function mediaDrawRects(
  mediaWidth: number,
  mediaHeight: number,
  transform: ItemTransform,
  canvas: Surface,
  crop?: Crop,
  fit: 'contain' | 'fill' = 'contain',
): MediaDrawRects {
  const { width, height } = transform
  const placement = computeCroppedPlacement(mediaWidth, mediaHeight, width, height, crop, fit)
  const left = canvas.width / 2 + transform.x - width / 2
  const top = canvas.height / 2 + transform.y - height / 2
  const move = (rect: Rect) => ({ ...rect, x: rect.x + left, y: rect.y + top })
  return {
    mediaRect: move(placement.mediaRect),
    viewportRect: move(placement.viewportRect),
    featherPixels: placement.featherPixels,
  }
}

/** Draws a picture into the layer's box; false when nothing of it shows. */
export function drawMediaFitted(
  context: Canvas2D,
  source: CanvasImageSource | VideoFrame,
  mediaWidth: number,
  mediaHeight: number,
  transform: ItemTransform,
  canvas: Surface,
  crop?: Crop,
  options: {
    /** The part of the source to draw, px. */
    sourceRect?: Rect
    pool?: CanvasPool
    fit?: 'contain' | 'fill'
    alpha?: MediaAlpha
  } = {},
): boolean {
  const { sourceRect, pool, fit, alpha } = options
  const rects = mediaDrawRects(mediaWidth, mediaHeight, transform, canvas, crop, fit)
  if (isEmpty(rects.viewportRect)) return false
  const target = openMediaTarget(context, rects, { transform, canvas, pool, alpha })
  // Closing in `finally` takes the clip off and gives a pooled canvas back even if drawing throws.
  try {
    const { x, y, width, height } = rects.mediaRect
    if (sourceRect && !isEmpty(sourceRect)) {
      const { x: left, y: top, width: partWidth, height: partHeight } = sourceRect
      target.context.drawImage(source, left, top, partWidth, partHeight, x, y, width, height)
    } else target.context.drawImage(source, x, y, width, height)
    target.finish()
  } finally {
    target.close()
  }
  return true
}

interface MediaPlace {
  transform: ItemTransform
  canvas: Surface
  pool?: CanvasPool
  alpha?: MediaAlpha
}

/**
 * Where a picture is drawn into its `mediaRect`, cut to the crop and bent by the layer's warp. Soft edges and
 * premultiplied pictures go through a canvas of their own, so call `finish` once it is drawn, and `close` in any case.
 */
export function openMediaTarget(
  context: Canvas2D,
  rects: MediaDrawRects,
  place: MediaPlace,
): { context: Canvas2D; finish(): void; close(): void } {
  const scratch = needsScratch(rects, place.alpha) ? openScratch(context, rects, place) : null
  const target = scratch?.ctx ?? context
  // Both `finish` and `close` leave the viewport, but it was saved once. A second `restore` would
  // take away a state that belongs to the caller.
  let isInViewport = true
  enterViewport(target, rects, place.transform)
  const leaveViewport = () => {
    if (isInViewport) target.restore()
    isInViewport = false
  }
  return {
    context: target,
    finish() {
      // Has to come first: the steps on the scratch canvas expect its plain shift, without clip or
      // warp.
      leaveViewport()
      if (scratch) finishOnScratch(context, scratch, rects, place.alpha)
    },
    close() {
      leaveViewport()
      scratch?.release()
    },
  }
}

/** Takes the matte colour out of a premultiplied picture that was drawn as if it were straight. */
function applyPremultipliedMatte(
  context: Canvas2D,
  mediaRect: Rect,
  viewportRect: Rect,
  alpha: MediaAlpha,
): void {
  if (alpha.interpretation !== 'premultiplied') return
  const { matteColor = BLACK, gpu } = alpha
  const canvas = context.canvas as OffscreenCanvas
  const { colorSpace, colorType } = settingsOf(context)
  const halfFloat = colorType === 'float16'
  // Both inputs are the same canvas and the weight is 0, so the pass leaves the picture unmixed
  // and only takes out the matte.
  const result = gpu?.mix(canvas, canvas, { weight: 0, linear: false, matteColor, colorSpace, halfFloat })
  if (!result) {
    const { x, y, ...size } = intersect(mediaRect, viewportRect)
    // Reading pixels ignores the transform, so the shift is added by hand. It is all the scratch
    // canvas has: with a corner at -30, a rectangle at -10 is read from 20.
    const { e: right, f: down } = context.getTransform()
    applyMatteColorToRegion(context, { x: x + right, y: y + down, ...size }, matteColor)
    return
  }
  context.save()
  context.resetTransform()
  context.globalAlpha = 1
  // Replaces all pixels. Drawn over them instead, translucent parts would add up with what they
  // were before.
  context.globalCompositeOperation = 'copy'
  context.drawImage(result, 0, 0)
  context.restore()
}

/**
 * Works in pixels of the canvas, whatever its transform. The region is rounded outwards and cut to
 * the canvas; if nothing is left, nothing happens.
 */
export function applyMatteColorToRegion(context: Canvas2D, rect: Rect, matteColor = BLACK): void {
  const left = Math.max(0, Math.floor(rect.x))
  const top = Math.max(0, Math.floor(rect.y))
  const width = Math.min(context.canvas.width, Math.ceil(rect.x + rect.width)) - left
  const height = Math.min(context.canvas.height, Math.ceil(rect.y + rect.height)) - top
  if (width <= 0 || height <= 0) return
  const isDeep = settingsOf(context).colorType === 'float16'
  const pixels = context.getImageData(left, top, width, height, {
    pixelFormat: isDeep ? 'rgba-float16' : 'rgba-unorm8',
  })
  // Half-float pixels are opaque at 1, 8-bit ones at 255.
  removeMatte(pixels.data, matteColor, isDeep ? 1 : 255)
  context.putImageData(pixels, left, top)
}

/** Fades each edge to nothing over its number of pixels. */
export function featherMediaEdges(context: Canvas2D, rect: Rect, feather: Edges): void {
  if (isEmpty(rect)) return
  const { x, y, width, height } = rect
  const right = x + width
  const bottom = y + height
  const { left, right: rightward, top, bottom: downward } = feather
  // Each has the share of the length that fades, a gradient from its edge to the opposite one, and
  // the strip to touch. Negative sizes let the right and bottom strips reach inwards.
  const fades = [
    [left / width, context.createLinearGradient(x, 0, right, 0), [x, y, left, height]],
    [rightward / width, context.createLinearGradient(right, 0, x, 0), [right, y, -rightward, height]],
    [top / height, context.createLinearGradient(0, y, 0, bottom), [x, y, width, top]],
    [downward / height, context.createLinearGradient(0, bottom, 0, y), [x, bottom, width, -downward]],
  ] as const
  for (const [share, gradient, soft] of fades) {
    // Leaves out hard edges, and NaN as well.
    if (!(share > 0)) continue
    gradient.addColorStop(0, 'rgba(0, 0, 0, 0)')
    // A stop beyond 1 would throw. A fade of 10 px on a width of 40 ends at 0.25, one of 99 px at
    // the far edge.
    gradient.addColorStop(Math.min(1, share), 'rgba(0, 0, 0, 1)')
    context.save()
    // Beyond it the picture stays as it is.
    context.beginPath()
    context.rect(...soft)
    context.clip()
    // Multiplies what is there by the alpha of the gradient. Where two strips meet in a corner,
    // half of half leaves a quarter.
    context.globalCompositeOperation = 'destination-in'
    context.fillStyle = gradient
    context.fillRect(x, y, width, height)
    context.restore()
  }
}

function enterViewport(
  context: Canvas2D,
  { mediaRect, viewportRect }: MediaDrawRects,
  transform: ItemTransform,
): void {
  // Stays open until the caller restores it.
  context.save()
  context.beginPath()
  context.rect(viewportRect.x, viewportRect.y, viewportRect.width, viewportRect.height)
  // Set before the warp, so the crop keeps its place while the picture bends behind it.
  context.clip()
  if (transform.sourceWarp) {
    // The warp counts in px of its own width and height. Points run through these calls from the
    // last to the first: to the corner of the picture, into the units of the warp, bent, and back.
    // A shift of 10 at a width of 20 moves a picture drawn 40 wide by 20.
    const { warp, width, height } = transform.sourceWarp
    const scaleX = mediaRect.width / width
    const scaleY = mediaRect.height / height
    context.translate(mediaRect.x, mediaRect.y)
    context.scale(scaleX, scaleY)
    context.transform(warp.a, warp.b, warp.c, warp.d, warp.e, warp.f)
    context.scale(1 / scaleX, 1 / scaleY)
    context.translate(-mediaRect.x, -mediaRect.y)
  }
}

function needsScratch({ featherPixels }: MediaDrawRects, alpha?: MediaAlpha): boolean {
  return (
    alpha?.interpretation === 'premultiplied' || Object.values(featherPixels).some((pixels) => pixels > 0)
  )
}

interface Scratch {
  ctx: OffscreenCanvasRenderingContext2D
  /** Of the frame, where its first pixel lies. */
  corner: Point
  release(): void
}

/** The frame, and what a turn or flip brings into it. */
function openScratch(
  context: Canvas2D,
  { viewportRect }: MediaDrawRects,
  { canvas, pool }: MediaPlace,
): Scratch {
  const part = seenPart(context, viewportRect)
  // The corner goes below 0 only if the visible part does. When a flip brings in x 60 to 70 on a
  // canvas 40 wide, the corner stays at 0 and the scratch canvas becomes 70 wide.
  const corner = { x: Math.min(0, Math.floor(part.x)), y: Math.min(0, Math.floor(part.y)) }
  const width = Math.max(canvas.width, Math.ceil(part.x + part.width)) - corner.x
  const height = Math.max(canvas.height, Math.ceil(part.y + part.height)) - corner.y
  const pooled = pool?.acquire({ width, height })
  const { colorSpace, colorType } = settingsOf(context)
  const ctx =
    pooled?.ctx ??
    createRenderCanvasContext(new OffscreenCanvas(width, height), {
      colorSpace,
      colorBlending: colorType === 'float16' ? 'linear' : 'srgb',
    })
  ctx.imageSmoothingEnabled = true
  // Finer filters let light above white ring.
  ctx.imageSmoothingQuality = (canvas.hdrPeak ?? 1) > 1 ? 'medium' : 'high'
  // Lets the same rectangles be used here as on the caller's canvas.
  ctx.translate(-corner.x, -corner.y)
  return { ctx, corner, release: () => pooled && pool?.release(pooled.canvas) }
}

/**
 * Takes the corners of the canvas back through the transform and cuts the rectangle to their
 * bounds. With a turn these are wider than what is seen. A transform that can't be inverted keeps
 * the whole rectangle.
 */
function seenPart(context: Canvas2D, rect: Rect): Rect {
  const { width, height } = context.canvas
  const back = invertMatrix2D(context.getTransform())
  if (!back) return rect
  const corners = cornersOfRect({ x: 0, y: 0, width, height })
  return intersect(rect, boundsOfPoints(corners.map((corner) => placePoint(back, corner))))
}

function finishOnScratch(
  context: Canvas2D,
  { ctx, corner }: Scratch,
  { mediaRect, viewportRect, featherPixels }: MediaDrawRects,
  alpha?: MediaAlpha,
): void {
  // Before the soft edges, whose alpha would otherwise be taken for the picture's own and have
  // matte subtracted.
  if (alpha) applyPremultipliedMatte(ctx, mediaRect, viewportRect, alpha)
  featherMediaEdges(ctx, viewportRect, featherPixels)
  // The transform, opacity and blending of the caller's context act here, once for the finished
  // picture.
  context.drawImage(ctx.canvas, corner.x, corner.y)
}

/**
 * A stored value is colour × alpha + matte × (1 - alpha), which is solved for the colour. Over
 * white at half alpha, 255 stays 255 and 128 falls to about 0. A matte that can't be parsed counts
 * as black.
 */
function removeMatte(pixels: ImageDataArray, matteColor: string, opaque: number): void {
  const [red, green, blue] = parseHexColor(matteColor) ?? [0, 0, 0]
  const matte = [red * opaque, green * opaque, blue * opaque]
  for (let at = 0; at < pixels.length; at += 4) {
    const alpha = pixels[at + 3]! / opaque
    // Clear pixels would divide by zero, and opaque ones hold no matte.
    if (alpha <= 0 || alpha >= 1) continue
    for (let channel = 0; channel < 3; channel++) {
      const color = (pixels[at + channel]! - matte[channel]! * (1 - alpha)) / alpha
      pixels[at + channel] = Math.min(opaque, Math.max(0, color))
    }
  }
}

function settingsOf(context: Canvas2D): CanvasSettings2D {
  return (context as CanvasRenderingContext2D).getContextAttributes()
}

function isEmpty({ width, height }: Rect): boolean {
  // Put this way, NaN counts as empty too.
  return !(width > 0 && height > 0)
}
