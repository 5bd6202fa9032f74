/*
 * Describes the tools that place, cut, link, convert and arrange clips, and those for tracks and
 * markers. Each record joins the text an agent reads with the schema its call must pass, and
 * carries the effect 'edit'. Large argument shapes come from the operations modules, while the
 * smaller ones are built here with editArguments. The catalogue finds a record by turning the
 * tool's name into camel case, and its fingerprint covers these texts and schemas. Limits that
 * depend on the timeline, such as lengths in seconds, are only told in the description, since a
 * schema sees nothing but the arguments.
 */
import { z } from 'zod'
import { editArguments, frameSchema, idSchema, idsSchema } from '../fields'
import { markerOperationSchema } from '../operations/markers'
import { mediaInsertionSchema, rangeAssemblySchema } from '../operations/placement'
import { MAX_BATCH_OPERATIONS, optionalId } from '../operations/shared-fields'
import { editBatchSchema } from '../operations/timeline'
import { trackOperationSchema } from '../operations/tracks'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { frameRangeSchema, idList } from './shared-fields'

/**
 * For tools that make no sense with a single clip: one clip can't be reordered or linked to
 * itself. The minimum counts entries, not distinct ids.
 */
const severalIds = z.array(idSchema).min(2).max(100)
/**
 * Has no default because its two users treat a missing value differently: convert_to_shapes traces
 * 6 colours, while trace_into_layers looks for the fewest that cover the picture.
 */
const traceColors = z.int().min(1).max(16).optional()
/**
 * Left undefined when missing, since the tools fall back to different values, 50 in
 * convert_to_shapes and 60 in trace_into_layers. A default here would force one number on both.
 * Fractions such as 62.5 are accepted.
 */
const traceDetail = z.number().min(0).max(100).optional()

/**
 * The operations are checked against the timeline as it was before the call, which is why the
 * order of splits matters: after a split at frame 60, frame 30 still lies in the piece on the
 * left, so cutting from right to left keeps working. An operation that depends on the result of
 * another, like a move into space freed by a deletion, has to wait for a second call. The
 * operations themselves are defined in editBatchSchema; this text only explains them, so a new or
 * renamed operation needs a change in both places.
 */
