import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { clamp } from '@/base/clamp'
import { formatHexColor, parseHexColor, type RgbaUnit } from '@/base/color'
import { invertMatrix2D, type Matrix2D } from '@/base/geometry'
import { patchRecord } from '../core/patch-record'
import type {
  BevelStyle,
  GlowStyle,
  GradientGeometry,
  GradientOverlayStyle,
  GradientStop,
  GradientType,
  ItemKeyframes,
  PaintBlendMode,
  ShadowStyle,
  ShapeItem,
  ShapeStyle,
  TimelineItem,
} from '../records'
import { isNumber } from './stored-fields'

/** `rgba` holds red, green and blue from 0 to 255 and alpha from 0 to 1. */
export interface GradientRampStop {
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

type ShadowKind = 'dropShadow' | 'innerShadow' | 'outerGlow' | 'innerGlow'

const MAX_GRADIENT_STOPS = 32
const GRADIENT_TYPES: readonly GradientType[] = ['linear', 'radial', 'conic', 'diamond']
const SMALLEST_RADIUS = 0.0001

const GRADIENT_GEOMETRY_FIELDS = [
  'gradientAngle',
  'gradientCenterX',
  'gradientCenterY',
  'gradientFocalX',
  'gradientFocalY',
  'gradientRadius',
] as const satisfies readonly (keyof GradientGeometry)[]

/** Null when the fill is no gradient. */
export function gradientFillOf(
  fill: Pick<ShapeStyle, 'fillType' | 'gradientStartColor' | 'gradientEndColor'> &
    GradientGeometry & { gradientStops?: readonly GradientStop[] },
): GradientFill | null {
  const type = GRADIENT_TYPES.find((known) => known === fill.fillType)
  if (!type) return null
  const ends = [
    { position: 0, color: fill.gradientStartColor ?? '#000000' },
    { position: 100, color: fill.gradientEndColor ?? '#ffffff' },
  ]
  const centerX = (fill.gradientCenterX ?? 50) / 100
  const centerY = (fill.gradientCenterY ?? 50) / 100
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
    while (next < stops.length && stops[next]!.offset <= at) next++
    const lower = stops[Math.max(0, next - 1)]!
    const upper = stops[Math.min(next, stops.length - 1)]!
    const span = upper.offset - lower.offset
    const t = span > 0 ? (at - lower.offset) / span : 0
    for (let channel = 0; channel < 4; channel++) {
      const value = lower.rgba[channel]! + (upper.rgba[channel]! - lower.rgba[channel]!) * t
      ramp[entry * 4 + channel] = clamp(Math.round(channel === 3 ? value * 255 : value), 0, 255)
    }
  }
  return ramp
}

/** 2 to 32 stops by position; null when fewer can be used. */
export function normalizeGradientStops(value: unknown): GradientStop[] | null {
  if (!Array.isArray(value)) return null
  const stops = value.slice(0, MAX_GRADIENT_STOPS).flatMap((entry: unknown): GradientStop[] => {
    if (!isRecord(entry)) return []
    const { position, color, opacity } = entry
    const text = typeof color === 'string' ? color.trim() : ''
    if (!parseHexColor(text) || !isNumber(position)) return []
    const isSheer = isNumber(opacity) && opacity < 1
    return [
      {
        position: clamp(position, 0, 100),
        color: text,
        ...(isSheer && { opacity: Math.max(0, opacity) }),
      },
    ]
  })
  return stops.length < 2 ? null : stops.sort((a, b) => a.position - b.position)
}

/** Null for a style that cannot be drawn. */
export function normalizeShadowStyle(
  kind: ShadowKind,
  value: unknown,
): ((GlowStyle | ShadowStyle) & { knocksOut?: boolean }) | null {
  if (!isRecord(value)) return null
  const color = opaqueColor(value.color)
  const isShadow = kind === 'dropShadow' || kind === 'innerShadow'
  const fields = isShadow ? ['opacity', 'size', 'spread', 'distance', 'angle'] : ['opacity', 'size', 'spread']
  const numbers = numbersWithinLimits(value, kind, fields)
  if (!color || !numbers) return null
  return {
    ...(value.enabled === false && { enabled: false }),
    color,
    ...(numbers as unknown as Omit<ShadowStyle, 'color'>),
    ...(kind === 'dropShadow' && value.knocksOut === false && { knocksOut: false }),
  }
}

export function normalizeGradientOverlayStyle(value: unknown): GradientOverlayStyle | null {
  if (!isRecord(value)) return null
  const { enabled, opacity, blendMode } = value
  const gradientStops = normalizeGradientStops(value.gradientStops)
  const fillType = GRADIENT_TYPES.find((known) => known === value.fillType)
  if (!gradientStops || !fillType) return null
  if (opacity !== undefined && !isWithinLimits('gradientOverlayOpacity', opacity)) return null
  if (blendMode !== undefined && !isPaintBlendMode(blendMode)) return null
  const geometry = ['Angle', 'CenterX', 'CenterY', 'Radius'].flatMap((field) => {
    const number = value[`gradient${field}`]
    return isWithinLimits(`gradientOverlay${field}`, number) ? [[`gradient${field}`, number]] : []
  })
  return {
    ...(enabled === false && { enabled }),
    ...(opacity !== undefined && { opacity: opacity as number }),
    ...(blendMode !== undefined && { blendMode }),
    fillType,
    gradientStops,
    ...Object.fromEntries(geometry),
  }
}

