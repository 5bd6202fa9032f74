/*
 * Turns the stored fill of a shape into numbers a gradient can be drawn from, and puts presets in
 * place of such fills. `gradientFillOf` resolves defaults and percentages into fractions; its
 * stops feed `gradientRamp`, and its geometry feeds `radialGradientTransform`, whose matrix can be
 * inverted to look up a place in the box. Background blur is decided here too, from the layer's
 * style together with whatever animates it.
 */
import { clamp } from '@/base/clamp'
import { formatHexColor, parseHexColor, type RgbaUnit } from '@/base/color'
import { invertMatrix2D, type Matrix2D } from '@/base/geometry'
import { patchRecord } from '../core/patch-record'
import type {
  GradientGeometry,
  GradientStop,
  GradientType,
  ItemKeyframes,
  ShapeItem,
  ShapeStyle,
  TimelineItem,
} from '../records'
import { GRADIENT_GEOMETRY, normalizeGradientStops, readGradientType } from '../records/shapes'

/** `rgba` holds red, green and blue from 0 to 255 and alpha from 0 to 1. */
export interface GradientRampStop {
  /**
   * Place along the gradient, 0 for its start and 1 for its end.
   */
  offset: number
  rgba: [red: number, green: number, blue: number, alpha: number]
}

/** Places and radius as fractions of the box; the angle turns clockwise from left to right. */
export interface GradientFill {
  type: GradientType
  stops: GradientRampStop[]
  angle: number
  centerX: number
  centerY: number
  focalX: number
  focalY: number
  radius: number
}

export type FillPreset = GradientGeometry & Pick<ShapeStyle, 'fillType' | 'gradientStops'> & { color: string }

/**
 * Keeps the radius above 0, which would leave the matrix of a radial gradient without an inverse.
 */
const SMALLEST_RADIUS = 0.0001

/** Null when the fill is no gradient. */
export function gradientFillOf(
  fill: Pick<ShapeStyle, 'fillType' | 'gradientStartColor' | 'gradientEndColor'> &
    GradientGeometry & { gradientStops?: readonly GradientStop[] },
): GradientFill | null {
  const type = readGradientType(fill.fillType)
  if (!type) return null
  // The older pair of colours counts only where the list gives no usable stops; black to white
  // stands in for missing ones.
  const ends = [
    { position: 0, color: fill.gradientStartColor ?? '#000000' },
    { position: 100, color: fill.gradientEndColor ?? '#ffffff' },
  ]
  const centerX = (fill.gradientCenterX ?? 50) / 100
  const centerY = (fill.gradientCenterY ?? 50) / 100
  // The focus is compared with undefined, so a stored 0 stays at the edge, while an unset one
  // follows the centre.
  return {
    type,
    stops: (normalizeGradientStops(fill.gradientStops) ?? ends).map(rampStop),
    angle: fill.gradientAngle ?? 0,
    centerX,
    centerY,
    focalX: fill.gradientFocalX === undefined ? centerX : fill.gradientFocalX / 100,
    focalY: fill.gradientFocalY === undefined ? centerY : fill.gradientFocalY / 100,
    radius: Math.max(SMALLEST_RADIUS, (fill.gradientRadius ?? 100) / 100),
  }
}

/** RGBA in bytes, from the first stop to the last. */
export function gradientRamp(stops: readonly GradientRampStop[], size = 1024): Uint8Array<ArrayBuffer> {
  const ramp = new Uint8Array(size * 4)
  let next = 0
  for (let entry = 0; entry < size; entry++) {
    const at = entry / (size - 1)
    // `next` ends up behind every stop at or before this place. Where two stops share an offset
    // both are passed at once, which makes the hard edge.
    while (next < stops.length && stops[next]!.offset <= at) next++
    const lower = stops[Math.max(0, next - 1)]!
    const upper = stops[Math.min(next, stops.length - 1)]!
    const span = upper.offset - lower.offset
    // Before the first stop and after the last, lower and upper are the same stop, so the span is
    // 0 and its colour is held.
    const t = span > 0 ? (at - lower.offset) / span : 0
    for (let channel = 0; channel < 4; channel++) {
      const value = lower.rgba[channel]! + (upper.rgba[channel]! - lower.rgba[channel]!) * t
      // Colour channels are already 0 to 255; alpha alone has to be scaled up to bytes.
      ramp[entry * 4 + channel] = clamp(Math.round(channel === 3 ? value * 255 : value), 0, 255)
    }
  }
  return ramp
}