export const editTimeline = {
  title: 'Edit timeline',
  effect: 'edit',
  description: prose(`
    Applies up to 24 edits as one undo step. If any operation is invalid, nothing changes. Each must fit the
    timeline as it is before the call: what needs an earlier edit, such as the space that it frees, takes a
    call of its own. All frames are timeline frames unless an operation counts from the clip's start.
    Captions and silence removal are the jobs of add_captions and remove_silence, not of this tool.

    move_clip starts a clip at atFrame, on its own track or on trackId. trim_clip takes frames off a clip's
    start or end (edge), and a negative number gives back what its source still has there; with ripple no
    gap stays, as all later clips move up and music goes on whole.
    split_clip splits a clip at atFrame; to split one clip several times, begin with the rightmost frame.
    delete_clips deletes clips and leaves the gaps. replace_media shows the asset replacementAssetId
    wherever the film plays assetId, with its sound, in compound clips and sequences too, or only in
    itemIds; the clips keep their place, length and look. set_volume sets clips' volume in dB (0 is unity).
    add_transition puts a transition on the cut between two clips; its presentation comes from the
    transitions of list_finishing_options.

    set_speed plays a clip at a constant speed (1 is normal); clips after it or linked to it may move.
    set_frame_blending is mix or interpolate; interpolation moves frames along their motion, for smooth slow
    motion and frame-rate conversion. set_speed_ramp keys give the picture's speed at clip frames, and an
    empty list ends the ramp. set_time_remap keys give source seconds at clip frames and act on the picture
    only; an empty list ends the remap.

    add_title adds a native title on a track, if you like in a designed style (stylePresetId, from the
    text_styles of list_finishing_options). update_text replaces the words of a text layer. set_text_changes
    replaces a text layer's changes: from each clip frame it shows that text until the next change, and an
    empty list removes them.

    set_caption_text corrects the words of one cue, by cueId from list_captions. set_caption_style restyles
    clips' captions; centerYPercent is the middle of the lines in % of the frame's height, while yPercent is
    the stored position, where 75 is the style's own place. set_captions_enabled shows or hides clips'
    captions.

    set_transform takes x and y as offsets from the canvas centre; on a 3D layer it also takes z, rotationX,
    rotationY, orientationX, orientationY, orientationZ and anchorZ. set_layer_switches turns on 3D, motion
    blur or collapse transformations. set_masks replaces a layer's masks, in layer-box coordinates from 0 to
    1, with mode, feather, expansion, opacity and invert. set_constraints sets how top-level layers keep
    their place when the canvas changes size; null infers it from where the layer is.

    group_clips wraps visual clips in a styled group box; its compositeAsOne fades and blends them as one,
    and its layout keeps them in a row, column or grid. set_group_style restyles the group. quobrix clip
    ungroup (ungroup) dissolves it and leaves its layers where they are.

    set_parent makes layers follow another layer: keep world leaves them where they are on screen, keep
    parent takes the values in the parent's space, and parentItemId null detaches them. set_rig adds inverse
    kinematics (the parent layers above a layer turn so that it reaches a target) and weighted follows of
    other layers. The weights of set_rig are keyed as rigIk:weight on the chain's root and
    rigParent:<id>:weight.

    set_track_matte shows layers only where a matte layer is opaque or bright, and hides that one;
    matteItemId null removes the matte. set_html_paint fills shapes' insides or groups' boxes with a graphic
    clip's live frame, cover-fitted and clipped to the outline; the graphic then draws only as that paint, on
    its own timing, and graphicItemId null restores their own fill.

    create_compound_clip nests clips in a composition, and dissolve_compound_clip puts its contents back on
    this timeline. create_sequence makes a sequence tab, empty or copied from Main or another tab; the later
    commands of the same request that name no sequence work in it. rename_sequence renames a tab.
    delete_sequence deletes a tab, never Main nor the open one, together with the clips that play it.
    set_canvas changes size, frame rate, background, motion blur, colorBlending and textParentScale (scale
    makes parented text scale; reflow keeps the behaviour of earlier projects). relayout places the layers
    anew for the new size; quobrix reframe sequence also fills it with the footage.`),
  schema: editBatchSchema,
} satisfies ToolRecord

/**
 * Which fields are needed depends on the media and on the mode. Source ranges are in seconds but
 * positions are in frames: seconds 2 to 5 of a video take up 90 frames on a timeline of 30 fps. A
 * still image has no clock of its own, hence its length is given in frames. Insert and overwrite
 * need atFrame, while append works out its own position.
 */
export const insertMedia = {
  title: 'Place source media',
  effect: 'edit',
  description: prose(`
    Places one project asset on the timeline as one undo step. Check it with inspect_assets first, and use
    place_audio for several sounds at exact frames. Video and audio need sourceRange in source seconds;
    images need durationFrames. Mode append adds after the last clip (no atFrame), insert opens space at
    atFrame, and overwrite replaces what is at atFrame. target is an existing track or a new one, on which
    append puts a picture after the last picture, however long the music plays. For video
    with sound, audio must say whether it is linked, with its own target, or none.`),
  schema: mediaInsertionSchema,
} satisfies ToolRecord

/**
 * Snapping changes how much of the source is used, not its speed: a segment that would end at
 * frame 100, with the nearest beat at 96, gives up its last 4 frames. Beats are read from markers
 * on the timeline, so fit_music has to run first, and with its markers not set to 'none'.
 */
