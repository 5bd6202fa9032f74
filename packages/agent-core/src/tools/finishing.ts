/*
 * Declares the tools that style, animate and inspect layers, and the operations that presets are
 * applied with. Work usually runs in a circle: the listing tool gives ids of what can be added, an
 * edit adds it, and the inspecting tool gives the ids of what now exists, which later edits need.
 * Some edits use batch schemas from the operations modules, others build theirs here. The
 * constants are evaluated from top to bottom, so the shared preset schemas must stay above the
 * tool that uses them.
 */
import { z } from 'zod'
import { editArguments, frameSchema, idSchema, idsSchema } from '../fields'
import { finishingBatchSchema } from '../operations/finishing'
import { propertyValuesSchema } from '../operations/property-schemas'
import { SCENE_3D_DESCRIPTION, scene3DBatchSchema } from '../operations/scene-3d'
import { SHADER_DESCRIPTION, shaderBatchSchema } from '../operations/shaders'
import {
  batchFields,
  MAX_BATCH_OPERATIONS,
  optionalFrame,
  optionalId,
  optionalLength,
  seed,
  trimmedText,
} from '../operations/shared-fields'
import { textCaretSettingsSchema } from '../operations/text-styles'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { idList } from './shared-fields'

/**
 * Operations are checked against the layers as they stood before the call, so one batch cannot
 * build on itself. To animate a new effect, send add_effect, read its id with inspect_finishing,
 * then send set_keyframes in a second call. Operation names and limits are spelled out in this
 * text but enforced by finishingBatchSchema, so change both together. Mind the units: a left crop
 * of 0.25 here removes 480 pixels of media 1,920 wide, while the crop of edit_properties is given
 * in source pixels, 480 itself.
 */
