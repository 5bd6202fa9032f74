/*
 * Declares the arguments of the tools that bring in, preview, place, revise, read and hand-edit
 * graphic scenes. A scene's source can arrive inline, from a file or as a draft staged in chunks,
 * and the tools that take one share the same fields for it. Rules that span several fields are
 * refinements built on three small predicates at the end. Those are function declarations, so they
 * are hoisted and the schemas above can use them while the module loads; the shared constants must
 * stay above their first use. In the usual order a scene is previewed if need be, created, then
 * read and revised by its itemId.
 */
import { z } from 'zod'
import { editArguments, frameSchema, idSchema, keyedRecord, optionalRevision } from '../fields'
import { controlIdSchema, graphicValuesSchema } from '../graphics/controls'
import { graphicPartIdSchema, graphicPartOverrideSchema } from '../graphics/parts'
import {
  contentHashSchema,
  graphicResourceNameSchema,
  graphicSourceEditsSchema,
  graphicSourceSchema,
} from '../graphics/records'
import { batchFields, clearableFields, trimmedText } from '../operations/shared-fields'
import type { ToolRecord } from '../records'
import { prose } from './prose'

/**
 * Bounds the offsets below: 16 * MIB is 16,777,216 for a staged source and 4 * MIB is 4,194,304
 * for reading a part.
 */
const MIB = 1024 * 1024
/**
 * Shared by preview, create and revise, so that the same mistake gets the same message from each.
 */
const SCENE_NEEDS_SEQUENCE = 'sourceScene requires a sequence manifest in sourceFile.'

/** A source that was staged in chunks, and the SHA-256 of its text. */
export const graphicDraftSchema = z.strictObject({ draftId: z.uuid(), sourceHash: contentHashSchema })

/**
 * A length in whole frames, at least 1, so that neither a retime nor a placeholder can ask for an
 * empty clip.
 */
const clipLength = z.int().min(1).max(1_000_000)
/**
 * Only true or nothing is accepted. false is refused, so the presence of the key is itself the
 * request to reset.
 */
const reset = z.literal(true).optional()

/**
 * The `type` value picks the branch, and strict objects refuse fields of the other branch, such as
 * beats in a set_parts. The two resets differ in reach: in set_parts it belongs to one part, in
 * retime to the beats of the whole clip. beats, durationFrames and reset are each optional and may
 * arrive together.
 */
export const graphicEditOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('set_parts'),
    itemId: idSchema,
    /** Null clears one field, `reset` all of them. */
    parts: z
      .array(
        z.strictObject({
          partId: graphicPartIdSchema,
          reset,
          ...clearableFields(graphicPartOverrideSchema.shape),
        }),
      )
      .min(1)
      .max(24),
  }),
  z.strictObject({
    type: z.literal('retime'),
    itemId: idSchema,
    /** The clip frame that each beat lands on. */
    beats: keyedRecord(controlIdSchema, frameSchema).optional(),
    durationFrames: clipLength.optional(),
    reset,
  }),
])

/**
 * Derived from the schema, so that a new operation or field reaches the type without a second
 * edit. Testing `type` narrows it to one branch.
 */
export type GraphicEditOperation = z.infer<typeof graphicEditOperationSchema>

/**
 * One rule for the names of source files, scenes, sequence files and script modules: tightening it
 * changes what all of them accept.
 */
const optionalResource = graphicResourceNameSchema.optional()
/**
 * The default matters to createGraphic, whose last refinement calls Object.keys on values;
 * undefined there would throw instead of giving a message.
 */
const values = graphicValuesSchema.default({})

/**
 * Spread into the schemas of preview, create and revise. All four are optional because the tools
 * count them differently: preview and create need exactly one source, revise at most one.
 * sourceScene is not a source of its own and is never counted; it only narrows sourceFile.
 */
const sourceFields = {
  source: graphicSourceSchema.optional(),
  sourceDraft: graphicDraftSchema.optional(),
  /** A `scene.json`, or a `sequence.json` of which `sourceScene` names one scene. */
  sourceFile: optionalResource,
  sourceScene: optionalResource,
}

/**
 * maxFiles limits how many files the person may pick, 16 unless the call asks for up to 32. The
 * resources that come back must still be declared by the scene.
 */