export const assembleRanges = {
  title: 'Assemble source ranges',
  effect: 'edit',
  description: prose(`
    Builds a sequence from up to 20 source ranges, in list order, as one undo step. Media segments are an
    asset and source seconds; a picture shows for as long as its range. Speech segments are a
    forward-playing clip's whole words, with the entry ids and transcript version from read_transcript or
    find_retakes. mode is append, insert or overwrite (with atFrame for insert and overwrite) on a target
    track. Where a segment is video with sound, audio must say whether it is linked, with its own target, or
    none. cutOn beats or bars ends each media segment on the music's nearest beat or bar, by moving its
    source end, so that every cut lands on the music; the markers that fit_music places are used, so fit the
    music first. It makes new clips and never reorders existing ones.`),
  schema: rangeAssemblySchema,
} satisfies ToolRecord

/**
 * Offsets are kept from the earliest clip: clips at frames 100 and 130, copied to atFrame 300,
 * land at 300 and 330. An empty trackMap is refused, so leave the field out when the copies stay
 * on their own tracks; a map only needs to name the tracks that change.
 */
export const duplicateClips = {
  title: 'Duplicate clips',
  effect: 'edit',
  description: prose(`
    Copies clips as one block to a new start frame, keeping their offsets to each other, their source
    timing, captions, effects and keyframes. The earliest copy begins at atFrame, and the spans where the
    copies land must be empty. trackMap sends the copies of a source track's clips to another track; the
    others stay on their clips' tracks. It returns the new ids.`),
  schema: editArguments({
    itemIds: idsSchema,
    atFrame: frameSchema,
    trackMap: z
      .array(z.strictObject({ sourceTrackId: idSchema, targetTrackId: idSchema }))
      .min(1)
      .max(100)
      .optional(),
  }),
} satisfies ToolRecord

/**
 * The order of the ids is the instruction itself. Take clips A, B and C of 30, 50 and 20 frames,
 * in a run that starts at frame 100: the order C, A, B puts them at 100, 120 and 150, and the run
 * still ends at 200. A clip left out of the middle would break the run, so all of its clips must
 * be listed, including those that keep their place.
 */
export const reorderClips = {
  title: 'Reorder clips',
  effect: 'edit',
  description: prose(`
    Puts a run of adjacent clips on one track into a new order. itemIds lists the clips in the wanted order
    and covers the whole run. The run keeps its start and its total length, and what lies over one of the
    clips alone, as its title does, moves with it.`),
  schema: editArguments({ itemIds: severalIds }),
} satisfies ToolRecord

/**
 * Links spread through existing groups: if A is already linked to B, linking A with C makes one
 * group of all three, although B was not named.
 */
export const linkClips = {
  title: 'Link clips',
  effect: 'edit',
  description: prose(`
    Links clips, together with the link groups they already belong to, so that they select and move
    together. It neither moves nor synchronises them.`),
  schema: editArguments({ itemIds: severalIds }),
} satisfies ToolRecord

/**
 * Takes a single id as well, unlike link_clips, because one clip is enough to name its group:
 * giving A from a group of A, B and C sets B and C free too.
 */
export const unlinkClips = {
  title: 'Unlink clips',
  effect: 'edit',
  description: 'Separates every clip in the link groups of the given clips, so that each moves on its own.',
  schema: editArguments({ itemIds: idsSchema }),
} satisfies ToolRecord

/**
 * Sets a direction and doesn't toggle it, so repeating a call with the same value leaves the clips
 * as they are, and reversed has no default. The limit of ten comes from idList(10), whereas the 60
 * seconds depend on the clips and can't be read from the arguments.
 */
export const reverseClips = {
  title: 'Set clip direction',
  effect: 'edit',
  description: prose(`
    Sets audio and video clips to play backwards (reversed true) or forwards again (false), their linked
    companions included. It takes at most 10 clips, and at most 60 seconds of each video.`),
  schema: editArguments({ itemIds: idList(10), reversed: z.boolean() }),
} satisfies ToolRecord

