/*
 * Checks the requests that change how layers look and where they sit: styles, blend mode, crop,
 * adjustment layers and layout. The style schema is built from small shared parts, so shadows,
 * glows and overlays agree on their ranges. All operations but the one that adds an adjustment
 * layer act on a list of items and give them the same settings. Ranges are checked here; merging a
 * partial style with what a layer already has is left to whoever applies it.
 */
import { z } from 'zod'
import { BLEND_MODES, PAINT_BLEND_MODES } from '../catalogue/paint-blend-modes'
import { frameSchema, idSchema, idsSchema } from '../fields'
import { gradientGeometry, gradientStops } from './shapes'
import { flag, lengthSchema, madeOnUse, opaqueColor, optionalShare, trimmedText } from './shared-fields'

/** A style left out stays, one given as null goes; `enabled: false` keeps it undrawn. Pixels and degrees. */
export const layerStyles = madeOnUse(() => {
  // Styles choose from the paint modes, while a whole layer chooses from `BLEND_MODES`; a mode
  // added to one list doesn't reach the other by itself.
  const blendMode = z.enum(PAINT_BLEND_MODES).optional()
  const color = opaqueColor.optional()
  const angle = z.number().min(-360).max(360).optional()
  // Size of the background blur, shadows and glows, up to 1000.
  const reach = z.number().min(0).max(1000).optional()
  // The tighter limit of 250 holds for satin, stroke and bevel.
  const shortReach = z.number().min(0).max(250).optional()

  // Base for four styles: both glows use it as it stands and both shadows extend it, so a field
  // added here appears in all of them.
  const glow = z.strictObject({
    enabled: flag,
    color,
    opacity: optionalShare,
    size: reach,
    spread: z.number().min(0).max(100).optional(),
  })
  // `extend` keeps the object strict. `knocksOut` is therefore taken on a drop shadow, which adds
  // it below, but refused on an inner shadow.
  const shadow = glow.extend({ angle, distance: z.number().min(0).max(10_000).optional() })

  // `nullable().optional()` keeps null and absent apart, which the rule for removing a style
  // relies on. `fillOpacity` and `knockout` can't be null; they are reset by giving a value, such
  // as "none" for `knockout`.
  return z.strictObject({
    backgroundBlur: z.strictObject({ enabled: flag, size: reach }).nullable().optional(),
    dropShadow: shadow.extend({ knocksOut: flag }).nullable().optional(),
    innerShadow: shadow.nullable().optional(),
    outerGlow: glow.nullable().optional(),
    innerGlow: glow.nullable().optional(),
    colorOverlay: z
      .strictObject({ enabled: flag, color, opacity: optionalShare, blendMode })
      .nullable()
      .optional(),
    gradientOverlay: z
      .strictObject({
        enabled: flag,
        fillType: z.enum(['linear', 'radial', 'conic', 'diamond']).optional(),
        gradientStops,
        ...gradientGeometry,
        opacity: optionalShare,
        blendMode,
      })
      .nullable()
      .optional(),
    patternOverlay: z
      .strictObject({
        enabled: flag,
        pattern: z.enum(['dots', 'lines', 'checks', 'grid', 'noise']).optional(),
        color,
        opacity: optionalShare,
        blendMode,
        scale: z.number().min(1).max(1000).optional(),
        angle,
      })
      .nullable()
      .optional(),
    satin: z
      .strictObject({
        enabled: flag,
        color,
        opacity: optionalShare,
        blendMode,
        angle,
        distance: shortReach,
        size: shortReach,
        invert: flag,
      })
      .nullable()
      .optional(),
    stroke: z
      .strictObject({
        enabled: flag,
        color,
        opacity: optionalShare,
        size: shortReach,
        position: z.enum(['outside', 'inside', 'center']).optional(),
      })
      .nullable()
      .optional(),
    bevel: z
      .strictObject({
        enabled: flag,
        style: z.enum(['inner', 'outer', 'emboss', 'pillow']).optional(),
        technique: z.enum(['smooth', 'chisel-hard', 'chisel-soft']).optional(),
        depth: z.number().min(1).max(1000).optional(),
        direction: z.enum(['up', 'down']).optional(),
        size: shortReach,
        soften: z.number().min(0).max(16).optional(),
        angle,
        altitude: z.number().min(0).max(90).optional(),
        highlightColor: color,
        highlightOpacity: optionalShare,
        highlightMode: blendMode,
        shadowColor: color,
        shadowOpacity: optionalShare,
        shadowMode: blendMode,
      })
      .nullable()
      .optional(),
    fillOpacity: optionalShare,
    knockout: z.enum(['none', 'shallow', 'deep']).optional(),
  })
})

/**
 * A request, not a finished style: nearly any field may be undefined, so read it together with the
 * layer's current styles.
 */
export type RequestedLayerStyles = z.infer<typeof layerStyles>

export const setLayerStyles = z.strictObject({
  type: z.literal('set_layer_styles'),
  itemIds: idsSchema,
  styles: layerStyles,
})

export const setBlendMode = z.strictObject({
  type: z.literal('set_blend_mode'),
  itemIds: idsSchema,
  blendMode: z.enum(BLEND_MODES),
})

/** The share of the layer that is cut away; an edge at 1 would leave nothing. */
const croppedEdge = z.number().min(0).max(0.99)

/**
 * `crop` must be written, though it may be null. A crop that is given needs all four edges, so an
 * uncut edge is sent as 0; `softness` alone may be left out.
 */
export const setCrop = z.strictObject({
  type: z.literal('set_crop'),
  itemIds: idsSchema,
  crop: z
    .strictObject({
      top: croppedEdge,
      bottom: croppedEdge,
      left: croppedEdge,
      right: croppedEdge,
      softness: z.number().min(-1).max(1).optional(),
    })
    .nullable(),
})

/**
 * Works on a track rather than on items, and needs both a start and a length.
 */
export const addAdjustmentLayer = z.strictObject({
  type: z.literal('add_adjustment_layer'),
  trackId: idSchema,
  atFrame: frameSchema,
  durationFrames: lengthSchema,
  label: trimmedText(120).optional(),
})

/**
 * One mode goes for the whole list. The two distribute modes space items relative to one another,
 * unlike the others, which can work on a single item.
 */
export const layout = z.strictObject({
  type: z.literal('layout'),
  itemIds: idsSchema,
  mode: z.enum([
    'fit',
    'fill',
    'center',
    'left',
    'right',
    'top',
    'bottom',
    'distribute_horizontal',
    'distribute_vertical',
  ]),
})