export const importGraphicResources = {
  title: 'Import graphic resources',
  effect: 'asset',
  description: prose(`
    Lets the person pick the local files that a graphic scene needs. They may be fonts, SVG, PNG, JPEG and
    WebP images, glTF and GLB models, textures, script, style-sheet and JSON files, and WASM modules: at
    most maxFiles files and 128 MiB in all. The files are copied into the project and come back as resources
    {name, mimeType, sha256, size} for the scene to declare.`),
  schema: z.strictObject({
    expectedRevision: optionalRevision,
    maxFiles: z.int().min(1).max(32).default(16),
  }),
} satisfies ToolRecord

/**
 * The caller chooses draftId and sends it with every chunk. The first chunk has offset 0, and each
 * later one takes the nextOffset that was returned rather than a count of its own. finish defaults
 * to false, so the last chunk must set it: only then does sourceHash come back, and
 * graphicDraftSchema requires that hash. A full 16 MiB of plain ASCII takes at least 263 chunks of
 * 64,000 characters.
 */
export const stageGraphicSource = {
  title: 'Stage graphic source',
  effect: 'asset',
  description: prose(`
    Takes a large scene source in ordered chunks: a fallback for agent runtimes without file tools. A chunk
    has up to 64,000 characters and the whole source 16 MiB. Give each chunk the nextOffset that the chunk
    before it returned as its offset, and finish true on the last. The last chunk returns sourceHash; then
    pass sourceDraft {draftId, sourceHash} to preview_graphic, create_graphic or revise_graphic. With file
    tools, write files under authoring/ and use sourceFile instead.`),
  schema: z.strictObject({
    expectedRevision: optionalRevision,
    draftId: z.uuid(),
    offset: z
      .int()
      .min(0)
      .max(16 * MIB),
    text: z.string().min(1).max(64_000),
    finish: z.boolean().default(false),
  }),
} satisfies ToolRecord

/**
 * Exactly one source is needed: a call with both source and sourceFile counts two and is refused,
 * as is a call with none. sequenceFile and placeholder are not among the fields, so a sequence is
 * previewed one scene at a time, through sourceFile and sourceScene.
 */
export const previewGraphic = {
  title: 'Preview graphic states',
  effect: 'visual',
  description: prose(`
    Renders up to six frames of a graphic scene with the export renderer, without placing anything. They
    come back as one labelled sheet. The source is sourceFile (a scene.json, or a sequence.json with
    sourceScene), an inline source, or a sourceDraft. The preview is optional: use it for frames that you
    are unsure of. quobrix docs graphics tells how a scene is written.`),
  schema: editArguments({
    ...sourceFields,
    values,
    frames: z.array(frameSchema).min(1).max(6),
  })
    .refine(oneGraphicSource, 'Supply exactly one source, sourceFile or completed sourceDraft.')
    .refine(validSourceScene, SCENE_NEEDS_SEQUENCE),
} satisfies ToolRecord

/** An empty clip with the beats that the person sees planned on the canvas. */
const placeholder = z
  .strictObject({
    name: trimmedText(120),
    durationFrames: clipLength,
    beats: z
      .array(z.strictObject({ frame: frameSchema, title: trimmedText(80) }))
      .max(12)
      .optional(),
  })
  .refine(
    ({ durationFrames, beats = [] }) =>
      beats.every(({ frame }, index) => frame < durationFrames && frame > (beats[index - 1]?.frame ?? -1)),
    { path: ['beats'], message: 'Give beats in order, each starting inside the placeholder.' },
  )

/**
 * One of five sources must be given, counted by oneGraphicSource. sourceScene goes only with
 * sourceFile, so it is refused beside sequenceFile, which places every scene. values must be empty
 * for a sequence; the default {} passes. A placeholder's beats must rise strictly and start before
 * its end: with 90 frames, beats at 0, 30 and 60 pass, while 30 and 30, or a beat at 90, are
 * refused. The first beat is compared with -1, which is why frame 0 is allowed.
 */