export const finishTimeline = {
  title: 'Finish timeline',
  effect: 'edit',
  description: prose(`
    Applies up to 24 finishing operations as one undo step: text and shape styling and creation, adjustment
    layers, blend modes, crop, layout, audio, caption timing, effects, looks, liquify, keyframes, drivers,
    text motion and transitions. When any operation is invalid, nothing changes. Each must fit the layers as
    they are before the call: the keys of an animator, effect or list entry come in a call after the one
    that adds it. Ids come from inspect_finishing and options from list_finishing_options.

    set_text_style takes fontFeatures and fontAxes from the fonts of list_finishing_options;
    textCombineUpright 2, 3 or 4 sets vertical digit cells (null off). style_text styles ranges of letters,
    named by their words (text, occurrence) or by start and end. set_text_preset gives texts a designed
    style from the text_styles of list_finishing_options. set_text_motion gives texts an entrance, exit or
    loop (slot) from the text_motion of list_finishing_options; presetId null clears it. set_text_animators
    replaces a text layer's animators.

    set_crop takes shares of the layer's media from 0 to 0.99 for each edge; null removes the crop.
    set_blend_mode sets how layers blend with what lies below. quobrix clip align (layout) fits layers into
    the canvas, fills it, centres them, moves them to an edge or spreads them out; offsets count from the
    canvas centre. set_layer_styles merges shadows, glows, colour, gradient and pattern overlays, satin,
    stroke, bevel and fillOpacity (the layer's own pixels only). In set_layer_styles opacity is 0 to 1,
    sizes are pixels, spread is 0 to 100, an angle of 120 is the upper left, and enabled false hides one
    style. set_group_states sets a group's states (arrangements of its layers) and the timed moves between
    them. set_puppet pins bend a layer's shape; a pin is keyed as puppetPin:<id>:x or puppetPin:<id>:y.

    style_shape and add_shape take solid or gradient fills (stops at 0 to 100, opacity 0 to 1, centre and
    radius in %); gradientStart and gradientEnd recolour the stops. style_shape and add_shape also set caps,
    joins and mitre, dashes ([] is solid; dashOffset slides them) and the fill rule. In style_shape and
    add_shape extraFills stack over the fill and extraStrokes under it (behindFill puts one under the
    fills); each replaces its whole list, [] removes a list and null an object. style_shape and add_shape
    build the outline in this order: shapeBooleans combine shapes (x, y, width and height in % of the box),
    shapeMorph morphs it by morphProgress 0 to 100, shapeOperators reshape it, shapeRepeater draws copies,
    each a step further. In style_shape and add_shape starOuterRoundness and starInnerRoundness curve star
    points.

    add_effect takes an effect and its settings from the effects of list_finishing_options; update_effect
    and remove_effect take its id from inspect_finishing. apply_look applies a colour look at an intensity
    of 0 to 1; effectId is the look that it replaces, and null adds one when none exists. paint_liquify
    paints brush strokes into a Liquify effect, with points as shares of the frame and size in frame
    heights. add_adjustment_layer adds a layer that grades the tracks below it: put it higher, then give it
    add_effect or apply_look to grade them.

    set_audio sets volume, fades, pitch, pan, channel gains and EQ; only the settings given change.
    add_audio_effect takes an effect and its settings from the audio_effects of list_finishing_options;
    update_audio_effect and remove_audio_effect take its id from inspect_finishing. set_ducking lowers the
    tracks targetTrackIds while the clips are heard; null ends it.

    set_keyframes takes frames relative to the clip, fractions allowed; a keyframe without a keyframeId is
    new, with one it takes the place of that one. set_keyframes eases by linear, hold, ease-in, ease-out, ease-in-out or a cubic
    curve. set_keyframes curves position keys with spatial {in, out: [x, y], mode: corner, smooth,
    continuous or broken}; {} is smooth through the neighbouring keys, null straight. set_keyframes keys
    colour properties (the colours of describe_properties, and effect colours) as #rrggbb or #rrggbbaa;
    colorInterpolation is srgb or oklch (perceptual). set_keyframes keys a counter as counterValue and a
    text path as textPathOffset. set_keyframes keys numbers inside lists by place, such as
    extraStroke:0:width, shapeOperator:1:amount and shapeRepeater:copies (details are in the motion skill).
    remove_keyframes takes keyframe ids from inspect_finishing. keyframe_assist time-reverses, smooths,
    wiggles or exponentially scales a lane's keys over a range.

    A property's value is built in the order keys, link, behaviours, expression. set_property_link makes a
    property follow another layer's (delayFrames lags it); a source of null removes the link, and a link
    that depends on itself is refused. set_behaviours replaces a layer's behaviours: oscillate, wiggle,
    inertia, bounce, spring-follow, look-at, follow-path and audio; their ids are in inspect_finishing.
    A follow-path goes along its path as set_keyframes keys behaviour:<id>:progress from 0 to 100.
    bake_behaviours keys a layer's behaviours and turns them off. set_expression takes an expression in the
    editor's expression language, or null to remove it: thisComp.layer by name or number, valueAtTime,
    loopOut, wiggle, effect(name)(param), audioLevel, prop(layerId, property); the full interface is in the
    motion skill. set_expression works in the editor's units: position as an offset from the centre, opacity
    0 to 1, rotation in degrees, scale in %. bake_expression turns an expression into keys.

    Transitions are added with edit_timeline. update_transition changes one, by its id from
    inspect_finishing, and remove_transition removes it.

    caption_edit corrects one cue: a word's text or timing, a shift in time, a split, a merge, a removed
    word, hiding or its emoji. style_caption_words sets the emphasis, the break after and the style of words
    of one cue; null clears each.`),
  schema: finishingBatchSchema,
} satisfies ToolRecord

/**
 * Leaving out atFrame and giving 0 are different requests: the first sets the resting value, the
 * second keys timeline frame 0. atFrame counts on the timeline, unlike the clip-relative frames of
 * set_keyframes: for a layer that starts at frame 100, atFrame 130 is the layer's frame 30.
 * override defaults to false, so a property that the person changed is refused unless the call
 * says otherwise, and it never opens a protected layer. The 24 in the text repeats the maximum of
 * edits and must follow it. An empty list of edits fails the parse.
 */