export function normalizeBevelStyle(value: unknown): BevelStyle | null {
  if (!isRecord(value)) return null
  const style = (['inner', 'outer', 'emboss', 'pillow'] as const).find((known) => known === value.style)
  const technique = (['smooth', 'chisel-hard', 'chisel-soft'] as const).find(
    (known) => known === value.technique,
  )
  const highlightColor = opaqueColor(value.highlightColor)
  const shadowColor = opaqueColor(value.shadowColor)
  const numbers = numbersWithinLimits(value, 'bevel', [
    'depth',
    'size',
    'soften',
    'angle',
    'altitude',
    'highlightOpacity',
    'shadowOpacity',
  ])
  if (!style || !technique || !highlightColor || !shadowColor || !numbers) return null
  return {
    ...(value.enabled === false && { enabled: false }),
    style,
    technique,
    direction: value.direction === 'down' ? 'down' : 'up',
    highlightColor,
    highlightMode: isPaintBlendMode(value.highlightMode) ? value.highlightMode : 'screen',
    shadowColor,
    shadowMode: isPaintBlendMode(value.shadowMode) ? value.shadowMode : 'multiply',
    ...(numbers as Pick<
      BevelStyle,
      'depth' | 'size' | 'soften' | 'angle' | 'altitude' | 'highlightOpacity' | 'shadowOpacity'
    >),
  }
}

/** Whether the picture behind the layer is blurred at any frame. */
export function isBackgroundBlurEnabled(item: TimelineItem, keyframes?: ItemKeyframes): boolean {
  const style = item.layerStyles?.backgroundBlur
  const isSwitched = drives(keyframes, 'backgroundBlurEnabled')
  if (!style) return isSwitched
  if (style.enabled === false && !isSwitched) return false
  return style.size > 0 || drives(keyframes, 'backgroundBlurSize')
}

/** The shape with the preset's paint in place of its fill. */
export function applyFillPreset(item: ShapeItem, preset: FillPreset): ShapeItem {
  const geometry = Object.fromEntries(GRADIENT_GEOMETRY_FIELDS.map((field) => [field, preset[field]]))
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

/** From a colour to its shade. */
export function defaultGradientStops(color: string): GradientStop[] {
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

const PAINT_BLEND_MODES: Record<PaintBlendMode, true> = {
  normal: true,
  dissolve: true,
  'dancing-dissolve': true,
  darken: true,
  multiply: true,
  'color-burn': true,
  'classic-color-burn': true,
  'linear-burn': true,
  'darker-color': true,
  lighten: true,
  screen: true,
  'color-dodge': true,
  'classic-color-dodge': true,
  'linear-dodge': true,
  'lighter-color': true,
  overlay: true,
  'soft-light': true,
  'hard-light': true,
  'vivid-light': true,
  'linear-light': true,
  'pin-light': true,
  'hard-mix': true,
  difference: true,
  'classic-difference': true,
  exclusion: true,
  subtract: true,
  divide: true,
  hue: true,
  saturation: true,
  color: true,
  luminosity: true,
}

export function isPaintBlendMode(value: unknown): value is PaintBlendMode {
  return typeof value === 'string' && Object.hasOwn(PAINT_BLEND_MODES, value)
}

function rampStop({ position, color, opacity = 1 }: GradientStop): GradientRampStop {
  const [red, green, blue, alpha] = parseHexColor(color) ?? ([0, 0, 0, 1] satisfies RgbaUnit)
  return { offset: position / 100, rgba: [red * 255, green * 255, blue * 255, alpha * opacity] }
}

/** Layer styles keep their opacity apart from their colour. */
function opaqueColor(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : ''
  return parseHexColor(text) ? text.slice(0, 7) : null
}

/** The limits are those of the property with that prefix; null when a number is missing or beyond them. */
function numbersWithinLimits(
  value: Record<string, unknown>,
  prefix: string,
  fields: readonly string[],
): Record<string, number> | null {
  const isUsable = (field: string) =>
    isWithinLimits(`${prefix}${field[0]!.toUpperCase()}${field.slice(1)}`, value[field])
  if (!fields.every(isUsable)) return null
  return Object.fromEntries(fields.map((field) => [field, value[field] as number]))
}

function isWithinLimits(property: string, value: unknown): value is number {
  const limits = propertyDefinition(property)?.limits
  return limits !== undefined && isNumber(value) && value >= limits[0] && value <= limits[1]
}

function drives(keyframes: ItemKeyframes | undefined, property: string): boolean {
  if (!keyframes) return false
  const lanes = [...keyframes.properties, ...(keyframes.discreteProperties ?? [])]
  const drivers = [...(keyframes.propertyLinks ?? []), ...(keyframes.expressions ?? [])]
  return (
    lanes.some((lane) => lane.property === property && lane.keyframes.length > 0) ||
    drivers.some((driver) => driver.targetProperty === property && driver.enabled)
  )
}
