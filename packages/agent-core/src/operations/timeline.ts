/*
 * Defines the Zod schemas that timeline edits are parsed with, and the shape in which the undo
 * history is reported. Each command is a strict object whose `type` literal picks it out of one
 * discriminated union, so an unknown key is refused and not dropped. A batch wraps a list of these
 * operations, and the exported types are inferred from the schemas, so both change together.
 * Parsing looks at one request by itself: nothing here looks up whether an item exists or a frame
 * lies inside its clip.
 */
import { z } from 'zod'
import { EASING_IDS } from '../catalogue/easings'
import {
  backgroundColorSchema,
  easingNameSchema,
  editArguments,
  frameSchema,
  groupStyleSchema,
  idSchema,
  idsSchema,
  layerMaskSchema,
  MAX_FRAME,
  motionBlurSettingsSchema,
  projectFpsSchema,
  revisionSchema,
  timelineNameSchema,
  transformSchema,
} from '../fields'
import { CAPTION_CASINGS } from './captions'
import {
  batchFields,
  changesSomething,
  flag,
  lengthSchema,
  MAX_BATCH_OPERATIONS,
  optionalColor,
  optionalFrame,
  optionalId,
  share,
  trimmedText,
  volumeDb,
} from './shared-fields'

/**
 * Caps the keys or changes of one operation. A list of 201 fails the parse and is not cut to 200.
 */
const MAX_TIMED_CHANGES = 200

/**
 * A name passes when either schema takes it. There is no default, so a key sent without an easing
 * still has none after parsing.
 */
const keyEasing = z.union([z.enum(EASING_IDS), easingNameSchema]).optional()
/**
 * Not trimmed, unlike titles and caption text: ' two ' keeps its blanks, and a single blank is
 * long enough to pass.
 */
const words = z.string().min(1).max(3000)
const sequenceName = trimmedText(120)
/**
 * Without a default, a position that was not sent stays absent and cannot be mistaken for 0.
 */
const percent = z.number().min(0).max(100).optional()

const moveClip = z.strictObject({
  type: z.literal('move_clip'),
  itemId: idSchema,
  atFrame: frameSchema,
  trackId: optionalId,
})

const setSpeed = z.strictObject({
  type: z.literal('set_speed'),
  itemId: idSchema,
  speed: z.number().min(0.1).max(10),
})

const setFrameBlending = z.strictObject({
  type: z.literal('set_frame_blending'),
  itemId: idSchema,
  mode: z.enum(['off', 'mix', 'interpolate']),
})

/** The frames of keys and text changes count from the clip's start; an empty list takes them all away. */
const setTimeRemap = z.strictObject({
  type: z.literal('set_time_remap'),
  itemId: idSchema,
  keys: z
    .array(z.strictObject({ frame: frameSchema, seconds: z.number().min(0).max(86_400), easing: keyEasing }))
    .max(MAX_TIMED_CHANGES),
  extrapolation: z.enum(['hold', 'continue', 'loop', 'pingPong']).default('hold'),
})

/**
 * The range is narrower than that of `set_speed`: a constant speed of 10 passes there, but a ramp
 * key stops at 8 and cannot go below 0.25.
 */
const setSpeedRamp = z.strictObject({
  type: z.literal('set_speed_ramp'),
  itemId: idSchema,
  keys: z
    .array(z.strictObject({ frame: frameSchema, speed: z.number().min(0.25).max(8), easing: keyEasing }))
    .max(MAX_TIMED_CHANGES),
})

const updateText = z.strictObject({ type: z.literal('update_text'), itemId: idSchema, text: words })

/**
 * `frame` takes `lengthSchema` where the keys above take `frameSchema`, so a change at frame 0 is
 * refused.
 */
const setTextChanges = z.strictObject({
  type: z.literal('set_text_changes'),
  itemId: idSchema,
  changes: z.array(z.strictObject({ frame: lengthSchema, text: words })).max(MAX_TIMED_CHANGES),
})

const setTransform = z.strictObject({
  type: z.literal('set_transform'),
  itemIds: idsSchema,
  transform: transformSchema,
})

/**
 * `itemIds` is named to the check because it only says where to apply the switches. `motionBlur:
 * false` counts as a change, since false is a value. The message lists the switches by hand, so a
 * new switch has to be added there as well.
 */
const setLayerSwitches = z
  .strictObject({
    type: z.literal('set_layer_switches'),
    itemIds: idsSchema,
    threeD: flag,
    motionBlur: flag,
    collapseTransformations: flag,
  })
  .refine(changesSomething('itemIds'), 'Specify threeD, motionBlur or collapseTransformations.')

const setMasks = z.strictObject({
  type: z.literal('set_masks'),
  itemId: idSchema,
  masks: z.array(layerMaskSchema).max(16),
})

const groupClips = z.strictObject({
  type: z.literal('group_clips'),
  itemIds: idsSchema,
  style: groupStyleSchema.optional(),
  atFrame: optionalFrame,
})