export const editProperties = {
  title: 'Edit properties',
  effect: 'edit',
  description: prose(`
    Sets any registry property on layers by id, up to 24 edits as one undo step. Each edit sets some
    properties on one or more layers: position, size, anchor, rotation, opacity, radius, 3D, crop in source
    pixels, volume in dB, text sizes, shadow and stroke, trim paths and tapers. Their keys and valid values
    come from describe_properties. Without atFrame an edit sets the value at which the layer rests; a
    property that has keyframes or follows a property link is then refused: key it instead. With atFrame, a
    timeline frame inside the layer, it adds or moves the keyframe there. A property that does not apply to
    a layer's type is refused with the list of those that do. The person's changes win: properties that the
    person changed on layers you made are refused unless the person asked for the change (then set
    override), and layers the person protected are never changed. If any edit is invalid, nothing changes.`),
  schema: editArguments({
    summary: trimmedText(200),
    override: z.boolean().default(false),
    edits: z
      .array(z.strictObject({ itemIds: idsSchema, set: propertyValuesSchema, atFrame: optionalFrame }))
      .min(1)
      .max(24),
  }),
} satisfies ToolRecord

/**
 * Text and schema come from the same module, so a new camera or light operation is described and
 * validated there, with nothing to change here. The valid settings for a scene are read from the
 * scene_3d category of list_finishing_options, and the present state from inspect_finishing.
 */
export const edit3D = {
  title: 'Edit 3D cameras and lights',
  effect: 'edit',
  description: SCENE_3D_DESCRIPTION,
  schema: scene3DBatchSchema,
} satisfies ToolRecord

/**
 * As with edit3D, wording and rules are kept together in the operations module. The shaders
 * category of list_finishing_options gives the project's shaders, and a shaderId there returns the
 * source and definition of one, which is worth reading before changing it. inspect_finishing then
 * reports the state of each shader effect on a clip.
 */
export const editShader = {
  title: 'Edit custom shaders',
  effect: 'edit',
  description: SHADER_DESCRIPTION,
  schema: shaderBatchSchema,
} satisfies ToolRecord

/**
 * Shared by the layer and the transition operations. It is a bounded text and not an enum, because
 * the person's saved presets, saved:<id>, cannot be known when the schema is built. Passing this
 * check therefore does not mean that the preset exists.
 */
const presetId = trimmedText(80)

/**
 * The type field selects one variant, and each variant is strict, so an option of another one is
 * refused: staggerFrames on apply_transition_preset fails the parse. Timing options have no
 * defaults. An absent value stays undefined, which leaves room for the preset's own timing, while
 * a default would override every preset. The schema does not tie text options to text presets;
 * that needs the preset itself. With staggerFrames 3 and forward order, the fifth unit starts 12
 * frames after the first, as four gaps lie between them.
 */
export const presetOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('apply_preset'),
    itemIds: idList(24),
    presetId,
    /** The clip frame of the start; for an exit, the frames left before the clip ends. */
    atFrame: optionalFrame,
    durationFrames: optionalLength,
    staggerFrames: frameSchema.max(1000).optional(),
    intensity: z.number().min(0).max(2).optional(),
    basedOn: z.enum(['characters', 'characters-excluding-spaces', 'words', 'lines']).optional(),
    order: z.enum(['forward', 'backward', 'center', 'edges', 'random']).optional(),
    unitFrames: z.array(frameSchema).min(1).max(400).optional(),
    wordsFrom: optionalId,
    seed: seed.optional(),
    caret: textCaretSettingsSchema.optional(),
  }),
  z.strictObject({
    type: z.literal('apply_transition_preset'),
    leftItemId: idSchema,
    rightItemId: idSchema,
    presetId,
    durationFrames: z.int().min(1).max(300).optional(),
  }),
  z.strictObject({ type: z.literal('remove_preset'), itemId: idSchema, applicationId: trimmedText(200) }),
])

/**
 * Derived from the schema, so a new operation or option reaches the type without a second edit. It
 * describes the parsed value, and a check on type narrows it to one operation's fields.
 */
export type PresetOperation = z.infer<typeof presetOperationSchema>

