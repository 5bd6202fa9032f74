/*
 * Composes a picture from layers that are handed over one at a time, from the bottom up. An
 * unclipped layer is first held back as the base, because clipped layers above it are still to be
 * drawn onto it; the next unclipped layer, or the end, puts it into the picture. A layer is
 * prepared on a canvas of its own, where its mask is applied before it meets the others. Modes
 * known to the canvas are left to it, and the rest are computed pixel by pixel.
 */
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import type { BlendMode } from '@/document/records'
import { canvasBlendOperation } from '@/document/values/canvas-blend'
import type { LayeredPictureLayer } from './psd-document'
import type { PsdMask } from './psd-layers'

type PlacedLayer = Omit<LayeredPictureLayer, 'png' | 'name'>

/** White pixels, as opaque as the layer shows through them. */
export type MaskPicture = PsdMask & { rgba: Uint8Array<ArrayBuffer> }

type BlendChannel = (base: number, source: number) => number

/** Keeps divisions finite. */
const LEAST = 1e-5

/**
 * A base of 0.8 under 0.5 gives 1 - 0.2 / 0.5 = 0.6. Under a source of 0, a full base stays 1 and
 * darker ones fall to 0.
 */
const burn: BlendChannel = (base, source) => 1 - Math.min(1, (1 - base) / Math.max(source, LEAST))

/**
 * A base of 0.3 under 0.4 gives 0.3 / 0.6 = 0.5. Under a source of 1, a base of 0 stays 0.
 */
const dodge: BlendChannel = (base, source) => Math.min(1, base / Math.max(1 - source, LEAST))

/** Of the modes that 2D canvases lack; values from 0 to 1. */
const CHANNELS: Partial<Record<BlendMode, BlendChannel>> = {
  'linear-burn': (base, source) => Math.max(0, base + source - 1),
  'vivid-light': (base, source) => (source <= 0.5 ? burn(base, 2 * source) : dodge(base, 2 * source - 1)),
  'linear-light': (base, source) => Math.min(1, Math.max(0, base + 2 * source - 1)),
  'pin-light': (base, source) =>
    source <= 0.5 ? Math.min(base, 2 * source) : Math.max(base, 2 * source - 1),
  'hard-mix': (base, source) => (base + source >= 1 ? 1 : 0),
  subtract: (base, source) => Math.max(0, base - source),
  divide: (base, source) => Math.min(1, base / Math.max(source, LEAST)),
}

/** Draws the picture of a document that was saved without one: its layers, from the bottom up. */
export class PsdFlattener {
  private picture: OffscreenCanvasRenderingContext2D | null = null
  /** The layer that the clipped ones above it are cut to. */
  private base: { drawn: OffscreenCanvasRenderingContext2D; layer: PlacedLayer } | null = null

  constructor(private readonly size: Size) {}

  add(
    rgba: Uint8Array<ArrayBuffer>,
    layer: PlacedLayer,
    { isClipped, mask }: { isClipped: boolean; mask?: MaskPicture },
  ): void {
    const drawn = openCanvas(layer)
    putPixels(drawn, rgba, layer)
    // Has to come before the layer is held as a base or drawn, since clipped layers take their
    // shape from what is left.
    if (mask) cutToMask(drawn, mask, layer)
    // A clipped layer with nothing below it is treated as an ordinary one.
    if (isClipped && this.base) {
      const { drawn: below, layer: place } = this.base
      // A copy of the base from before the drawing, which may fill pixels that were empty; cutting
      // to the copy clears them again.
      const shape = openCanvas(place)
      shape.drawImage(below.canvas, 0, 0)
      draw(below, drawn, layer, place)
      cutTo(below, shape)
    } else {
      this.drawBase()
      // Opacity and blend mode wait until drawBase, so they apply to the base together with what
      // was clipped to it.
      this.base = { drawn, layer }
    }
  }

  finish(): Uint8Array {
    const { width, height } = this.size
    return new Uint8Array(this.drawBase().getImageData(0, 0, width, height).data.buffer)
  }

  /**
   * Clearing the base makes sure that it is drawn once. With no layers at all the picture is
   * opened here and stays transparent.
   */
  private drawBase(): OffscreenCanvasRenderingContext2D {
    this.picture ??= openCanvas(this.size)
    if (this.base) draw(this.picture, this.base.drawn, this.base.layer)
    this.base = null
    return this.picture
  }
}

function openCanvas({ width, height }: Size): OffscreenCanvasRenderingContext2D {
  return context2D(new OffscreenCanvas(width, height), { willReadFrequently: true })
}

function putPixels(
  target: OffscreenCanvasRenderingContext2D,
  rgba: Uint8Array<ArrayBuffer>,
  { width, height }: Size,
  left = 0,
  top = 0,
): void {
  // ImageData throws on a side of zero, which an empty mask would have.
  if (width * height === 0) return
  const pixels = new Uint8ClampedArray(rgba.buffer, rgba.byteOffset, rgba.length)
  target.putImageData(new ImageData(pixels, width, height), left, top)
}

