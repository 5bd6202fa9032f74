/*
 * Checks requests that work on footage: motion tracks, reframing and picture fixes, camera solves
 * and stabilization. The four unions are parsed apart from one another, and each picks its member
 * by `type`. They share field schemas from the modules imported here, but `remove` occurs in all
 * four with its own fields, so they can't be poured into one union: Zod refuses a discriminator
 * value that two members claim. Limits are checked field by field; whether an item or track exists
 * is not looked up here.
 */
import { z } from 'zod'
import { idSchema, pictureSchema, sourceBoxSchema, sourcePointSchema, trackRunFields } from '../fields'
import { flag, opaqueColor, optionalFrame, optionalId, optionalShare, trimmedText } from './shared-fields'

/**
 * Shared by the object, face and hand tracks, by `reframe` and by the ground of a camera track, so
 * a change to the box reaches all of them.
 */
const optionalBox = sourceBoxSchema.optional()

/** Points and boxes lie on the first frame tracked, in source pixels. */
export const motionTrackOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('point'), ...trackRunFields, at: sourcePointSchema }),
  z.strictObject({
    type: z.literal('plane'),
    ...trackRunFields,
    /** Clockwise from the top left. */
    corners: z.tuple([sourcePointSchema, sourcePointSchema, sourcePointSchema, sourcePointSchema]),
  }),
  z.strictObject({ type: z.literal('object'), ...trackRunFields, box: optionalBox }),
  z.strictObject({ type: z.literal('face'), ...trackRunFields, box: optionalBox }),
  z.strictObject({ type: z.literal('hand'), ...trackRunFields, box: optionalBox }),
  z.strictObject({
    type: z.literal('apply'),
    itemId: idSchema,
    clipId: optionalId,
    trackId: optionalId,
    channels: z
      .array(z.enum(['position', 'scale', 'rotation', 'cornerPin']))
      .min(1)
      .max(4)
      .optional(),
    headLock: flag,
    /** Canvas pixels from the tracked place. */
    offset: z.strictObject({ x: z.number(), y: z.number() }).optional(),
    place: z.enum(['above', 'below', 'left', 'right']).optional(),
    keepInFrame: flag,
    /** Frames on each side that the track is averaged over. */
    smoothing: z.int().min(0).max(30).optional(),
  }),
  z.strictObject({
    type: z.literal('blur_faces'),
    itemId: idSchema,
    trackIds: z.array(idSchema).min(1).max(20).optional(),
    size: z.number().min(2).max(200).optional(),
  }),
  z.strictObject({ type: z.literal('bake'), itemId: idSchema }),
  /** Takes a track off its clips or ends a layer's follow; whoever applies it refuses neither of them. */
  z.strictObject({ type: z.literal('remove'), trackId: optionalId, itemId: optionalId }),
])

/**
 * Narrow by `type` before reading fields: `itemId` is optional on `remove` but required on
 * `apply`, `blur_faces` and `bake`.
 */
export type MotionTrackOperation = z.infer<typeof motionTrackOperationSchema>

/**
 * A missing `subject` becomes "face" during parsing, while the optional numbers stay undefined and
 * leave their fallback to whoever applies the operation. For `reframe_timeline` the choice is
 * narrower, without "object" and "track", as it has neither a box nor a track id. `remove` needs
 * `fix` to say which of two fixes goes; depth has a removal of its own.
 */
export const footageOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('reframe'),
    itemId: idSchema,
    subject: z.enum(['face', 'center', 'object', 'track']).default('face'),
    box: optionalBox,
    trackId: optionalId,
    smoothing: optionalShare,
    zoom: z.number().min(1).max(4).optional(),
  }),
  z.strictObject({
    type: z.literal('reframe_timeline'),
    /** A shape such as "9:16". */
    aspect: trimmedText(12),
    subject: z.enum(['face', 'center']).default('face'),
    smoothing: optionalShare,
  }),
  z.strictObject({
    type: z.literal('follow_cursor'),
    itemId: idSchema,
    zoom: z.number().min(1.1).max(4).optional(),
    /** Seconds of quiet before the zoom eases out. */
    hold: z.number().min(0.2).max(10).optional(),
  }),
  z.strictObject({
    type: z.literal('eye_contact'),
    itemId: idSchema,
    strength: z.number().min(0).max(100).optional(),
    /** Upwards when positive. */
    lift: z.number().min(-100).max(100).optional(),
  }),
  z.strictObject({
    type: z.literal('erase_object'),
    itemId: idSchema,
    /** Two opposite corners of what to pick at `atFrame`. */
    box: z.tuple([pictureSchema, pictureSchema, pictureSchema, pictureSchema]).optional(),
    atFrame: optionalFrame,
  }),
  z.strictObject({ type: z.literal('remove'), itemId: idSchema, fix: z.enum(['eye_contact', 'erase']) }),
  /** Depth runs from 0, the farthest, to 1. */
  z.strictObject({
    type: z.literal('set_depth'),
    itemId: idSchema,
    mode: z.enum(['blur', 'fog', 'matte']),
    focus: optionalShare,
    range: optionalShare,
    amount: z.number().min(0).max(200).optional(),
    color: opaqueColor.optional(),
    invert: flag,
  }),
  z.strictObject({ type: z.literal('remove_depth'), itemId: idSchema }),
])

/**
 * Taken from the parsed output, so `subject` is always set on both reframe operations, even when
 * the request left it out.
 */
export type FootageOperation = z.infer<typeof footageOperationSchema>

/**
 * Used for `x` and `z` of the text, either side of zero; there is no `y` to give.
 */
const groundPlace = z.number().min(-100_000).max(100_000).optional()

/**
 * `solve` is the one member that takes lens figures; both have to share a unit, since an angle of
 * view follows from their ratio. A 36 mm film behind a 36 mm lens, for example, sees 2 ×
 * atan(0.5), about 53 degrees.
 */
export const cameraTrackOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('solve'),
    itemId: idSchema,
    /** Millimetres, as is the film. */
    focalLength: z.number().min(4).max(1000).optional(),
    filmSize: z.number().min(1).max(100).optional(),
  }),
  z.strictObject({
    type: z.literal('ground'),
    itemId: idSchema,
    atFrame: optionalFrame,
    box: optionalBox,
    scale: z.number().min(0.01).max(100).optional(),
  }),
  z.strictObject({ type: z.literal('camera'), itemId: idSchema }),
  z.strictObject({
    type: z.literal('text'),
    itemId: idSchema,
    text: trimmedText(200),
    x: groundPlace,
    z: groundPlace,
  }),
  z.strictObject({ type: z.literal('remove'), itemId: idSchema }),
])

/**
 * `focalLength`, `filmSize`, `scale`, `x` and `z` may be undefined here, as none of them has a
 * default.
 */
export type CameraTrackOperation = z.infer<typeof cameraTrackOperationSchema>

/**
 * `strength`, `mode` and `crop` may each be left out and then stay undefined, so an omitted
 * setting can be told from a chosen one.
 */
export const stabilizationOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('stabilize'),
    itemId: idSchema,
    strength: z.number().min(0).max(100).optional(),
    mode: z.enum(['smooth', 'locked']).optional(),
    crop: z.enum(['auto', 'none']).optional(),
  }),
  z.strictObject({ type: z.literal('remove'), itemId: idSchema }),
])

/**
 * Of the two members, just `stabilize` carries settings; `remove` has the item and nothing more.
 */
export type StabilizationOperation = z.infer<typeof stabilizationOperationSchema>