/**
 * Failure works on two levels. A malformed operation fails the parse and with it the whole call,
 * but a layer that cannot take a well-formed preset is skipped with a reason while the rest apply,
 * so the receipt has to be read before success is reported. A slot holds one preset: a second "in"
 * preset on a layer replaces the first, while an emphasis can stand beside it, and motion loops
 * stack. What a preset writes is tagged with its application, and remove_preset relies on those
 * tags to find all of it again. New writes must therefore carry the tag too.
 */
export const applyPresets = {
  title: 'Apply presets',
  effect: 'edit',
  description: prose(`
    Applies presets, or removes applied ones, as one undo step. list_finishing_options lists them: text
    presets for text layers (category text_presets, such as text:waterfall), motion presets for any visual
    layer (motion_presets, such as motion:fade-in and motion:push-in; those that scale the box skip text)
    and transition presets for cuts (transition_presets, such as transition:whip-push). The listings give
    slots, timing in project frames, other names, and the person's saved presets (saved true, with a scope;
    their presetId is saved:<id>). A near miss is refused, naming the preset meant.

    apply_preset puts presetId on each of itemIds, replacing the layer's preset in that slot: in, out,
    emphasis, span or loop (motion loops stack, one of each). apply_preset skips a layer that cannot take
    the preset, with the reason. The options of apply_preset are in project frames: atFrame (in and
    emphasis: the clip frame at which it starts; out: the frames left before the clip ends) and
    durationFrames (a text unit's motion, or a motion look's length), with intensity 0 to 2. For text only,
    apply_preset takes staggerFrames (between one unit starting and the next), basedOn (the text unit),
    order, seed, unitFrames for emphasis (each unit's clip frame) or wordsFrom (a caption whose words time
    the preset, also after later edits). For looks with a typing caret, such as text:typewriter-caret,
    apply_preset takes caret: style (bar, block or underscore), widthEm, color (null: that of the letter it
    follows), blinkSeconds and holdSeconds. apply_preset takes none of these options for saved text presets
    and absolute presets.

    Text presets add text animators tagged with their application, which set_text_animators of
    finish_timeline edits; the looks of text motion set its slot. A decode look changes the words, so it
    skips a text that already changes its words. Motion presets write tagged keys, behaviours, effects or a
    modulator; a saved motion preset leaves out settings that the layer lacks (leftOut in the receipt). Two
    presets never move one setting at once: a look replaces any look in its way, except that an entrance and
    an exit share the clip and an emphasis without atFrame starts after the entrance; other keys on its
    settings within its time give way.

    apply_transition_preset puts presetId on the cut between leftItemId and rightItemId: it adds a
    transition or restyles the one there in place, tagged with the preset (inspect_finishing shows its
    presetId and easing). The durationFrames of apply_transition_preset is held to the style's range and to
    the clips' handles (the receipt says when it was clamped); left out, it is the preset's own length.
    apply_transition_preset refuses clips that do not meet at a cut or that lack spare source.
    update_transition of finish_timeline also takes patch.easing: a registry easing, an ease name of the
    tweening library or {cubicBezier}, clamped; a timing replaces it. Curves without points are refused
    there, and so are curves that go past their ends (back, elastic) except on a slide.

    remove_preset takes an applicationId from inspect_finishing and removes everything that the application
    wrote.

    The receipt lists each application (its id, slot, what it wrote and what it replaced) and each skipped
    layer with the reason (a key in a transition, no room, or group states that move its settings then); the
    rest still apply. Protected layers are refused, and so are layers that a person changed, unless override
    is true, which only the person's request allows.`),
  schema: z.strictObject({
    ...batchFields,
    override: z.boolean().default(false),
    operations: z.array(presetOperationSchema).min(1).max(MAX_BATCH_OPERATIONS),
  }),
} satisfies ToolRecord