const ungroup = z.strictObject({ type: z.literal('ungroup'), itemIds: idsSchema })

/**
 * `parentItemId` may be null but not left out, so a forgotten field is refused and never read as a
 * request for no parent.
 */
const setParent = z.strictObject({
  type: z.literal('set_parent'),
  itemIds: idsSchema,
  parentItemId: idSchema.nullable(),
  keep: z.enum(['world', 'parent']).default('world'),
  atFrame: optionalFrame,
})

/**
 * The defaults inside `ik` apply only when an `ik` object is sent: `{ targetItemId: 'b' }` gains
 * `bones: 2` and `weight: 1`, while a missing `ik` stays missing and null stays null. Code that
 * reads the result has to keep those last two apart.
 */
const setRig = z.strictObject({
  type: z.literal('set_rig'),
  itemId: idSchema,
  follow: z
    .array(z.strictObject({ itemId: idSchema, weight: share.default(1) }))
    .max(8)
    .optional(),
  ik: z
    .strictObject({
      targetItemId: idSchema,
      /** How many ancestors turn, nearest first. */
      bones: z.int().min(1).max(16).default(2),
      bend: z.enum(['clockwise', 'counterclockwise']).optional(),
      weight: share.default(1),
    })
    .nullable()
    .optional(),
  atFrame: optionalFrame,
})

/**
 * `mode` is filled with 'alpha' even when `matteItemId` is null, so the presence of a mode does
 * not mean that there is a matte.
 */
const setTrackMatte = z.strictObject({
  type: z.literal('set_track_matte'),
  itemIds: idsSchema,
  matteItemId: idSchema.nullable(),
  mode: z.enum(['alpha', 'alpha-inverted', 'luma', 'luma-inverted']).default('alpha'),
})

const setHtmlPaint = z.strictObject({
  type: z.literal('set_html_paint'),
  itemIds: idsSchema,
  graphicItemId: idSchema.nullable(),
})

/** Null lets a constraint be inferred from where the layer is. */
const setConstraints = z.strictObject({
  type: z.literal('set_constraints'),
  itemIds: idsSchema,
  horizontal: z.enum(['left', 'right', 'center', 'stretch', 'scale']).nullable().optional(),
  vertical: z.enum(['top', 'bottom', 'center', 'stretch', 'scale']).nullable().optional(),
})

const createCompoundClip = z.strictObject({
  type: z.literal('create_compound_clip'),
  itemIds: idsSchema,
  name: trimmedText(100).optional(),
})

const dissolveCompoundClip = z.strictObject({ type: z.literal('dissolve_compound_clip'), itemId: idSchema })

const createSequence = z.strictObject({
  type: z.literal('create_sequence'),
  name: sequenceName.optional(),
  from: timelineNameSchema.optional(),
})

const renameSequence = z.strictObject({
  type: z.literal('rename_sequence'),
  sequenceId: timelineNameSchema,
  name: sequenceName,
})

const deleteSequence = z.strictObject({ type: z.literal('delete_sequence'), sequenceId: timelineNameSchema })

const setGroupStyle = z.strictObject({
  type: z.literal('set_group_style'),
  itemId: idSchema,
  style: groupStyleSchema,
  fitToLayers: flag,
})

const setCaptionStyle = z.strictObject({
  type: z.literal('set_caption_style'),
  itemIds: idsSchema,
  recipeId: optionalId,
  fontSizeMultiplier: z.number().min(0.25).max(4).optional(),
  xPercent: percent,
  /** As stored with the captions, where 75 is the style's own place. */
  yPercent: percent,
  /** The middle of the lines in percent of the frame's height, in place of `yPercent`. */
  centerYPercent: percent,
  color: optionalColor,
  casing: z.enum(CAPTION_CASINGS).optional(),
  writingMode: z.enum(['horizontal-tb', 'vertical-rl']).optional(),
})

const setCaptionText = z.strictObject({
  type: z.literal('set_caption_text'),
  itemId: idSchema,
  cueId: idSchema,
  text: trimmedText(1000),
})

const setCaptionsEnabled = z.strictObject({
  type: z.literal('set_captions_enabled'),
  itemIds: idsSchema,
  enabled: z.boolean(),
})

/**
 * The length is capped at 300 frames on top of what `lengthSchema` demands. The field is
 * `durationFrames` here, but `durationInFrames` in the patch of `update_transition`.
 */
const addTransition = z.strictObject({
  type: z.literal('add_transition'),
  leftItemId: idSchema,
  rightItemId: idSchema,
  presentation: idSchema,
  durationFrames: lengthSchema.max(300),
  compositionId: optionalId,
})

const splitClip = z.strictObject({ type: z.literal('split_clip'), itemId: idSchema, atFrame: frameSchema })

/**
 * `frames` is signed, so one command can move an edge either way: -12 and 12 both pass, 1.5 does
 * not.
 */
