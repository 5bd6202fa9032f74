/*
 * Turns a shape that shows only its stroke into filled outlines of the area the stroke covers, or
 * names what prevents it. The checks run in a fixed order and stop at the first hit, which yields
 * one blocker whose message is looked up in a table. Drafting runs these checks first, then takes
 * the outline paths of the shape, samples them into points and has a ring or more laid around
 * them. The result is computed from the arguments, and nothing is kept between calls.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { isMotionModifierType, MOTION_MODIFIER_CHANNELS } from '@/animation/values/motion-layers'
import type { Size } from '@/base/geometry'
import { newReason } from '@/base/text-error'
import type {
  ItemKeyframes,
  ShapeDraft,
  ShapeItem,
  ShapePath,
  ShapeStyle,
  TimelineItem,
} from '@/document/records'
import { outlineStrokeForExtrusion } from '@/scene3d/extrusion/stroke-outline'
import { contourThrough } from './contour-edges'
import { hasStroke } from './draw-shape'
import { shapeOutlinePaths } from './operated-outline'
import { sampleVertices } from './path-sampling'
import { dashPatternOf, isTrimmed } from './stroke-pieces'
import { hasTaper } from './taper'

export type StrokeBlocker =
  | 'strokeOnly'
  | 'animatedStroke'
  | 'animatedGeometry'
  | 'animatedSize'
  | 'parentSize'
  | 'wiggle'
  | 'dashes'
  | 'trim'
  | 'taper'
  | 'repeater'
  | 'extraPaints'

const TOLERANCE_PX = 0.2

/**
 * `strokeColor` alone is let through by the lookahead, while `strokeWidth` or `strokeEnabled`
 * match. Neither pattern has the g flag, so `test` keeps no position from one property to the
 * next.
 */
const STROKE_SETTING = /^(stroke(?!Color$)|taper|trimPath)/
const GEOMETRY =
  /^(corner(Radius|Top|Bottom)|points$|innerRadius$|star|direction$|pathVertex:|shape(Operator|Boolean|Repeater|Morph):|morphProgress$)/

/**
 * Typed as a Record over the union, so a blocker added there without a message here fails to
 * compile.
 */
export const STROKE_REFUSALS: Record<StrokeBlocker, Reason> = {
  strokeOnly: newReason('errors.strokeOnly'),
  animatedStroke: newReason('errors.strokeAnimated'),
  animatedGeometry: newReason('errors.strokeGeometry'),
  animatedSize: newReason('errors.strokeSize'),
  parentSize: newReason('errors.strokeGroupSize'),
  wiggle: newReason('errors.strokeWiggle'),
  dashes: newReason('errors.strokeDashes'),
  trim: newReason('errors.strokeTrim'),
  taper: newReason('errors.strokeTaper'),
  repeater: newReason('errors.strokeRepeater'),
  extraPaints: newReason('errors.strokePaints'),
}

/** Why the stroke can't become a filled outline; null when it can. */
export function strokeOutlineBlocker(
  shape: ShapeItem,
  keyframes: ItemKeyframes | undefined,
  parent: TimelineItem | undefined,
): StrokeBlocker | null {
  const driven = drivenProperties(keyframes)
  const isDriven = (pattern: RegExp) => driven.some((property) => pattern.test(property))
  const { shapeRepeater, shapeOperators = [], extraFills = [], extraStrokes = [] } = shape
  const isStrokeOnly = shape.fillEnabled === false && hasStroke(shape)
  // Has to come before STROKE_SETTING, which matches `strokeEnabled` too and would report
  // `animatedStroke`. The fill must be switched off explicitly: an undefined `fillEnabled` counts
  // as a fill.
  if (!isStrokeOnly || isDriven(/^(fill|stroke)Enabled$/)) return 'strokeOnly'
  if (isDriven(STROKE_SETTING)) return 'animatedStroke'
  if (isDriven(GEOMETRY)) return 'animatedGeometry'
  if (isDriven(/^(width|height)$/) || hasAnimatedSize(shape, keyframes)) return 'animatedSize'
  if (parent && followsParentSize(shape)) return 'parentSize'
  // An operator without `enabled` counts as on, as does the repeater below.
  if (shapeOperators.some(({ type, enabled }) => type === 'wiggle' && enabled !== false)) return 'wiggle'
  if (dashPatternOf(shape)) return 'dashes'
  if (isTrimmed(shape)) return 'trim'
  if (hasTaper(shape)) return 'taper'
  if (shapeRepeater && shapeRepeater.enabled !== false) return 'repeater'
  return extraFills.length + extraStrokes.length > 0 ? 'extraPaints' : null
}