/**
 * Results come in pages of 20 unless limit says otherwise, so 50 matches take offsets 0, 20 and
 * 40. A query of spaces is trimmed and passes as an empty string. In shaderId, abort stops at a
 * text over 48 characters before the pattern is tried. The pattern allows a colon only after the
 * library prefix: library:soft-glow passes, library:Glow fails on its capital, and a project id
 * may hold letters of both cases, digits, hyphens and underscores. The prefix counts towards the
 * 48, which leaves 40 for the library name. The category names in the text must match the enum.
 */
export const listFinishingOptions = {
  title: 'List finishing options',
  effect: 'read',
  description: prose(`
    Lists the real ids and parameters (types, ranges, defaults) of one category of finishing options. Use
    these ids in finish_timeline and edit_timeline. The categories are effects; audio_effects; looks;
    text_motion; text_presets and motion_presets (for apply_presets, with names, aliases, slot and timing in
    project frames; the person's saved presets too, with saved true and their scope); transition_presets
    (for apply_transition_preset, with presentation, length in project frames and easing); text_styles
    (designed styles, with the lines that each lays out); transitions; fonts; scene_3d (the set_scene
    settings of edit_3d and the cameras' depth-of-field settings); and shaders (the project's custom shaders
    for edit_shader, then the built-in library as library:<id>; shaderId gives one shader's source and
    definition). Fonts are the catalogue's families and those that the project embeds (through import_fonts;
    marked embedded, with their licence), each with its weights, variable axes (tag, name, range, default)
    and switchable OpenType features. On text, set_text_style takes fontFeatures, such as {tnum: 1, liga: 0}
    (1 on, 0 off, 2 and up an alternate), and fontAxes, such as {wdth: 80}, within the axis's range. They
    replace the layer's, null removes them, and they must be ones that its family offers. set_keyframes
    animates an axis as fontAxis:<tag>. The query is a text that the entries match.`),
  schema: z.strictObject({
    category: z.enum([
      'effects',
      'looks',
      'text_motion',
      'text_presets',
      'motion_presets',
      'text_styles',
      'transitions',
      'transition_presets',
      'fonts',
      'scene_3d',
      'shaders',
      'audio_effects',
    ]),
    query: z.string().trim().max(100).optional(),
    shaderId: z
      .string()
      .min(1)
      .max(48, { abort: true })
      .regex(/^(?:library:[a-z0-9-]+|[a-zA-Z0-9_-]+)$/)
      .optional(),
    offset: z.int().min(0).max(10_000).default(0),
    limit: z.int().min(1).max(40).default(20),
  }),
} satisfies ToolRecord

/**
 * Supplies the ids that other tools need: effect ids for update_effect, keyframe ids for
 * remove_keyframes and application ids for remove_preset. Its keyframe frames are clip-relative,
 * so they can go back into set_keyframes as they are, but edit_properties needs the clip's start
 * added: frame 30 of a clip that starts at 100 is atFrame 130. Without atFrame the 3D state is
 * read at the playhead, so two reads can differ when the playhead has moved in between; give a
 * frame to compare them. One call takes 20 clips, fewer than the 24 of apply_preset, so a full
 * batch needs two reads.
 */
export const inspectFinishing = {
  title: 'Inspect finishing state',
  effect: 'read',
  description: prose(`
    Reads the finishing state of up to 20 clips. Read it before you change existing effects, keyframes,
    expressions, presets or transitions. It gives text style (with font features and variable axes) and
    shape style, crop and source size, audio, EQ and ducking, effect ids, keyframe ids with clip-relative
    frames, expressions and property links (with any problem that keeps them from evaluating), the presets
    applied (application ids for remove_preset) and adjoining transitions. In 3D it gives, at atFrame or
    else the playhead, cameras (with depth of field), the active camera, lights (options, place, direction),
    the material options that differ from the defaults, shadow and finishing settings, projected bounds,
    depth-of-field blur and models (clip, loop, material overrides, and the asset's clips, materials and
    morph targets). Each custom shader effect comes with its state (ready, heavy, error or quarantined),
    predicted milliseconds and warnings. On the layer of a recipe group it returns the script, the settings
    and the layers.`),
  schema: editArguments({
    itemIds: idList(20),
    atFrame: optionalFrame,
  }),
} satisfies ToolRecord
