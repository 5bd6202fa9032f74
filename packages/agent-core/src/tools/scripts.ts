/*
 * Declares the arguments and the caller-facing text of two tools: one runs a script that builds a
 * scene on new tracks, the other rebuilds a group that such a script made. They form a sequence: a
 * run with recipe returns a recipeId, and the rebuild takes that id with new values, a revised
 * source or both. Each record is plain data whose description passes through prose once, when the
 * module loads, and whose strict schema refuses unknown keys. Both schemas draw on the same few
 * field constants, so a change to one of those alters both tools.
 */
import { z } from 'zod'
import { idSchema, revisionSchema, safeAreaSchema, scriptSourceSchema, videoKindSchema } from '../fields'
import { graphicValuesSchema } from '../graphics/controls'
import { trimmedText } from '../operations/shared-fields'
import type { ToolRecord } from '../records'
import { prose } from './prose'

/**
 * Spread first into both schemas, so a key added here reaches both tools at once, and a later key
 * of the same name in either schema would replace it.
 */
const scriptFields = { expectedRevision: revisionSchema, summary: trimmedText(200) }
/**
 * Left out, this arrives as undefined and not as an empty object. The two tools read that
 * differently by their descriptions: on a run a setting takes its default, on a rebuild it keeps
 * the value it has.
 */
const optionalValues = graphicValuesSchema.optional()
/**
 * Has no default, so an unstated kind stays distinguishable from a chosen one. The descriptions
 * tie it to the motion findings, such as dead air, and not to how layers are built.
 */
const kind = videoKindSchema.optional()

/**
 * The description is the caller's reference for the script language, so a builder or option
 * renamed in the SDK has to be renamed here too. It sits in a template literal: a backtick would
 * end it and a dollar sign before a brace would interpolate. Line wraps and indentation collapse
 * to single spaces, while an empty line becomes one newline. In the schema recipe may be left out,
 * but once given it needs a name; override parses to false when omitted, which keeps a person's
 * changes protected.
 */