const trimClip = z.strictObject({
  type: z.literal('trim_clip'),
  itemId: idSchema,
  edge: z.enum(['start', 'end']),
  frames: z.int().min(-MAX_FRAME).max(MAX_FRAME),
  ripple: flag,
})

const setVolume = z.strictObject({ type: z.literal('set_volume'), itemIds: idsSchema, volumeDb })

/**
 * `itemIds` is optional here, unlike in the other commands that have it; when it is left out, the
 * parsed operation names the two assets alone.
 */
const replaceMedia = z.strictObject({
  type: z.literal('replace_media'),
  assetId: idSchema,
  replacementAssetId: idSchema,
  itemIds: idsSchema.optional(),
})

const deleteClips = z.strictObject({ type: z.literal('delete_clips'), itemIds: idsSchema })

const addTitle = z.strictObject({
  type: z.literal('add_title'),
  text: trimmedText(300),
  trackId: idSchema,
  atFrame: frameSchema,
  durationFrames: lengthSchema,
  stylePresetId: optionalId,
})

/**
 * Width and height must be even, so 1920 passes and 1921 fails. `relayout` only accompanies a
 * change: `{ relayout: true }` is refused, while `{ width: 1080, relayout: true }` passes. A new
 * setting also belongs in the message, which is written by hand.
 */
const setCanvas = z
  .strictObject({
    type: z.literal('set_canvas'),
    width: z.int().min(320).max(7680).multipleOf(2).optional(),
    height: z.int().min(240).max(4320).multipleOf(2).optional(),
    fps: projectFpsSchema.optional(),
    backgroundColor: backgroundColorSchema.optional(),
    colorBlending: z.enum(['linear', 'srgb']).optional(),
    textParentScale: z.enum(['scale', 'reflow']).optional(),
    motionBlur: motionBlurSettingsSchema.optional(),
    colorSpace: z.enum(['srgb', 'display-p3']).optional(),
    relayout: flag,
  })
  .refine(
    changesSomething('relayout'),
    'Specify a canvas width, height, backgroundColor, colorSpace, colorBlending, textParentScale or motionBlur.',
  )

/** The commands keep this order. */
export const editOperationSchema = z.discriminatedUnion('type', [
  moveClip,
  setSpeed,
  setFrameBlending,
  setTimeRemap,
  setSpeedRamp,
  updateText,
  setTextChanges,
  setTransform,
  setLayerSwitches,
  setMasks,
  groupClips,
  ungroup,
  setParent,
  setRig,
  setTrackMatte,
  setHtmlPaint,
  setConstraints,
  createCompoundClip,
  dissolveCompoundClip,
  createSequence,
  renameSequence,
  deleteSequence,
  setGroupStyle,
  setCaptionStyle,
  setCaptionText,
  setCaptionsEnabled,
  addTransition,
  splitClip,
  trimClip,
  setVolume,
  replaceMedia,
  deleteClips,
  addTitle,
  setCanvas,
])

/**
 * The type after parsing, in which fields with a default, such as `keep` or `extrapolation`, are
 * always present. Input that has not been parsed may lack them.
 */
export type EditOperation = z.infer<typeof editOperationSchema>

/** Applied in order as one undo step, all or none. */
export const editBatchSchema = z.strictObject({
  ...batchFields,
  operations: z.array(editOperationSchema).min(1).max(MAX_BATCH_OPERATIONS),
})

/**
 * One operation that fails its schema fails the parse of the whole batch, so a value of this type
 * holds no half-checked list.
 */
export type EditBatch = z.infer<typeof editBatchSchema>

/** Undoes or redoes the next entry of the history; a newer edit by hand is never skipped. */
export const historyEditSchema = editArguments({ entryId: idSchema })

export type HistoryEdit = z.infer<typeof historyEditSchema>

const editHistoryEntrySchema = z.strictObject({
  entryId: idSchema,
  label: z.string().max(300),
  origin: z.enum(['agent', 'editor']),
  timestamp: z.number(),
  /** Of the receipt, where an agent's call made the entry. */
  undoToken: optionalId,
})

/**
 * Up to 20 entries are listed, and a longer list is refused, so whoever builds the report has to
 * shorten it first. With 35 steps to undo, `undo` holds at most 20 and `undoCount` says 35.
 */
const historyEntries = z.array(editHistoryEntrySchema).max(20)
const count = z.int().min(0)

/** The next entry comes first in both lists; the counts are of the whole history. */
export const editHistorySchema = z.strictObject({
  revision: revisionSchema,
  undo: historyEntries,
  redo: historyEntries,
  undoCount: count,
  redoCount: count,
  canUndo: z.boolean(),
  canRedo: z.boolean(),
  sessionOnly: z.literal(true),
})

/**
 * `sessionOnly` has the type `true`, so the compiler already rejects a report that sets it to
 * false.
 */
export type EditHistory = z.infer<typeof editHistorySchema>
