/*
 * Fills a path with a gradient or with a picture that covers the shape's box. Linear gradients are
 * laid straight across the box, while radial and conic ones are drawn in a unit space and
 * stretched into place by a matrix. Diamond gradients are computed into a raster in canvas pixels,
 * kept in a small cache shared by all calls, and used as a pattern. Each way ends in the same fill
 * with the given rule, and leaves the canvas untouched when the box is empty or a needed matrix
 * can't be inverted.
 */
import { invert, multiply, placePoint } from '@/animation/values/box-matrix'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Matrix2D, Point, Rect, Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import {
  type GradientFill,
  type GradientRampStop,
  gradientRamp,
  invertGradientTransform,
  radialGradientTransform,
} from '@/document/values/paint'
import { mediaSourceSize } from '@/gpu/source-upload'

/**
 * Colours in the diamond's ramp, from its centre at index 0 to its edge at index 1023.
 */
const RAMP_STEPS = 1024

/**
 * Lets a diamond that is redrawn unchanged skip the pixel loop. Each entry can be as large as the
 * canvas, so only a few are kept.
 */
const diamondRasters = new LruCache<string, OffscreenCanvas>({ maxEntries: 4 })

/** The path and the gradient lie in px of the box, whose corner is the context's origin. */
export function fillPathWithGradient(
  context: Canvas2D,
  path: Path2D,
  rule: CanvasFillRule,
  gradient: GradientFill,
  { width, height }: Size,
): void {
  if (!(width > 0 && height > 0)) return
  if (gradient.type === 'linear') {
    const [from, to] = gradientLine(gradient, { width, height })
    const fill = context.createLinearGradient(from.x, from.y, to.x, to.y)
    fillWith(context, path, rule, withStops(fill, gradient.stops))
    return
  }
  const placement = radialGradientTransform(gradient, width, height)
  // A placement squeezed flat has no inverse, and then nothing is painted.
  const inverse = invertGradientTransform(placement)
  if (!inverse) return
  if (gradient.type === 'diamond') {
    fillWithDiamond(context, path, rule, gradient, placement, { width, height })
    return
  }
  // Drawn round and placed as a whole, so that it may be oval or turned.
  const focus = placePoint(inverse, { x: gradient.focalX * width, y: gradient.focalY * height })
  const fill =
    gradient.type === 'radial'
      ? context.createRadialGradient(focus.x, focus.y, 0, 0, 0, 1)
      : context.createConicGradient(0, 0, 0)
  // The path goes back through the inverse and the context forward through the placement. The two
  // cancel out for the path, so only the gradient is stretched or turned.
  const placed = new Path2D()
  placed.addPath(path, inverse)
  context.save()
  context.transform(placement.a, placement.b, placement.c, placement.d, placement.e, placement.f)
  fillWith(context, placed, rule, withStops(fill, gradient.stops))
  context.restore()
}

/** The picture covers the box, centred. */
export function fillPathWithImageCover(
  context: Canvas2D,
  path: Path2D,
  rule: CanvasFillRule,
  picture: CanvasImageSource,
  { width, height }: Size,
): void {
  // A picture without a size would make the scale below divide by 0.
  const source = mediaSourceSize(picture)
  if (!(width > 0 && height > 0 && source.width > 0 && source.height > 0)) return
  // The result is null while an image element has not finished loading; the fill is then left out.
  const pattern = context.createPattern(picture, 'no-repeat')
  if (!pattern) return
  // The larger ratio leaves no gap. A 100 × 100 picture in a 200 × 100 box gets a scale of max(2,
  // 1) = 2 and is moved by f = (100 - 200) / 2 = -50, so 50 px are cut off at the top and at the
  // bottom.
  const scale = Math.max(width / source.width, height / source.height)
  pattern.setTransform({
    a: scale,
    d: scale,
    e: (width - source.width * scale) / 2,
    f: (height - source.height * scale) / 2,
  })
  fillWith(context, path, rule, pattern)
}

/** Through the centre; with a radius of 1 it reaches the corners that lie furthest along it. */
function gradientLine(gradient: GradientFill, { width, height }: Size): [Point, Point] {
  const turn = (gradient.angle * Math.PI) / 180
  const x = Math.cos(turn)
  const y = Math.sin(turn)
  // Half the box's extent along the direction. In a 200 × 100 box with a radius of 1, an angle of
  // 0 gives a reach of 100 and an angle of 90 a reach of 50.
  const reach = (gradient.radius * (Math.abs(x) * width + Math.abs(y) * height)) / 2
  const center = { x: gradient.centerX * width, y: gradient.centerY * height }
  return [
    { x: center.x - x * reach, y: center.y - y * reach },
    { x: center.x + x * reach, y: center.y + y * reach },
  ]
}