/** Whether the picture behind the layer is blurred at any frame. */
export function isBackgroundBlurEnabled(item: TimelineItem, keyframes?: ItemKeyframes): boolean {
  const style = item.layerStyles?.backgroundBlur
  const isSwitched = drives(keyframes, 'backgroundBlurEnabled')
  // Without a stored style, only something that drives the switch can turn the blur on.
  if (!style) return isSwitched
  // An animated switch outweighs a stored `enabled: false`, and likewise an animated size
  // outweighs a stored 0.
  if (style.enabled === false && !isSwitched) return false
  return style.size > 0 || drives(keyframes, 'backgroundBlurSize')
}

/** The shape with the preset's paint in place of its fill. */
export function applyFillPreset(item: ShapeItem, preset: FillPreset): ShapeItem {
  // Takes in each geometry field, even those the preset leaves unset, so that an old angle or
  // centre doesn't outlive the fill it belonged to.
  const geometry = Object.fromEntries(
    Object.keys(GRADIENT_GEOMETRY).map((field) => [field, preset[field as keyof GradientGeometry]]),
  )
  // Stops are written for a solid preset as well, and the older start and end colours are cleared
  // in favour of them.
  return patchRecord<ShapeItem>(item, {
    ...geometry,
    fillEnabled: true,
    fillColor: preset.color,
    fillType: preset.fillType ?? 'solid',
    gradientStops: preset.gradientStops ?? defaultGradientStops(preset.color),
    gradientStartColor: undefined,
    gradientEndColor: undefined,
  })
}

/** From a colour to a darker one. */
export function defaultGradientStops(color: string): GradientStop[] {
  // A colour that can't be parsed is shaded as opaque black, though the first stop still carries
  // the text as given.
  const [red, green, blue, alpha] = parseHexColor(color) ?? ([0, 0, 0, 1] satisfies RgbaUnit)
  const shade = formatHexColor([red * 0.45, green * 0.45, blue * 0.45, alpha])
  return [
    { position: 0, color },
    { position: 100, color: shade },
  ]
}

/** From the unit circle onto the box, where the gradient ends at its radius. */
export function radialGradientTransform(
  gradient: Pick<GradientFill, 'angle' | 'centerX' | 'centerY' | 'focalX' | 'focalY' | 'radius'>,
  width: number,
  height: number,
): Matrix2D {
  const turn = (gradient.angle * Math.PI) / 180
  const reachX = (gradient.radius * width) / 2
  const reachY = (gradient.radius * height) / 2
  // Scales by the reach first, then turns, then moves to the centre. The axes of the ellipse
  // therefore keep their lengths at any angle.
  return {
    a: Math.cos(turn) * reachX,
    b: Math.sin(turn) * reachX,
    c: -Math.sin(turn) * reachY,
    d: Math.cos(turn) * reachY,
    e: gradient.centerX * width,
    f: gradient.centerY * height,
  }
}

/** From the box back to the unit circle; null for a gradient without area. */
export function invertGradientTransform(transform: Matrix2D): Matrix2D | null {
  return invertMatrix2D(transform)
}

/**
 * The alpha within the colour and the stop's own opacity multiply: 0.5 and 0.5 give 0.25.
 */
function rampStop({ position, color, opacity = 1 }: GradientStop): GradientRampStop {
  const [red, green, blue, alpha] = parseHexColor(color) ?? ([0, 0, 0, 1] satisfies RgbaUnit)
  return { offset: position / 100, rgba: [red * 255, green * 255, blue * 255, alpha * opacity] }
}

/**
 * A lane counts only with at least one key, a link or expression only while enabled.
 */
function drives(keyframes: ItemKeyframes | undefined, property: string): boolean {
  if (!keyframes) return false
  const lanes = [...keyframes.properties, ...(keyframes.discreteProperties ?? [])]
  const drivers = [...(keyframes.propertyLinks ?? []), ...(keyframes.expressions ?? [])]
  return (
    lanes.some((lane) => lane.property === property && lane.keyframes.length > 0) ||
    drivers.some((driver) => driver.targetProperty === property && driver.enabled)
  )
}
