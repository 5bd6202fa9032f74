/*
 * Checks the requests that add, change and trigger timeline markers, lay them on beats and set the
 * working range. Parsing fills defaults when markers are created, but never in a patch, where a
 * missing field has to stay missing to be told from a change. Lengths and frames use different
 * schemas, because a new range needs a length while a patch may set it to 0.
 */
import { z } from 'zod'
import { colorSchema, frameSchema, idSchema } from '../fields'
import { EMPHASIS_TIERS } from './captions'
import {
  lengthSchema,
  optionalColor,
  optionalFrame,
  optionalId,
  optionalLength,
  trimmedText,
} from './shared-fields'

/**
 * The list is shared by all triggers; `beat`, `scale` and `emphasis` are optional whatever the
 * kind.
 */
const MARKER_TRIGGER_KIND_IDS = ['beat', 'zoom', 'emphasis', 'cut', 'accent'] as const

const markerNoteSchema = z.string().max(4000)

const note = markerNoteSchema.optional()
/**
 * May be empty, which the default for a new marker depends on.
 */
const label = z.string().max(300)
/**
 * Shared by a new marker's zoom, where 1.15 is filled in, and by a trigger, where a missing scale
 * stays undefined.
 */
const zoomScale = z.number().min(0.1).max(10)

/** A length of 0 turns a range into a point; a `clipId` of null takes the marker off its clip. */
const markerPatchSchema = z.strictObject({
  frame: optionalFrame,
  label: label.optional(),
  color: optionalColor,
  durationFrames: optionalFrame,
  note,
  clipId: idSchema.nullable().optional(),
})

/**
 * An undefined field means no request, whereas null for `clipId` is a request of its own; don't
 * fold the two together.
 */
export type MarkerPatch = z.infer<typeof markerPatchSchema>

/**
 * The zoom default applies inside a `zoom` object, so a marker sent without one gets none. As the
 * out frame is exclusive, a range from 10 to 20 covers frames 10 to 19, ten in all.
 */
export const markerOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('add'),
    frame: frameSchema,
    label: label.default(''),
    color: colorSchema.default('#3B82F6'),
    durationFrames: optionalLength,
    note,
    clipId: optionalId,
    zoom: z.strictObject({ scale: zoomScale.default(1.15), durationFrames: optionalLength }).optional(),
  }),
  z.strictObject({ type: z.literal('update'), markerId: idSchema, patch: markerPatchSchema }),
  z.strictObject({ type: z.literal('move'), markerId: idSchema, frame: frameSchema }),
  z.strictObject({ type: z.literal('remove'), markerId: idSchema }),
  z.strictObject({
    type: z.literal('trigger'),
    markerId: idSchema,
    kind: z.enum(MARKER_TRIGGER_KIND_IDS),
    itemId: idSchema,
    /** Where the beat starts in the code layer's own scene. */
    sceneFrame: z.number().min(0).max(1_000_000).optional(),
    beat: trimmedText(120).optional(),
    scale: zoomScale.optional(),
    durationFrames: optionalLength,
    emphasis: z.enum(EMPHASIS_TIERS).optional(),
  }),
  z.strictObject({ type: z.literal('untrigger'), markerId: idSchema, triggerId: idSchema }),
  z.strictObject({
    type: z.literal('beats'),
    itemId: idSchema,
    every: z.enum(['beat', 'bar']).default('bar'),
    color: colorSchema.default('#f59e0b'),
  }),
  /** The out frame is exclusive. */
  z.strictObject({ type: z.literal('set_range'), inFrame: frameSchema, outFrame: lengthSchema }),
  z.strictObject({ type: z.literal('clear_range') }),
])

/**
 * The output type: `label` and `color` are always present on `add`, and `every` and `color` on
 * `beats`.
 */
export type MarkerOperation = z.infer<typeof markerOperationSchema>