function withStops(fill: CanvasGradient, stops: readonly GradientRampStop[]): CanvasGradient {
  for (const { offset, rgba } of stops) {
    const [red, green, blue, alpha] = rgba
    fill.addColorStop(offset, `rgb(${red} ${green} ${blue} / ${alpha})`)
  }
  return fill
}

function fillWith(
  context: Canvas2D,
  path: Path2D,
  rule: CanvasFillRule,
  fill: CanvasGradient | CanvasPattern,
): void {
  context.fillStyle = fill
  context.fill(path, rule)
}

/** No canvas has this gradient, so it is drawn pixel by pixel, as large as it shows. */
function fillWithDiamond(
  context: Canvas2D,
  path: Path2D,
  rule: CanvasFillRule,
  gradient: GradientFill,
  placement: Matrix2D,
  box: Size,
): void {
  // The raster is computed for this exact transform, so it has one value for each canvas pixel.
  const toCanvas = context.getTransform()
  // Null when no part of the box shows on the canvas; the raster and the pattern then stay null as
  // well.
  const rect = gradientDeviceRect(toCanvas, box, context.canvas)
  const raster = rect && diamondGradientRaster(gradient, multiply(toCanvas, placement), rect)
  const pattern = raster && context.createPattern(raster, 'no-repeat')
  const fromCanvas = invert(toCanvas)
  if (!pattern || !fromCanvas) return
  // A pattern is subject to the context's transform. Its inverse cancels that out, which leaves
  // the raster pixel on pixel with its corner at the rect's.
  pattern.setTransform(multiply(fromCanvas, { a: 1, b: 0, c: 0, d: 1, e: rect.x, f: rect.y }))
  fillWith(context, path, rule, pattern)
}

/** Outlines may reach a quarter of the box past it. */
function gradientDeviceRect(matrix: Matrix2D, { width, height }: Size, canvas: Size): Rect | null {
  // For a box 100 wide this spans -25 to 125. All four corners are placed, since a turned box may
  // have its extremes at any of them.
  const corners = [-0.25, 1.25].flatMap((x) =>
    [-0.25, 1.25].map((y) => placePoint(matrix, { x: x * width, y: y * height })),
  )
  const xs = corners.map(({ x }) => x)
  const ys = corners.map(({ y }) => y)
  // Rounded outwards to whole pixels and clipped to the canvas, so the raster is never larger than
  // what can show.
  const left = Math.max(0, Math.floor(Math.min(...xs)))
  const top = Math.max(0, Math.floor(Math.min(...ys)))
  const right = Math.min(canvas.width, Math.ceil(Math.max(...xs)))
  const bottom = Math.min(canvas.height, Math.ceil(Math.max(...ys)))
  return right > left && bottom > top ? { x: left, y: top, width: right - left, height: bottom - top } : null
}

/** `matrix` maps the diamond around 0 that reaches 1 onto the canvas. */
function diamondGradientRaster(
  { stops }: GradientFill,
  matrix: Matrix2D,
  rect: Rect,
): OffscreenCanvas | null {
  const { a, b, c, d, e, f } = matrix
  // The place is taken relative to the rect, so a diamond moved by whole pixels finds its old
  // raster as long as the clipping stays the same. Rounding keeps tiny float differences from
  // missing it.
  const rounded = [a, b, c, d, e - rect.x, f - rect.y].map((value) => value.toFixed(6))
  const key = JSON.stringify([stops, rounded, rect.width, rect.height])
  const known = diamondRasters.get(key)
  if (known) return known
  const inverse = invert(matrix)
  const canvas = new OffscreenCanvas(rect.width, rect.height)
  // Kept off the GPU, it outlives a lost one.
  const context = canvas.getContext('2d', { willReadFrequently: true })
  // A failure is not cached, so the next call tries again.
  if (!inverse || !context) return null
  // Seen as 32-bit values, a colour is copied in one write. Both sides are viewed the same way, so
  // the machine's byte order doesn't matter.
  const ramp = new Uint32Array(gradientRamp(stops, RAMP_STEPS).buffer)
  const picture = new ImageData(rect.width, rect.height)
  const pixels = new Uint32Array(picture.data.buffer)
  for (let y = 0; y < rect.height; y++) {
    // The half pixel aims at the pixel's centre.
    const start = placePoint(inverse, { x: rect.x + 0.5, y: rect.y + y + 0.5 })
    for (let x = 0; x < rect.width; x++) {
      // One step in x adds the inverse's a and b, which spares a full matrix product per pixel.
      // The sum of both distances is 0 in the centre and 1 on the diamond's edge: (0.25, 0.5)
      // gives 0.75, which is index 767 of the ramp. Beyond the edge the last colour goes on.
      const distance = Math.abs(start.x + inverse.a * x) + Math.abs(start.y + inverse.b * x)
      pixels[y * rect.width + x] = ramp[Math.round(Math.min(1, distance) * (RAMP_STEPS - 1))]!
    }
  }
  context.putImageData(picture, 0, 0)
  diamondRasters.set(key, canvas)
  return canvas
}