/**
 * The schema counts in frames and the promise is in seconds. 600 frames are 10 seconds at 60 fps,
 * but at 30 fps the same 10 seconds are 300 frames; the schema doesn't know the frame rate, so its
 * maximum is only the outer bound.
 */
export const freezeFrame = {
  title: 'Insert freeze frame',
  effect: 'edit',
  description: prose(`
    Inserts a silent still hold of a video clip's frame at a timeline frame, at most 10 seconds long. The
    clip is split there and the later clips on its track shift right.`),
  schema: editArguments({
    itemId: idSchema,
    atFrame: frameSchema,
    durationFrames: z.int().min(1).max(600),
  }),
} satisfies ToolRecord

/**
 * A missing mode means the same as 'auto', so no default is published. The trace settings are
 * nested in an object of their own, in which both fields may be left out, so an empty trace is
 * valid and leaves both at their fallbacks. That object is strict: a misspelt setting is refused
 * instead of being silently ignored.
 */
export const convertToShapes = {
  title: 'Convert to shapes',
  effect: 'edit',
  description: prose(`
    Turns one text layer, still image or stroke-only shape into editable native shape layers in its place.
    Text becomes its glyph outlines from the font files: one compound path per text colour, over its
    background; its stroke becomes a stroke behind the fill and its shadow a drop shadow. An SVG image
    becomes one path shape per drawn element, keeping fills, gradients, strokes, dashes, holes, transforms,
    blend modes, clip paths and masks (each as the shape's own), and its translucent and blended groups as
    groups drawn as one; text, embedded images and filters are left out and named. An SVG image converts
    only without a crop: remove its crop first. A raster image is traced into one shape per colour inside
    the image's crop: trace.colors 1 to 16 (default 6; 1 traces the silhouette) and trace.detail 0 to 100
    (default 50), how closely the outlines follow the pixels. Without mode, or with auto, the layer's kind
    decides. Mode outline_stroke on a stroked shape whose fill is off replaces that same layer's stroke with
    a filled outline; its id, box, timing, transform animation and look stay, and its handles stay on the
    shape's box. There a filled shape is refused (turn the fill off first, or duplicate the shape), and so
    are dashes, trims, tapers, repeaters, extra paints and animation that shapes the stroke. Several shapes
    made from text, SVG or a raster become a group. It returns the layer ids and what was not kept.`),
  schema: editArguments({
    itemId: idSchema,
    mode: z.enum(['auto', 'outline_stroke']).optional(),
    trace: z.strictObject({ colors: traceColors, detail: traceDetail }).optional(),
  }),
} satisfies ToolRecord

/**
 * The refinement lets through exactly one of the two ids. With both given it compares false with
 * false, and with neither true with true, so both cases are refused; only one missing id makes the
 * sides differ. The published JSON Schema shows both as optional, because it can't express this
 * rule, and the message has to tell the caller which to choose. Colours and detail sit at the top
 * level here, not in a trace object as in convert_to_shapes.
 */