/**
 * Finds size changes beyond keyed width and height: a driven `scale`, or motion layers and
 * modifiers that act on either side.
 */
function hasAnimatedSize(shape: ShapeItem, keyframes: ItemKeyframes | undefined): boolean {
  const isSize = (property: string) => property === 'width' || property === 'height'
  // Motion layers are on unless switched off, but modifiers must be switched on. The type check
  // has to stand before the lookup, since an unknown type would have no channels to search.
  return (
    drivenProperties(keyframes).includes('scale') ||
    (shape.motionLayers ?? []).some(
      ({ enabled, tracks }) => enabled !== false && tracks.some(({ property }) => isSize(property)),
    ) ||
    (shape.motionModifiers ?? []).some(
      ({ enabled, type, amplitude }) =>
        enabled &&
        amplitude !== 0 &&
        isMotionModifierType(type) &&
        MOTION_MODIFIER_CHANNELS[type].some(isSize),
    )
  )
}

/** What the stroke covers, as one draft in a box of this size; none where something stands in the way. */
export function outlineStrokeDrafts(
  shape: ShapeItem,
  keyframes: ItemKeyframes | undefined,
  size: Size = { width: shape.transform?.width ?? 1, height: shape.transform?.height ?? 1 },
): ShapeDraft[] {
  // No parent is passed, so `parentSize` cannot come up here. A caller that knows the parent has
  // to ask strokeOutlineBlocker itself.
  if (strokeOutlineBlocker(shape, keyframes, undefined)) return []
  const paths = outlineStroke(shapeOutlinePaths(shape, size, 0), shape)
  if (paths.length === 0) return []
  const fillColor = shape.strokeColor ?? '#000000'
  return [
    {
      label: `${shape.label || 'Shape'} outline`,
      paths,
      opacity: 1,
      // With nonzero, places where rings of the same direction overlap stay filled; evenodd would
      // punch holes there.
      style: () => ({ fillColor, fillEnabled: true, strokeEnabled: false, fillRule: 'nonzero' }),
    },
  ]
}

/** What a stroke along these lines covers, to be filled by its turns. */
export function outlineStroke(paths: readonly ShapePath[], form: ShapeStyle): ShapePath[] {
  return paths.flatMap(({ vertices, closed }) => {
    const { points } = sampleVertices(vertices, 1, 1, closed, TOLERANCE_PX)
    // A closed line comes with its first point again.
    const line = closed ? points.slice(0, -1) : points
    // Rings of all paths end up in one flat list, so a single draft can hold them.
    return outlineStrokeForExtrusion(line, closed, form).map((ring) => contourThrough(ring, true))
  })
}

/** Keyed, or moved by a link, an expression or a behaviour that is on. */
function drivenProperties(keyframes: ItemKeyframes | undefined): string[] {
  if (!keyframes) return []
  const { properties, vectorProperties = [], discreteProperties = [] } = keyframes
  const { propertyLinks = [], expressions = [], behaviours = [] } = keyframes
  const lanes = [...properties, ...vectorProperties, ...discreteProperties]
  // Lanes without keys drop out as empty arrays. A property that is both keyed and linked appears
  // twice, which does no harm because callers only ask whether it occurs.
  return [
    ...lanes.flatMap(({ property, keyframes: keys }) => (keys.length > 0 ? property : [])),
    ...[...propertyLinks, ...expressions, ...behaviours].flatMap(({ enabled, targetProperty }) =>
      enabled ? targetProperty : [],
    ),
  ]
}

/**
 * One side that stretches or scales is enough; without constraints both are undefined and the
 * answer is false.
 */
function followsParentSize({ constraints = {} }: ShapeItem): boolean {
  const { horizontal, vertical } = constraints
  return [horizontal, vertical].some((side) => side === 'stretch' || side === 'scale')
}
