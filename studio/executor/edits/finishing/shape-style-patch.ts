/*
 * Translates a requested shape style into the fields that a shape item stores. Most fields pass
 * through unchanged; dashes, gradient colours, nested shape parts and fields that null can clear
 * each need their own form. In the patch an undefined value is deliberate: it stands for a field
 * to be cleared, while a field that was not requested is mostly absent. The current shape is read
 * only to find the gradient stops that new end colours apply to.
 */
import type {
  RequestedGradientStop,
  RequestedShapePart,
  RequestedShapeStyle,
} from '@quobrix/agent-core/operations/shapes'
import type { ItemPatch } from '@/document/core/item-patch'
import type { PathVertex, ShapeItem, ShapePart } from '@/document/records'
import { normalizeGradientStops } from '@/document/records/shapes'
import { refuseInvalid } from '../../core/errors'

type StoredShape = Partial<ShapeItem>

/**
 * The order is the order of the requested dashes list, dash and gap in turn; dashFields pairs the
 * two by index.
 */
const DASH_FIELDS = [
  'strokeDash',
  'strokeGap',
  'strokeDash2',
  'strokeGap2',
  'strokeDash3',
  'strokeGap3',
] as const

/** The style as a shape stores it; a null takes away what a field holds. */
export function shapeStylePatch(shape: ShapeItem, style: RequestedShapeStyle): ItemPatch {
  const { dashes, dashOffset, gradientStartColor, gradientEndColor, trimPathMode, ...rest } = style
  const { shapeBooleans, shapeMorph, shapeRepeater, transitionSource, gradientStops, ...plain } = rest
  // Later spreads win, so a dashOffset sent together with an empty dashes list still sets the
  // offset that dashFields clears. A trimPathMode other than individually is stored as undefined.
  // The tests against undefined let a null through, which then clears the field.
  const patch: StoredShape = {
    ...plain,
    ...(gradientStops && { gradientStops: normalizeGradientStops(gradientStops) }),
    ...(dashes && dashFields(dashes)),
    ...(dashOffset !== undefined && { strokeDashOffset: dashOffset }),
    ...(trimPathMode && { trimPathMode: trimPathMode === 'individually' ? trimPathMode : undefined }),
    ...(shapeRepeater !== undefined && { shapeRepeater: shapeRepeater ?? undefined }),
    ...(shapeBooleans && {
      shapeBooleans: shapeBooleans.map(({ operation, enabled, ...part }) => ({
        ...storedPart(part),
        operation,
        ...(enabled !== undefined && { enabled }),
      })),
    }),
    ...(shapeMorph !== undefined && { shapeMorph: shapeMorph ? storedPart(shapeMorph) : undefined }),
    ...(transitionSource !== undefined && { transitionSource: transitionSource ?? undefined }),
  }
  if (gradientStartColor || gradientEndColor) {
    // New stops from the same request come before the stored ones. On a shape with three stored
    // stops, a new start colour alone leaves the middle and last stops as they are. The end
    // colours are written into the stops, not into fields of their own.
    const stops = patch.gradientStops ?? gradientStopsOf(shape)
    patch.gradientStops = recoloured(stops, gradientStartColor, gradientEndColor)
  }
  return patch as ItemPatch
}

/** Those that the gradient shows, also where only its end colours are stored. */
export function gradientStopsOf({
  gradientStops,
  gradientStartColor = '#000000',
  gradientEndColor = '#ffffff',
}: ShapeItem): RequestedGradientStop[] {
  return (
    gradientStops ?? [
      { position: 0, color: gradientStartColor },
      { position: 100, color: gradientEndColor },
    ]
  )
}

function recoloured(
  stops: readonly RequestedGradientStop[],
  first?: string,
  last?: string,
): RequestedGradientStop[] {
  return stops.map((stop, at) => {
    // The ends are taken by place in the list, not by their position value. Red, green, blue with
    // a white first colour gives white, green, blue. A single stop is the first, so it takes only
    // the first colour.
    const color = at === 0 ? first : at === stops.length - 1 ? last : undefined
    return color ? { ...stop, color } : stop
  })
}

/** An empty list is a solid line. */
function dashFields(dashes: readonly number[]): StoredShape {
  // Each of the six fields is written, so old dashes do not linger: 8 and 4 set strokeDash and
  // strokeGap and leave the other four undefined. Entries past the sixth are ignored.
  const fields = Object.fromEntries(DASH_FIELDS.map((field, at) => [field, dashes[at]]))
  return dashes.length > 0 ? fields : { ...fields, strokeDashOffset: undefined }
}

/**
 * Calls itself for the booleans inside a part, so nested parts are stored, and refused, by the
 * same rules at any depth.
 */
function storedPart({ vertices, pathSubpaths, shapeBooleans, ...part }: RequestedShapePart): ShapePart {
  if (part.shapeType === 'path' && !vertices) refuseInvalid('A path shape part needs vertices.')
  // Vertices are renamed to pathVertices at the top of a part but keep their name inside a
  // subpath. The optional closed and enabled are copied only when given, so a false is kept and a
  // missing one stays missing.
  return {
    ...part,
    ...(vertices && { pathVertices: vertices.map(cornerAt) }),
    ...(pathSubpaths && {
      pathSubpaths: pathSubpaths.map(({ vertices: corners, closed }) => ({
        vertices: corners.map(cornerAt),
        ...(closed !== undefined && { closed }),
      })),
    }),
    ...(shapeBooleans && {
      shapeBooleans: shapeBooleans.map(({ operation, enabled, ...inner }) => ({
        ...storedPart(inner),
        operation,
        ...(enabled !== undefined && { enabled }),
      })),
    }),
  }
}

function cornerAt(position: [number, number]): PathVertex {
  // A request gives positions only, so both handles are filled with zeros.
  return { position, inHandle: [0, 0], outHandle: [0, 0] }
}