export const traceIntoLayers = {
  title: 'Trace into layers',
  effect: 'edit',
  description: prose(`
    Traces a still picture into editable native layers. An image clip (itemId) becomes a composition of
    those layers in its place, keeping its id, box, timing, look and transform animation; a picture in the
    media library (assetId) gains a composition beside it, to be placed with insert_media. Flat art (a logo,
    icon, banner or flat illustration: mostly a few exact colours) becomes one path shape per colour, the
    most common colour on the bottom track, with the fewest colours that cover it. colors fixes their
    number, and detail (default 60) is how closely the outlines follow the pixels. Anything else (a photo, a
    painted poster) stays a picture, with each foreground object that Apple Vision separates cut out above
    it as an image layer (cutouts), imported into the media library. as shapes or picture overrides the
    choice between the two. In either case the text that Apple Vision recognises (text) becomes text layers
    in the Inter font, sized, weighted, coloured and placed from the pixels, with the letters filled in
    underneath so that they are not drawn twice. Text and cut-outs need the desktop app on macOS; in the web
    studio the picture is traced without them and the result says so. GIFs, video, SVG images (which
    convert_to_shapes turns into shapes) and cropped clips are refused. It returns the composition, the kind
    chosen, the colours, the text lines and the layer counts; edit the layers by entering the composition.`),
  schema: editArguments({
    itemId: optionalId,
    assetId: optionalId,
    as: z.enum(['auto', 'shapes', 'picture']).default('auto'),
    colors: traceColors,
    detail: traceDetail,
    text: z.boolean().default(true),
    cutouts: z.boolean().default(true),
  }).refine(
    ({ itemId, assetId }) => (itemId === undefined) !== (assetId === undefined),
    'Name one of itemId (an image clip) or assetId (a picture in the media library).',
  ),
} satisfies ToolRecord

/**
 * Takes exactly two clips, so three pieces need two calls. The ranges have to meet in the source:
 * seconds 2 to 5 followed by 5 to 8 become one clip of 2 to 8, but a piece that starts at 6 leaves
 * a hole and can't be joined.
 */
export const joinClips = {
  title: 'Join clips',
  effect: 'edit',
  description: prose(`
    Joins two adjacent segments of the same source (contiguous source ranges, the same speed and settings)
    back into one clip.`),
  schema: editArguments({ itemIds: z.array(idSchema).length(2) }),
} satisfies ToolRecord

/**
 * Closes only the time of the deleted clips, not gaps that were there before. Deleting a clip at
 * frames 100 to 150 moves one that started at 200 to 150, so the 50 empty frames between them
 * remain. The delete_clips operation of edit_timeline is the counterpart that moves nothing.
 */
export const rippleDeleteClips = {
  title: 'Ripple delete clips',
  effect: 'edit',
  description: prose(`
    Deletes whole clips and closes the time that they took, moving later clips left. Linked companions and
    sync-locked tracks follow. The review shown before the step lists everything affected.`),
  schema: editArguments({ itemIds: idList(20) }),
} satisfies ToolRecord

/**
 * Spreading the shape puts fromFrame and toFrame beside trackId at the top level, where close_gaps
 * keeps them as nested objects. Only the fields come across this way; a rule that spans both, set
 * on the range object, would not. For a gap from frame 100 to 140, the later clips on the track
 * move 40 frames left.
 */
export const closeGap = {
  title: 'Close timeline gap',
  effect: 'edit',
  description: prose(`
    Closes one empty gap on a track. fromFrame is the end of the clip before it (or 0) and toFrame the start
    of the clip after it. The later clips on that track move left.`),
  schema: editArguments({
    trackId: idSchema,
    ...frameRangeSchema.shape,
  }),
} satisfies ToolRecord

/**
 * Give each gap where it is now, not where it will be once the earlier ones are closed. For gaps
 * at 100 to 140 and 200 to 230, pass exactly these numbers; clips after the second gap then move
 * left by 70 frames in total. Calling close_gap twice would instead need 160 to 190 for the second
 * one.
 */
export const closeGaps = {
  title: 'Close timeline gaps',
  effect: 'edit',
  description: prose(`
    Closes up to 20 empty gaps on one track in one undo step. Each gap runs from a clip's end (or 0) to the
    next clip's start, and all of them are measured on the same revision.`),
  schema: editArguments({
    trackId: idSchema,
    gaps: z.array(frameRangeSchema).min(1).max(20),
  }),
} satisfies ToolRecord

/**
 * An empty batch is refused, and the upper limit is the constant that edit_markers uses too. The
 * 24 in the description is written by hand, so a new value for MAX_BATCH_OPERATIONS means changing
 * both texts. Muting and guide tracks differ in reach: a guide track shows in the preview but
 * stays out of the export, while a shy one is only hidden from the timeline and still renders.
 */
