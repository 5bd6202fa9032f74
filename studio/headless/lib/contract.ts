/*
 * Describes the requests that the engine takes and judges values against them. Small number and
 * text schemas at the top are combined into the edit operations and into the render, frame, layout
 * and call requests; `validate` returns the parsed value or throws an error that lists the faults
 * by field. One list of operations feeds the schema of an edit, the list of names and the help
 * lines, so a change to it reaches all three. The schemas are built while the module loads, so
 * each constant must stand above the ones that use it, while the helper functions may come last.
 */
import { ENGINE_CONTAINERS, isSoundContainer } from '@quobrix/agent-core/export-formats'
import { keyedRecord, matteColorSchema, videoKindSchema } from '@quobrix/agent-core/fields'
import { animatedProperty } from '@quobrix/agent-core/operations/property-schemas'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { type ToldIssue, tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import { z } from 'zod'
import { BUILT_IN_EFFECT_IDS } from '@/effects/catalogue'

export interface FieldIssue {
  /** Such as "ops.0.callerId"; "$" for the request itself. */
  path: string
  /**
   * May begin with the field's name in backquotes.
   */
  message: string
  code: string
}

/**
 * Carries all told faults in `fields`, but its message quotes only the first; whoever shows the
 * error in full has to go through the list.
 */
export class ContractValidationError extends Error {
  override name = 'ContractValidationError'
  readonly code = 'VALIDATION_ERROR'
  constructor(readonly fields: readonly FieldIssue[]) {
    super(`Request validation failed: ${fields[0]?.message}`)
  }
}

/**
 * Keeps the answer to a badly broken request short; `editOpIssues` sets no such limit.
 */
const MAX_TOLD_ISSUES = 50

/** The value with its defaults filled in. */
export function validate<T>(schema: z.ZodType<T>, value: unknown): T {
  // The parsed value is a new one. Defaults, trimmed names and lowered letters are found only
  // there, so callers must go on with what is returned and not with what they passed in.
  const result = schema.safeParse(value)
  if (result.success) return result.data
  const told = tellSchemaIssues(result.error.issues, { schema, input: value, limit: MAX_TOLD_ISSUES })
  // A pointer such as "/ops/0/callerId" loses its first slash and becomes "ops.0.callerId". The
  // pointer to the request itself is empty, and the empty text gives way to "$".
  throw new ContractValidationError(
    told.map(({ pointer, message, code }) => ({
      path: pointer.slice(1).replaceAll('/', '.') || '$',
      message,
      code,
    })),
  )
}

/**
 * Not empty is all that is asked; an id made of spaces passes, as nothing is trimmed here.
 */
const id = z.string().min(1)
/**
 * Frames count from 0, while a length in frames, below, is at least 1: an item may start at the
 * very beginning but cannot be empty.
 */
const frame = z.int().min(0)
const frameCount = z.int().min(1)
/**
 * Zod's number refuses NaN and the infinities by itself, so the name holds without a further
 * check.
 */
const finite = z.number()
const positive = finite.gt(0)
const unit = finite.min(0).max(1)
const percent = finite.min(0).max(100)
const flag = z.boolean()

const projectObject = keyedRecord(z.string(), z.unknown())
/**
 * Flat values only: a list or an object as a parameter is refused.
 */
const parameters = keyedRecord(z.string(), z.union([finite, flag, z.string()]))

/** Request fields of a project that is named or given; `hasOneProject` goes with them. */
export const projectChoice = { project: id.optional(), projectObject: projectObject.optional() }

/**
 * Both fields are optional in the shape, so the shape alone would let a request pass with neither
 * or with both. Each schema that spreads `projectChoice` has to add this check.
 */
export const hasOneProject: z.core.CheckFn<{ project?: string; projectObject?: object }> = (context) => {
  const { project, projectObject: given } = context.value
  // The two tests are equal when both fields are missing and when both are given, and either way
  // the request is refused. Only undefined counts as missing, so an empty `projectObject` is a
  // given one.
  if ((project === undefined) === (given === undefined)) {
    refuse(context, 'project', 'provide exactly one of project or projectObject')
  }
}

/**
 * Adds the fault and returns instead of throwing, so a check goes on after it and can report more
 * than one. The path makes the fault appear under the field's name.
 */
export function refuse(context: z.core.ParsePayload, field: string, message: string): void {
  context.issues.push({ code: 'custom', path: [field], message, input: context.value })
}

const easing = z.enum(['linear', 'ease-in', 'ease-out', 'ease-in-out', 'hold', 'cubic-bezier', 'spring'])

/**
 * `type` does not decide here which of the two settings must be present: a spring without its
 * numbers passes, and so does a hold with a bezier.
 */
const easingConfig = z.strictObject({
  type: easing,
  bezier: z.strictObject({ x1: finite, y1: finite, x2: finite, y2: finite }).optional(),
  spring: z
    .strictObject({
      tension: finite.min(0).max(500),
      friction: finite.min(0).max(100),
      mass: finite.min(0.1).max(10),
    })
    .optional(),
})

/**
 * Positions and angles may be negative, but a side must be greater than 0. As `partial` makes each
 * field optional, an empty object passes too; setTransform adds its own check against that.
 */
const transform = z
  .strictObject({
    x: finite,
    y: finite,
    width: positive,
    height: positive,
    anchorX: finite,
    anchorY: finite,
    rotation: finite,
    opacity: unit,
    cornerRadius: finite.min(0),
    flipHorizontal: flag,
    flipVertical: flag,
    aspectRatioLocked: flag,
  })
  .partial()

/**
 * The names come from the effect catalogue, so an effect registered there is accepted here at
 * once. The cast is for the compiler, which wants a list with at least one entry.
 */
const gpuEffectType = z.enum(BUILT_IN_EFFECT_IDS as [string, ...string[]])

/**
 * The nested form of an effect. Left out, `params` becomes an empty object in the parsed value,
 * whereas the flat form of addEffect leaves it undefined.
 */
const gpuEffect = z.strictObject({
  type: z.literal('gpu-effect'),
  gpuEffectType,
  params: parameters.default({}),
})

/**
 * Shared by adding and updating a transition. All are optional, so an update that names only its
 * id is valid.
 */
const transitionFields = {
  durationInFrames: frameCount.optional(),
  presentation: id.optional(),
  direction: z.enum(['from-left', 'from-right', 'from-top', 'from-bottom']).optional(),
  timing: id.optional(),
  alignment: unit.optional(),
  properties: keyedRecord(z.string(), z.unknown()).optional(),
}

/**
 * A name may stand here twice, as addEffect does: one form takes a whole `effect`, the other its
 * type and parameters side by side. Both are strict, so a mixture of the two fits neither. `as
 * const` keeps each entry's own type, from which the types of the edits are derived.
 */
const EDIT_OPERATIONS = [
  operation('addText', 'Add a text item', {
    id: id.optional(),
    text: z.string().optional(),
    from: frame.optional(),
    durationInFrames: frameCount.optional(),
    trackId: id.optional(),
    label: z.string().optional(),
    color: z.string().optional(),
    fontSize: positive.optional(),
    fontFamily: id.optional(),
    fontWeight: z.enum(['medium', 'semibold', 'bold']).optional(),
    textAlign: z.enum(['left', 'center', 'right']).optional(),
    verticalAlign: z.enum(['top', 'middle', 'bottom']).optional(),
  }),
  operation('addItem', 'Add a complete timeline item', {
    item: z.looseObject({
      type: id,
      trackId: id,
      from: frame,
      durationInFrames: frameCount,
      id: id.optional(),
    }),
  }),
  operation('updateItem', 'Update an existing item', {
    id,
    updates: keyedRecord(z.string(), z.unknown()).refine(isFilled, 'updates must not be empty'),
  }),
  operation('moveItem', 'Move an existing item', { id, from: frame, trackId: id.optional() }),
  operation('removeItems', 'Remove existing items atomically', { ids: z.array(id).min(1) }),
  operation('split', 'Split an item at a frame', { id, frame }),
  operation('trimStart', 'Trim frames from an item start', { id, amount: frameCount }),
  operation('trimEnd', 'Trim frames from an item end', { id, amount: frameCount }),
  operation('addTransition', 'Add a transition between clips', {
    leftClipId: id,
    rightClipId: id,
    type: z.literal('crossfade').optional(),
    ...transitionFields,
  }),
  operation('updateTransition', 'Update an existing transition', { id, ...transitionFields }),
  operation('removeTransition', 'Remove an existing transition', { id }),
  operation(
    'addTrack',
    'Add a video or audio track (name; above or below a track ID, higher draws in front); its trackId answers a later op ({"$ref": "<callerId>#/trackId"})',
    {
      kind: z.enum(['video', 'audio']).optional(),
      name: z.string().trim().min(1).max(80).optional(),
      above: id.optional(),
      below: id.optional(),
      order: finite.optional(),
    },
  ),
  operation('moveTrack', 'Move a track above or below another of its kind (higher draws in front)', {
    trackId: id,
    above: id.optional(),
    below: id.optional(),
  }),
  operation(
    'addClip',
    'Add workspace media as a clip (sourceRange [from, to] seconds; audio false for picture only)',
    {
      mediaId: id,
      from: frame.optional(),
      trackId: id.optional(),
      durationInFrames: frameCount.optional(),
      sourceRange: z.tuple([finite.min(0), positive]).optional(),
      audio: flag.optional(),
    },
  ),
  operation('addKeyframe', 'Add a property keyframe', {
    itemId: id,
    property: animatedProperty,
    frame,
    value: finite,
    easing: easing.optional(),
    easingConfig: easingConfig.optional(),
  }),
  operation('removeKeyframes', 'Remove keyframes for a property', {
    itemId: id,
    property: animatedProperty,
  }),
  operation('setTransformParent', 'Parent an item transform to another item (null detaches)', {
    id,
    parentItemId: id.nullable(),
    behavior: z.enum(['preserve-world', 'snap-to-parent', 'restore-local']).optional(),
    frame: frame.optional(),
  }),
  operation('addEffect', 'Add a registered GPU effect', { itemId: id, effect: gpuEffect }),
  operation('addEffect', 'Add a registered GPU effect', {
    itemId: id,
    gpuEffectType,
    params: parameters.optional(),
  }),
  operation('removeEffect', 'Remove an existing item effect', { itemId: id, effectId: id }),
  operation('setTransform', 'Update an item transform', {
    id,
    transform: transform.refine(isFilled, 'transform must not be empty'),
  }),
  operation(
    'setCaptionStyle',
    "Restyle clips' own captions as set_caption_style does (recipeId, fontSizeMultiplier, color, casing; centerYPercent puts the middle of the lines that far down the frame)",
    {
      ids: z.array(id).min(1),
      recipeId: id.optional(),
      fontSizeMultiplier: finite.min(0.25).max(4).optional(),
      xPercent: percent.optional(),
      yPercent: percent.optional(),
      centerYPercent: percent.optional(),
      color: matteColorSchema.optional(),
      casing: z.enum(['source', 'upper', 'lower']).optional(),
    },
  ),
] as const

/** One edit of the engine, as a person would make it by hand. */
export const editOpSchema = z.union(EDIT_OPERATIONS)

/**
 * The type after parsing, with defaults filled in. For a name with two forms, `EditOf` gives the
 * union of both.
 */
export type EngineEdit = z.infer<typeof editOpSchema>

/** The fields of one kind of edit. */
export type EditOf<Name extends EngineEdit['op']> = Extract<EngineEdit, { op: Name }>

/**
 * The set drops the second addEffect and keeps the order of first appearance.
 */
export const EDIT_OPERATION_NAMES: readonly string[] = [
  ...new Set(EDIT_OPERATIONS.map(({ shape }) => shape.op.value)),
]

/** A line for each form, as the help shows them; fields with a question mark may be left out. */
export const EDIT_OPERATION_LINES: readonly string[] = EDIT_OPERATIONS.map(({ shape, description }) => {
  const { op, ...fields } = shape
  // A field may be left out if its schema accepts undefined. Asking the schema covers defaults as
  // well as optional fields, so the help cannot drift from what is accepted.
  const names = Object.entries(fields).map(([name, field]) =>
    field.safeParse(undefined).success ? `${name}?` : name,
  )
  // moveItem, for example, reads "moveItem {id, from, trackId?}: Move an existing item".
  return `${op.value} {${names.join(', ')}}: ${description}`
})

/** Fields that may name what an earlier operation made, as `{ $ref: "<callerId>#<pointer>" }`. */
export const REFERENCE_FIELDS: ReadonlySet<string> = new Set([
  'id',
  'ids',
  'itemId',
  'trackId',
  'above',
  'below',
  'leftClipId',
  'rightClipId',
  'effectId',
  'mediaId',
])

/** A copy with an id in the place of each reference. */
function normalizeRefs(input: unknown): unknown {
  // Lists are walked entry by entry, so a reference among several `ids` is found too.
  if (Array.isArray(input)) return input.map(normalizeRefs)
  if (typeof input !== 'object' || input === null) return input
  const entries = Object.entries(input)
  // The fallback to an empty list is for an object without entries, which has no first one to take
  // apart; its name is then undefined and it counts as no reference.
  const [[name, target] = [], ...others] = entries
  // `$ref` must be the only key and hold a text. An object with anything beside it is ordinary
  // data and is walked like the rest.
  const isReference = name === '$ref' && typeof target === 'string' && others.length === 0
  // Any text that is not empty would do, as it only has to pass where an id is expected. {
  // trackId: { $ref: 't1#/trackId' } } becomes { trackId: 'reference-id' }. It passes in other
  // text fields as well, so whether a field may hold a reference has to be judged apart, by
  // `REFERENCE_FIELDS`.
  return isReference
    ? 'reference-id'
    : Object.fromEntries(entries.map(([key, value]) => [key, normalizeRefs(value)]))
}

/** What is wrong with one operation; its own `callerId` and its references are left to whoever runs it. */
export function editOpIssues(operation: unknown): ToldIssue[] {
  // The operations are strict and would refuse `callerId` as an unknown field, so it is taken off
  // first. Something that is no record becomes an empty object and fails for want of an `op`, not
  // with an exception.
  const { callerId: _, ...fields } = isRecord(operation) ? operation : {}
  const input = normalizeRefs(fields)
  const result = editOpSchema.safeParse(input)
  // The faults are told about the copy that was parsed. It has the same keys and list positions as
  // the operation outside its references, so the pointers fit the original.
  return result.success ? [] : tellSchemaIssues(result.error.issues, { schema: editOpSchema, input })
}

/**
 * The lists are constants so that the schema below gets the exact words as its types. The
 * containers include those for sound alone, which the check of the render request sorts out.
 */
export const RENDER_OPTIONS = {
  codecs: ['h264', 'h265', 'vp9', 'vp8', 'av1'],
  containers: ENGINE_CONTAINERS,
  qualities: ['low', 'medium', 'high', 'ultra'],
} as const

const resolution = z.string().refine((text) => {
  // A text of another form gives an empty list instead of an exception. '15x100' gives 15 and 100
  // and fails only at the limits.
  const sides = /^(\d{1,5})x(\d{1,5})$/.exec(text)?.slice(1).map(Number) ?? []
  // The length has to be tested as well, since `every` is true for an empty list and would let
  // '1920-1080' through.
  return sides.length === 2 && sides.every((side) => side >= 16 && side <= 16_384)
}, 'resolution dimensions must be between 16 and 16384')

/**
 * The shape judges each field alone; the check at its end judges those that depend on one another.
 */
export const renderRequestSchema = z
  .strictObject({
    ...projectChoice,
    /** The path of the file to write. */
    out: id.optional(),
    codec: z.enum(RENDER_OPTIONS.codecs).optional(),
    container: z.enum(RENDER_OPTIONS.containers).optional(),
    resolution: resolution.optional(),
    /** The longer side, in pixels; a resolution counts before it. */
    maxSize: frameCount.max(16_384).optional(),
    captions: z.enum(['burn', 'off']).optional(),
    fps: finite.min(1).max(240).optional(),
    quality: z.enum(RENDER_OPTIONS.qualities).optional(),
    inSec: finite.min(0).optional(),
    outSec: positive.optional(),
    duration: positive.optional(),
    audioOnly: flag.optional(),
    strict: flag.optional(),
    lufs: z.union([z.enum(['social', 'web', 'off']), finite.min(-40).max(-5)]).optional(),
    kind: videoKindSchema.optional(),
    deterministic: flag.optional(),
  })
  .check(hasOneProject, (context) => {
    // The 0 serves the comparison below and is not written into the request.
    const { inSec = 0, outSec, duration, audioOnly, container } = context.value
    if (outSec !== undefined && duration !== undefined) {
      refuse(context, 'outSec', 'outSec and duration are mutually exclusive')
    }
    // Equal times are refused too, as nothing would lie between them: from 5 to 5 fails, from 4.9
    // to 5 passes.
    if (outSec !== undefined && outSec <= inSec) {
      refuse(context, 'outSec', 'outSec must be greater than inSec')
    }
    // Without a container there is nothing to compare, and `audioOnly` by itself is valid. A rule
    // that does not concern the container has to stand above this line.
    if (container === undefined) return
    const holdsSoundOnly = isSoundContainer(container)
    if (audioOnly && !holdsSoundOnly) {
      refuse(context, 'container', 'audioOnly requires an audio container')
    }
    // The reverse of the rule before: a missing `audioOnly` counts as false, so 'wav' alone is
    // refused rather than taken as a wish for sound only.
    if (!audioOnly && holdsSoundOnly) {
      refuse(context, 'container', 'audio containers require audioOnly')
    }
  })

export type RenderRequestFields = z.infer<typeof renderRequestSchema>

const seconds = finite.min(0).optional()
/**
 * Nothing here makes the three ways to name a moment exclude one another, and a request may name
 * none of them. `at` and `atSeconds` take fractions, `frame` does not.
 */
const frameChoice = { ...projectChoice, frame: frame.optional(), at: seconds, atSeconds: seconds }
const side = frameCount.max(16_384).optional()

/**
 * The format is lowered before it is compared, so 'PNG' comes out as 'png'; 'jpg' and 'jpeg' stay
 * two different words. Unlike in a render request, `quality` is a number from 0 to 1.
 */
export const frameRequestSchema = z
  .strictObject({
    ...frameChoice,
    width: side,
    height: side,
    format: id
      .toLowerCase()
      .pipe(z.enum(['png', 'jpg', 'jpeg', 'webp']))
      .optional(),
    quality: unit.optional(),
  })
  .check(hasOneProject)

/**
 * Being strict, it refuses the size and the format that a frame request takes.
 */
export const layoutRequestSchema = z.strictObject(frameChoice).check(hasOneProject)

/** The methods of the harness page that an engine service answers. */
const CALL_METHODS = [
  'createProject',
  'projectSnapshot',
  'describeSchema',
  'checkProject',
  'runScript',
  'regenerateRecipe',
  'editProject',
  'applyEdits',
  'frameImage',
  'filmstrip',
  'soloRender',
  'dumpLayout',
  'layoutReport',
  'normalizeProject',
  'commitProject',
  'compareReference',
  'verifyProject',
  'editShader',
  'setGraphicInputs',
  'setHtmlPaint',
  'makeMusic',
  'fitMusic',
  'placeAudio',
  'composeTranscript',
  'addCaptions',
  'cleanSpeech',
  'describeVoices',
] as const

/**
 * Only the method's name is judged; `input` may hold any fields and becomes an empty object when
 * left out. The list in the message comes from the same constant as the enum, so the two agree.
 */
export const callRequestSchema = z.strictObject({
  method: z.enum(CALL_METHODS, `takes one of ${CALL_METHODS.join(', ')}.`),
  input: keyedRecord(z.string(), z.unknown()).default({}),
})

/**
 * The type parameters keep the literal name and the exact fields of each operation. With a plain
 * string for `op`, `EditOf` could no longer pick one kind out of the union.
 */
function operation<Name extends string, Shape extends z.core.$ZodLooseShape>(
  op: Name,
  description: string,
  fields: Shape,
) {
  // Strict, so a misspelt field is a fault and not silently dropped. The description is stored on
  // the schema, where the help lines read it.
  return z.strictObject({ op: z.literal(op), ...fields }).describe(description)
}

function isFilled(record: object): boolean {
  // Counts keys and not values: { x: undefined } is filled, {} is not.
  return Object.keys(record).length > 0
}