export const runScript = {
  title: 'Run a scene script',
  effect: 'edit',
  description: prose(`
    Builds the scene of a Quobrix SDK script on new tracks, as one undo step; invalid input changes nothing.
    Colours are #rrggbb or #rrggbbaa, or rgba(). The globals are canvas {width, height, fps} and duration
    (seconds).

    Builders return handles: text(content, o), rect(o), ellipse(o), shape(type, o), path(points, o) (points
    0 to 1 in the box), line([x, y], [x, y], o), group(children, o) (a styled box with fill, stroke, radius
    and padding that stacks its children with gap, align and justify), row, column, grid, stack(children,
    {gap, padding, align, justify, columns}); the components button(label), input(placeholder), card({title,
    body}), cursor and counter(value).

    svg(source, o) builds a drawing as layers: a group called by its id, its groups (logo.g1) and its parts
    (logo.1); logo3d(source, o) makes solids of it.

    Media: image(assetId, o) and video(assetId, {start}) keep their aspect, with fit contain or cover and a
    radius; plate(assetId) fills the frame; reference(assetId) is a guide that is not exported; region(node,
    [x, y, w, h]) is in image pixels, the option over pins a top-level node to it, and recipes can target
    it.

    Node options: id (the layer id), name, x and y (from the centre; nudges inside containers), width,
    height, anchor (center, top-left and so on, inside the safe area) with margin, anchorPoint (about which
    it turns and grows: a name such as bottom, or [x, y] in px from the box's top left), rotation, scale
    (animate it in place of fontSize, width or height), opacity, motionBlur, effects [{id, type, params}],
    at and duration (seconds). Text also takes fontSize, fontFamily, fontWeight, color, align, background
    and maxLines.

    precomp(children, {camera, lights, composition: {width, height, duration, scene3d}}) nests nodes in a
    composition. beats([{id, duration, transition, build}], {transition}) plays precomposed beats on one
    track with transitions; each beat's build makes its nodes.

    Animation recipes take (node, {at, duration}): anim.fadeIn, anim.fadeOut, anim.slideIn {from},
    anim.slideOut {to}, anim.pop, anim.drawOn (stroked), anim.typewriter, anim.highlight and anim.underline.
    More: anim.click(cursor, target, {at}); anim.callout(label, target); anim.zoom(node, {scale});
    anim.fontAxis(node, tag, {from, to}); anim.color(node, colourKey, {from, to}); anim.keyframes(node,
    prop, keys, opts) (keys by at or frame with value and easing, cubic Bézier included; position [x, y]
    with spatial tangents; effect parameters as effect:<name>:<param>); anim.expression(node, prop, source);
    anim.count(counter, {from, to}); anim.along(node, {path} or {to}); anim.text(node, texts, {at, each});
    anim.preset(node, presetId, {at, duration, intensity, stagger}) with ids such as text:slam,
    motion:pan-left or saved:<id>, and for text basedOn, order, seed, unitAt (seconds) and caret;
    anim.stagger(nodes, recipe, {at, each}); anim.accent(nodes, kind, {at}) in a rest: underline, highlight,
    pulse, tick {to}, push, parallax or reveal.

    3D (see edit_3d and sdk.md): camera, light, scene3d, model(assetId), primitive(shape), the node options
    threeD, z, rotationX, rotationY, material and extrude, anim.cameraFlight, anim.orbit (settle: front),
    anim.rackFocus, anim.dollyZoom and turntable.

    edit(id, props) sets describe_properties keys on existing layers; what a person changed there is refused
    unless override is true, which only the person's request allows. safeArea is where anchored boxes sit
    and top-level text wraps; a vertical video defaults to tiktok.

    With recipe {name, values} the layers stay under a recipe layer that keeps the script: param(id,
    default, {label, min, max, step, kind, options}) declares a setting (number, text, color, boolean or
    enum) that the inspector shows and regenerate_recipe changes; settings without a value take their
    default.

    It returns each node's layer id (and the recipeId), the motion found (pops, flicker, restless moves, and
    dead air and the end card's hold by the limits of kind), layout problems and checks.`),
  schema: z.strictObject({
    ...scriptFields,
    source: scriptSourceSchema,
    safeArea: safeAreaSchema.optional(),
    recipe: z.strictObject({ name: trimmedText(80), values: optionalValues }).optional(),
    override: z.boolean().default(false),
    kind,
  }),
} satisfies ToolRecord

/**
 * Here source is optional, where run_script requires it, because the group already keeps a script.
 * Values and source are independent: values alone reruns the kept script with new settings, source
 * alone runs the revised script with the kept settings. safeArea, override and recipe are not keys
 * of this schema, so passing one fails parsing instead of being ignored. Node ids matter across
 * rebuilds: a beat whose id changes in the revised script counts as dropped and made anew.
 */
export const regenerateRecipe = {
  title: 'Rebuild a recipe group',
  effect: 'edit',
  description: prose(`
    Rebuilds one recipe group (made by run_script with recipe) with new setting values or a revised script,
    as one undo step. inspect_finishing on the recipe layer returns its script, settings and layers.
    Settings without a new value keep theirs, and without source the group keeps its script. Layers keep
    their ids and tracks. Properties that the person changed keep their values and animation, layers the
    person deleted stay deleted, and protected layers are left as they are. Nodes that the script no longer
    makes are removed (a beat dropped or given a new id, together with its composition), and new nodes are
    added on new tracks (a new beat on its sequence's track). The receipt lists what was created, updated,
    removed and left alone, and why. Its motion lines judge dead air and the end card by kind: the brief's
    kind, as verify_video takes it.`),
  schema: z.strictObject({
    ...scriptFields,
    recipeId: idSchema,
    values: optionalValues,
    source: scriptSourceSchema.optional(),
    kind,
  }),
} satisfies ToolRecord