export const editTracks = {
  title: 'Edit timeline tracks',
  effect: 'edit',
  description: prose(`
    Adds, updates, removes when empty, reorders, groups, ungroups, collapses or expands tracks: up to 24
    operations in one undo step. Each operation is also a command of its own, named here with its type.

    quobrix track add (add) puts a new video track on top or a new audio track at the bottom; the receipt
    gives the new ids. quobrix track update (update) sets name, lock, mute, visibility, solo, sync lock,
    gain, shy and guide: shy tracks are hidden from the timeline while the editor's "Hide shy layers" is on,
    and still render; guide tracks show in the editor's preview only and never render or export.
    remove_empty removes the named tracks that hold nothing. quobrix track reorder (reorder) takes the
    tracks in their new order.

    quobrix track group (group) gathers tracks of one kind under one header, whose hide, lock and mute reach
    them. quobrix track collapse (collapse) folds a group into one summary row, and quobrix track expand
    (expand) opens it. quobrix track ungroup (ungroup) takes a group's id and leaves its tracks in place.`),
  schema: editArguments({
    operations: z.array(trackOperationSchema).min(1).max(MAX_BATCH_OPERATIONS),
  }),
} satisfies ToolRecord

/**
 * Triggers come in two sorts. Beats, zooms and emphasis are worked out when a frame is drawn,
 * whereas cuts and accents rewrite clips whenever their marker moves. Moving a cut marker from
 * frame 90 to 100 makes the clip end at 100 and the next one start there, so the clips after those
 * two stay put. The default zoom depends on the way in: 1.15 when the marker is added with a zoom,
 * 1.2 through a trigger. In a range the out frame is excluded, so 0 to 90 holds 90 frames.
 */
export const editMarkers = {
  title: 'Edit markers and range',
  effect: 'edit',
  description: prose(`
    Adds, updates, moves or removes markers, sets what they trigger, or sets or clears the in/out range: up
    to 24 operations in one undo step. Frames are absolute timeline frames. Each operation is also a command
    of its own, named here with its type.

    quobrix marker add (add) and quobrix marker update (update) take a marker's label, colour, length in
    frames (a range), note and the clip it rides on: then it moves and trims with the clip, follows its
    moment to the split piece that holds it, and goes when the clip goes. quobrix marker move (move) puts a
    marker on another frame and quobrix marker remove (remove) deletes it. The zoom of quobrix marker add
    punches in on that clip at once (scale, default 1.15).

    quobrix marker trigger (trigger) makes the marker set off a behaviour on a layer of this timeline, which
    moves whenever the marker moves; quobrix marker untrigger (untrigger) removes one trigger. For quobrix
    marker trigger kind beat starts a code layer's beat on the marker and plays it at the scene's pace,
    holding before it until then; sceneFrame is the beat's frame in the scene (the frame of a label of the
    scene's tween timeline, or of a storyboard state) and beat names it. For quobrix marker trigger kind
    zoom punches a layer in to a scale (default 1.2) over the marker's range or durationFrames (default 0.5
    s), and emphasis gives the caption words spoken there an emphasis tier. For quobrix marker trigger kind
    cut keeps the end of clip itemId on the marker, as a rolling edit with the clip after it, and accent
    keeps a sound clip starting on the marker; make the sound first, with generate_sfx. Beats, zooms and
    emphasis are drawn by the renderer at each frame; cuts and accents are laid down as edits whenever the
    marker moves.

    quobrix marker beats (beats) marks the bars (the default) or the beats that a music or video clip's
    sound has, inside the clip. set_range sets the in/out range, whose outFrame is excluded, and clear_range
    clears it.`),
  schema: editArguments({
    operations: z.array(markerOperationSchema).min(1).max(MAX_BATCH_OPERATIONS),
  }),
} satisfies ToolRecord