export const createGraphic = {
  title: 'Create editable graphic',
  effect: 'edit',
  description: prose(`
    Places an editable graphic on the timeline as one undo step. This is how motion graphics are made:
    titles, lower thirds, callouts, kinetic type, charts, explainer and launch scenes and any graphic over
    video. A scene is written as HTML, style sheets and scripts with the scene libraries (animejs and three
    among them), with its copy and colours as controls; quobrix docs graphics tells how. Pass exactly one
    source. sourceFile is a scene.json in your working folder, or one sourceScene of a sequence.json.
    sequenceFile is a sequence.json whose scenes each become a clip of their own; the receipt maps scene ids
    to clip ids. source is the scene inline, and sourceDraft a staged one. placeholder {name,
    durationFrames, beats: [{frame, title}]} is an empty clip whose planned beats the canvas shows the
    person while you write the scene; fill it later with revise_graphic and its itemId. The clip starts at
    atFrame. target is an existing track or a new named one; for a sequence it is the track of the
    manifest's scene track 0, and the later tracks are created above it. The values of a sequence stand on
    its scenes in the manifest. The scene is validated before it is placed; how it looks is not verified.`),
  schema: z
    .strictObject({
      ...batchFields,
      ...sourceFields,
      sequenceFile: optionalResource,
      placeholder: placeholder.optional(),
      values,
      atFrame: frameSchema,
      target: z.discriminatedUnion('type', [
        z.strictObject({ type: z.literal('existing'), trackId: idSchema }),
        z.strictObject({ type: z.literal('new'), name: trimmedText(80) }),
      ]),
    })
    .refine(
      oneGraphicSource,
      'Supply exactly one source, sourceFile, sequenceFile, placeholder or completed sourceDraft.',
    )
    .refine(validSourceScene, SCENE_NEEDS_SEQUENCE)
    .refine(
      ({ sequenceFile, values }) => sequenceFile === undefined || Object.keys(values).length === 0,
      'Set sequence values on each scene in the manifest.',
    ),
} satisfies ToolRecord

/**
 * At most one source, not exactly one, because a call may change only values: that counts zero and
 * passes. sourceEdits joins the count here, as edits to the current source and a whole new source
 * would compete. oneGraphicSource does not know sourceEdits, so countGiven is called directly.
 */
export const reviseGraphic = {
  title: 'Revise editable graphic',
  effect: 'edit',
  description: prose(`
    Updates one placed graphic clip as one undo step, keeping its trim, its placement and its control
    values. A placeholder takes the scene's own length when it is filled. Set values for the clip's declared
    controls, apply sourceEdits [{field: html, css or javascript, find, replace}], each with an excerpt that
    occurs once in the current source, or publish edited files again with sourceFile (and sourceScene for
    one scene of a sequence). A module edit names its module. Only the clip itemId changes: never create a
    sequence again to fix one scene.`),
  schema: z
    .strictObject({
      ...batchFields,
      itemId: idSchema,
      ...sourceFields,
      sourceEdits: graphicSourceEditsSchema.optional(),
      values,
    })
    .refine(
      ({ source, sourceDraft, sourceFile, sourceEdits }) =>
        countGiven(source, sourceDraft, sourceFile, sourceEdits) <= 1,
      'Supply at most one source, sourceFile, sourceDraft or sourceEdits.',
    )
    .refine(validSourceScene, SCENE_NEEDS_SEQUENCE),
} satisfies ToolRecord

/**
 * The two sides of the rule must agree: field 'module' without a name and field 'css' with one are
 * both refused, while a call with neither passes and reads the scene as a whole. A part of 40,000
 * characters takes three reads at the default limit, at offsets 0, 16,000 and 32,000, or two at
 * the largest limit.
 */
export const readGraphic = {
  title: 'Read graphic source',
  effect: 'read',
  description: prose(`
    Reads a graphic clip's scene: metadata, controls, current values, revision and timing. A large source
    comes back as the lengths of its parts. Then read a part with field (html, css, javascript, or module
    with the module's name), offset and limit, up to 32,000 characters at a time.`),
  schema: z
    .strictObject({
      itemId: idSchema,
      field: z.enum(['html', 'css', 'javascript', 'module']).optional(),
      module: optionalResource,
      offset: z
        .int()
        .min(0)
        .max(4 * MIB)
        .default(0),
      limit: z.int().min(1).max(32_000).default(16_000),
    })
    .refine(
      ({ field, module }) => (field === 'module') === (module !== undefined),
      'A module name is required only for a module source read.',
    ),
} satisfies ToolRecord

/**
 * Three states: an id sets the input, null removes it and a missing key leaves it as it is. Code
 * that handles them must not treat null and undefined alike.
 */