function cutToMask(
  drawn: OffscreenCanvasRenderingContext2D,
  { rgba, outside, ...mask }: MaskPicture,
  layer: PlacedLayer,
): void {
  const shape = openCanvas(layer)
  // Sets the alpha for the area beyond the mask's pixels. Those are then put in place of the fill,
  // not mixed with it, as putImageData ignores the alpha and mode of the context.
  shape.globalAlpha = outside
  shape.fillRect(0, 0, layer.width, layer.height)
  putPixels(shape, rgba, mask, mask.left - layer.left, mask.top - layer.top)
  cutTo(drawn, shape)
}

function cutTo(
  target: OffscreenCanvasRenderingContext2D,
  { canvas }: OffscreenCanvasRenderingContext2D,
): void {
  // The mode stays set afterwards; draw chooses its own before it uses drawImage.
  target.globalCompositeOperation = 'destination-in'
  target.drawImage(canvas, 0, 0)
}

function draw(
  target: OffscreenCanvasRenderingContext2D,
  drawn: OffscreenCanvasRenderingContext2D,
  layer: PlacedLayer,
  origin = { left: 0, top: 0 },
): void {
  const [left, top] = [layer.left - origin.left, layer.top - origin.top]
  if (!layer.visible || drawBlended(target, drawn, { ...layer, left, top })) return
  target.globalAlpha = layer.opacity
  target.globalCompositeOperation = canvasBlendOperation(layer.blendMode)
  target.drawImage(drawn.canvas, left, top)
  // Put back because cutTo relies on full alpha when it draws on the same canvas.
  target.globalAlpha = 1
}

/** False for the modes that a canvas has itself. */
function drawBlended(
  target: OffscreenCanvasRenderingContext2D,
  drawn: OffscreenCanvasRenderingContext2D,
  { left, top, width, height, opacity, blendMode }: PlacedLayer,
): boolean {
  if (!isPixelBlend(blendMode)) return false
  // The part of the layer that lies on the target. A layer of width 2 at -1 gives x = 0 and one
  // pixel across, read from column 1 of the layer.
  const [x, y] = [Math.max(0, left), Math.max(0, top)]
  const across = Math.min(target.canvas.width, left + width) - x
  const down = Math.min(target.canvas.height, top + height) - y
  // Counts as drawn, since nothing overlaps and getImageData would throw on an empty area.
  if (across <= 0 || down <= 0) return true
  const base = target.getImageData(x, y, across, down)
  blendPixels(base.data, drawn.getImageData(x - left, y - top, across, down).data, blendMode, opacity)
  target.putImageData(base, x, y)
  return true
}

/** Whether 2D canvases lack the mode. */
function isPixelBlend(mode: BlendMode): boolean {
  return CHANNELS[mode] !== undefined || mode === 'darker-color' || mode === 'lighter-color'
}

/** Lays pixels over others of the same size, in one of the modes that canvases lack. */
function blendPixels(
  base: Uint8ClampedArray,
  source: Uint8ClampedArray,
  mode: BlendMode,
  opacity: number,
): void {
  const blend = CHANNELS[mode]
  const isDarker = mode === 'darker-color'
  for (let at = 0; at < base.length; at += 4) {
    const alpha = (source[at + 3]! / 255) * opacity
    // Leaves the base as it is, and avoids dividing by zero where both pixels are transparent.
    if (alpha === 0) continue
    const below = base[at + 3]! / 255
    const joined = alpha + below * (1 - alpha)
    // The two colour modes choose whole pixels by brightness. Over 200, 100, 0 with 119, a source
    // of 200, 50, 60 has 96.1: the darker mode takes the source and the lighter one keeps the
    // base.
    const keepsBase = !blend && lumaAt(source, at) < lumaAt(base, at) !== isDarker
    for (let channel = at; channel < at + 3; channel++) {
      const under = base[channel]! / 255
      const over = source[channel]! / 255
      const blended = blend ? blend(under, over) : keepsBase ? under : over
      // The blend counts as far as the base is opaque: over an empty base the source keeps its own
      // colour, over a full one the blended value is used.
      const light = (over + (blended - over) * below) * alpha + under * below * (1 - alpha)
      // Dividing by the joined alpha undoes the weighting, since canvas pixels are stored
      // unmultiplied; the clamped array rounds the result.
      base[channel] = (light / joined) * 255
    }
    base[at + 3] = joined * 255
  }
}

function lumaAt(pixels: Uint8ClampedArray, at: number): number {
  return 0.3 * pixels[at]! + 0.59 * pixels[at + 1]! + 0.11 * pixels[at + 2]!
}