const clearableId = idSchema.nullable().optional()

/**
 * Removing an input is a change too, so {itemId, matte: null} counts one and passes, while itemId
 * alone counts zero and is refused.
 */
export const setGraphicInputs = {
  title: 'Set graphic inputs',
  effect: 'edit',
  description: prose(`
    Chooses what a graphic clip's scene reads from the timeline on each frame, as one undo step. matte is a
    clip drawn alone, such as a cut-out of the subject; from then on it is drawn only as the matte, and the
    scene receives a canvas in its own pixels whose alpha is the subject, for text behind a person. track is
    a layer whose box reaches the scene as {x, y, width, height, rotation, opacity} in scene pixels. words
    is a clip whose transcript reaches it as a list of {id, text, start, end}. beats is an audio or video
    clip whose beats, detected once from its sound, reach it as {bpm, beats, downbeats}. Times are scene
    seconds. null removes an input, and inputs not named stay as they are. The scene reads them in
    renderGraphicFrame from the inputs that it is given beside time, each null when unset.`),
  schema: editArguments({
    itemId: idSchema,
    matte: clearableId,
    track: clearableId,
    words: clearableId,
    beats: clearableId,
  }).refine(
    ({ matte, track, words, beats }) => countGiven(matte, track, words, beats) > 0,
    'Name at least one of matte, track, words or beats (null removes one).',
  ),
} satisfies ToolRecord

/**
 * Each operation names its own itemId, so one call can mix part edits and retimes over several
 * clips. With 8 operations of up to 24 parts, one undo step holds at most 192 part edits.
 */
export const editGraphic = {
  title: 'Edit graphic parts and beats',
  effect: 'edit',
  description: prose(`
    Makes the hand edits that a person makes to placed graphic clips, up to 8 operations as one undo step.
    set_parts edits the named parts of a clip's scene, the elements marked with a data-part name or with an
    id; read_graphic lists them with their words. For each part set_parts takes x and y (an offset in scene
    pixels), scale and rotation (degrees, about the part's centre), opacity (multiplied with the scene's
    own), hidden, locked, text (its words), color (of the text, or the fill of an SVG element) and
    background. In set_parts null clears one field and reset clears the whole part. The edits lie on top of
    the scene's own animation and survive revise_graphic as long as the part keeps its id (or its words).
    quobrix graphic retime (retime) moves declared beats (storyboard states) in time: beats maps beat ids to
    the clip frame that each should land on, and the scene's time between beats stretches to fit, in order.
    In quobrix graphic retime durationFrames stretches the whole clip, whose speed changes and whose beats
    move in proportion, and reset puts every beat back. quobrix graphic retime refuses a beat that a
    marker's beat trigger places, since it lands on its marker: move the marker instead. A retime still sets
    the pace around it, and read_graphic marks such a beat onMarker.`),
  schema: editArguments({
    operations: z.array(graphicEditOperationSchema).min(1).max(8),
  }),
} satisfies ToolRecord

/**
 * The fields are optional and of type unknown because only their presence matters. That lets the
 * same predicate serve the preview schema, which lacks sequenceFile and placeholder: they are
 * undefined there and add nothing to the count.
 */
function oneGraphicSource(args: {
  source?: unknown
  sourceDraft?: unknown
  sourceFile?: unknown
  sequenceFile?: unknown
  placeholder?: unknown
}): boolean {
  // Only the fields named here are counted. A new kind of source has to be added here as well as
  // to the schema, or a call that gives it alone would count zero and be refused.
  const { source, sourceDraft, sourceFile, sequenceFile, placeholder } = args
  return countGiven(source, sourceDraft, sourceFile, sequenceFile, placeholder) === 1
}

/**
 * Tests presence only: sourceFile may stand alone, but sourceScene needs it. Whether the file
 * really is a sequence manifest cannot be known before it is read.
 */
function validSourceScene({ sourceScene, sourceFile }: { sourceScene?: string; sourceFile?: string }) {
  return sourceScene === undefined || sourceFile !== undefined
}

/** Null counts as given. */
function countGiven(...values: unknown[]): number {
  // Compares with undefined rather than testing for truth, since null is how setGraphicInputs
  // removes an input. For example, the values undefined, null and 'a' count two.
  return values.filter((value) => value !== undefined).length
}
