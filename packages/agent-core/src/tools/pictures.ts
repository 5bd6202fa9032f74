/*
 * Declares the tools that look at or measure the picture: source and timeline frames, contact
 * sheets, filmstrips, single layers, layout, scopes, a comparison with a reference, and the final
 * check of a video. Records with the effect 'visual' return pictures, and those with 'read' return
 * text or numbers. Each holds a description and a zod schema, and no rendering happens here. Work
 * usually goes from a wide, cheap look to a single frame or a measurement, then to an edit, and
 * ends with verifyVideo. The small schemas at the top are shared, so a changed bound reaches
 * several tools.
 */
import { z } from 'zod'
import {
  colorSchema,
  editArguments,
  frameSchema,
  idSchema,
  revisionSchema,
  safeAreaSchema,
  videoKindSchema,
} from '../fields'
import { optionalId } from '../operations/shared-fields'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { frameRangeSchema, idList } from './shared-fields'

/**
 * Seconds within the media itself, not timeline frames; fractions pass. Zero has to stay valid,
 * since readSourceFrame uses it for still images.
 */
const sourceTime = z.number().min(0).max(100_000_000)
/** The long edge of the returned picture, in pixels. */
const maxSize = z.int().min(128).max(1024).default(768)
/**
 * Absent stays undefined instead of taking a default, because the area to use then depends on the
 * shape of the video, which a schema cannot see. inspectLayout and verifyVideo share it, so one
 * value means the same in both.
 */
const safeArea = safeAreaSchema.optional()

/**
 * atSeconds is required for images as well, because the schema sees only an id and cannot tell a
 * still from a video. With the default maxSize of 768, a 1920 by 1080 frame comes back as 768 by
 * 432.
 */
export const readSourceFrame = {
  title: 'Read source frame',
  effect: 'visual',
  description: prose(`
    Looks at one frame of a project video at a source time in seconds, or at an image with atSeconds 0, and
    returns the picture. maxSize is its long edge in pixels.`),
  schema: z.strictObject({
    assetId: idSchema,
    atSeconds: sourceTime,
    expectedRevision: revisionSchema,
    maxSize,
  }),
} satisfies ToolRecord

/**
 * The position is a timeline frame and not a time in seconds, unlike readSourceFrame. maxSize
 * binds the longer side whichever it is, so a 1080 by 1920 frame comes back as 432 by 768 by
 * default.
 */
export const readTimelineFrame = {
  title: 'Read timeline frame',
  effect: 'visual',
  description: prose(`
    Looks at the rendered timeline at a frame, with every layer and caption, drawn by the export renderer,
    and returns the picture. maxSize is its long edge in pixels.`),
  schema: z.strictObject({ frame: frameSchema, expectedRevision: revisionSchema, maxSize }),
} satisfies ToolRecord

/**
 * The type field picks one strict branch, so keys of another branch are refused: a timeline target
 * with an assetId does not parse. Both lists need at least two entries, and a single picture goes
 * through readSourceFrame or readTimelineFrame. The shots branch takes no times, since they come
 * from the shots that understandMedia logged earlier. There is no maxSize here, and the strict
 * object refuses one.
 */
export const readContactSheet = {
  title: 'Read contact sheet',
  effect: 'visual',
  description: prose(`
    Looks at 2 to 6 source times or timeline frames at once, as one labelled picture, or at every shot of a
    video. The target is {type: source, assetId, timesSeconds}, {type: timeline, frames} or {type: shots,
    assetId}. Shots shows one small frame per shot, labelled by shot number, of a video that
    understand_media has understood. A sheet gives an overview; fine detail needs a single frame.`),
  schema: z.strictObject({
    target: z.discriminatedUnion('type', [
      z.strictObject({
        type: z.literal('source'),
        assetId: idSchema,
        timesSeconds: z.array(sourceTime).min(2).max(6),
      }),
      z.strictObject({ type: z.literal('timeline'), frames: z.array(frameSchema).min(2).max(6) }),
      z.strictObject({ type: z.literal('shots'), assetId: idSchema }),
    ]),
    expectedRevision: revisionSchema,
  }),
} satisfies ToolRecord

/**
 * The reading-time rule, worked through: nine words need 1 + 9 / 3 = 4 seconds, which is 120
 * frames at 30 a second. Two words need 0.6 seconds, and one word gets the floor of 0.5, since 0.3
 * is below it. For word_gap, text of 60 pixels needs 9 pixels between words. report defaults to
 * false and contrast to true, so a bare call returns positions without the problem list, and a
 * report includes the rendered measurements unless contrast is turned off.
 */
export const inspectLayout = {
  title: 'Inspect frame layout',
  effect: 'read',
  description: prose(`
    Reads where the visible items sit at a timeline frame: canvas coordinates, rotated bounds, and whether
    each is clipped. itemIds reads only those, by their exact ids on the active timeline. No pixels are
    shared, and most fixes need no screenshot. With report it also returns a text layout report, one line
    per problem, each with a code, the item id, a message and a category: composition, typography or colour.

    Composition: off_screen and cut_off (an item outside the frame, or partly cut off by it);
    outside_safe_area (outside safeArea, a title or action area or a platform's; a vertical video uses
    tiktok when it is absent); overlap; occluded (90 % covered by solid layers above); top_heavy (in a
    square or vertical frame, content centred well above the safe area's optical centre with its lower band
    empty); unbalanced (a warning: in a wide frame, content in a strip well off the optical centre with 40 %
    of the safe height empty beyond it; footage or a photo behind it exempts it).

    Text: text_overflow, text_cut and broken_word (text that overflows its box, is cut, or breaks inside a
    word); small_text; short_reading_time (shown for less than 1 s plus one second for every 3 words; for up
    to three words, 0.3 s a word with 0.5 s at least); low_contrast; text_widow (a title whose last line is
    one word that the wrapping left alone, not a line break that the copy set; wrap balance fixes it);
    text_rewrap (a line count that changes while the text animates); too_many_families (more than 2 font
    families on screen); word_gap (words set as separate layers on one line, closer than 0.15 em, so that
    they read as one word).

    Measured from local renders, unless contrast is false: low_contrast (text against what is really behind
    it), text_paint_overflow (letters that, rendered alone, paint more than 2 px past the text's layout box)
    and invisible (an item whose removal changes nothing in the picture).

    3D layers, measured through the active camera: behind_camera, and near_clipped (cut by its near plane).

    Motion over the whole timeline: hard_cut, pops_in, pops_out, opacity_snap, text_reflow, dead_air,
    long_final_hold, restless_motion, settle_oscillation, background_only, flash and many_tracks.`),
  schema: z.strictObject({
    frame: frameSchema,
    expectedRevision: revisionSchema,
    itemIds: idList(100).optional(),
    report: z.boolean().default(false),
    safeArea,
    contrast: z.boolean().default(true),
  }),
} satisfies ToolRecord

/**
 * The brief is optional as a whole and in each field, and its kind moves limits: at 30 frames a
 * second, dead air starts after 75 still frames in a promo but after 120 in other videos. An empty
 * colors list is refused, so leave the key out when there are none. A waiver's code is free text
 * of up to 60 characters, which the schema does not compare with the known codes. Its reason is
 * trimmed before its length is measured, so three spaces count as zero characters and fail.
 */
export const verifyVideo = {
  title: 'Verify the video',
  effect: 'read',
  description: prose(`
    Runs every automated quality check on the active timeline and returns one compact report. It is required
    before you call any video finished; put its summary line into your final message. Each finding
    is one problem, a "fail" or a "warn", with the frames and drawing parts at which it repeats and the layer
    ids. Fix every failure and verify again. A failure that you keep goes into waivers
    {code, itemId, reason}; tell the person why. Small frames are rendered locally and no pixels are shared.

    Layout and typography, at each beat at rest and at each move in mid-flight: cut-off text, the safe area
    (safeArea works as in inspect_layout), overlap, small, short-lived or low-contrast text, and everything
    else that the report of inspect_layout measures.

    Motion: hard cuts, pops, flicker and text reflow; restless_motion (a loop, float or wobble, a move still
    going when its layer leaves, several layers drifting at once, or three moving different ways) and
    settle_oscillation (more than one overshoot as something lands), both of which fail a promo or a social
    video.

    Rendered frames: dead_air (the whole picture unchanged, with no sound starting, for more than 2.5 s in a
    promo or social video and more than 4 s otherwise) and long_final_hold (an end card held more than 3 s),
    where unchanged means less than 0.05 grey levels from one frame to the next; and empty, black-ended or
    flashing frames. Pacing: an end card held between 1.5 and 3 s.

    Sound: sound past the picture, clip gains, missing sound on a promo; where it can be measured, the mix,
    clicks outside the attacks of placed sound effects, and hits against their landings or a cursor's press.
    The mix is judged at the loudness that export_project delivers for the brief's kind (the project's
    setting, else web for an explainer or other video, social for a promo or social post), so give
    export_project the same kind.

    Brand: colours against brief.colors, and raster logos. Technical: the length against
    brief.durationSeconds, and upscaled media.

    Code layers, each scene's source: a date read from the clock, network fetches, a transform that the
    page's styles or another tween also write, tweens on layout properties, fonts used but not loaded, media
    that does not resolve, and video or audio sound that a code layer never plays.

    Editability: generic layer names, one track per layer, and counted numbers fixed outside a recipe group.`),
  schema: editArguments({
    brief: z
      .strictObject({
        durationSeconds: z.number().min(0.1).max(7200).optional(),
        kind: videoKindSchema.optional(),
        colors: z.array(colorSchema).min(1).max(12).optional(),
      })
      .optional(),
    safeArea,
    waivers: z
      .array(
        z.strictObject({
          code: z.string().trim().min(1).max(60),
          itemId: optionalId,
          reason: z.string().trim().min(3).max(200),
        }),
      )
      .max(20)
      .optional(),
  }),
} satisfies ToolRecord

/**
 * To compare numbers before and after a grade, read the same frame both times, or a change of
 * content will look like a change of exposure or balance. Equal channel means suggest no cast,
 * while a red mean well above the other two suggests a warm or red one. Scenes with one strong
 * colour also pull the means apart, so weigh the shot itself too.
 */
export const readScopes = {
  title: 'Read scopes',
  effect: 'read',
  description: prose(`
    Reads a timeline frame's scopes as numbers, without sharing any pixels. It gives the luma percentiles
    (minimum, 2nd, 25th, median, 75th, 98th and maximum, as % of full scale: the waveform's spread), the
    share of crushed blacks and of clipped channels, each channel's mean (a colour cast shows as one channel
    standing apart), the saturation (the vectorscope distance as % of its 100% ring) and the colour bar
    toward which any cast leans. The numbers are BT.709 luma of display values, as the editor's scopes draw
    them. Read them before and after a grade, to judge exposure, contrast and balance by numbers rather than
    by eye.`),
  schema: z.strictObject({ frame: frameSchema, expectedRevision: revisionSchema }),
} satisfies ToolRecord

/**
 * The two kinds of reference differ in where the picture lies: an asset is fitted to the whole
 * canvas, while a layer is compared in the area where it is drawn. A reference layer has to stay
 * out of the render, or it would be part of the very picture that is judged against it. The
 * branches are strict, so an asset takes assetId and a layer takes itemId, never both. Leaving out
 * itemIds widens the scoring to the visible layers.
 */
export const compareReference = {
  title: 'Compare with a reference',
  effect: 'read',
  description: prose(`
    Compares a timeline frame with a reference picture, such as a screenshot that a scene rebuilds, as a
    text report. It lists each layer that differs, worst first, with its mean ΔE, its share of differing
    pixels, the canvas pixels by which to move or resize it, and the reference's colours against its own;
    then the layers that match, and the differences that no layer covers (missing content). The reference is
    {type: asset, assetId}, a library image fitted to the canvas, or {type: layer, itemId}, an image layer
    (a plate, or a reference guide made by a scene script) compared where that layer draws it and left out
    of the render. itemIds scores only those layers; by default every visible one at the frame, at most 50.
    Fix layers by id with edit_properties and compare again. Guide tracks never render. It renders locally
    and shares no pixels.`),
  schema: z.strictObject({
    frame: frameSchema,
    expectedRevision: revisionSchema,
    reference: z.discriminatedUnion('type', [
      z.strictObject({ type: z.literal('asset'), assetId: idSchema }),
      z.strictObject({ type: z.literal('layer'), itemId: idSchema }),
    ]),
    itemIds: idList(50).optional(),
  }),
} satisfies ToolRecord

/**
 * Two refinements guard what the field types cannot express. The first refuses frames together
 * with range, but lets both be absent, which means the whole timeline. The second needs toFrame
 * above fromFrame, because the end is excluded: 30 to 30 would hold no frame, 30 to 31 holds one.
 * Each gives a path, so the error points at the field to change. count has a default and is
 * therefore set even beside frames, which is why no check can ask whether it was given. A range of
 * 240 frames with the default count gives a cell about every 20 frames.
 */
export const readFilmstrip = {
  title: 'Read filmstrip',
  effect: 'visual',
  description: prose(`
    Looks at up to 48 timeline frames as one labelled grid, with the cell number, the frame and the seconds
    under each cell: far cheaper than separate frames. Give frames, or a range (toFrame excluded) and a
    count to sample evenly. Without either the range is the whole timeline, and a toFrame one past the
    timeline's end stops at the end. cellSize sets the long edge of each cell in pixels. Use the strip to
    check motion, timing and continuity; fine detail needs a single frame.`),
  schema: editArguments({
    frames: z.array(frameSchema).min(2).max(48).optional(),
    range: frameRangeSchema.optional(),
    count: z.int().min(2).max(48).default(12),
    cellSize: z.int().min(96).max(768).default(384),
  })
    .refine(({ frames, range }) => frames === undefined || range === undefined, {
      path: ['range'],
      message: 'Give frames or range, not both.',
    })
    .refine(({ range }) => !range || range.toFrame > range.fromFrame, {
      path: ['range', 'toFrame'],
      message: 'range.toFrame must be after range.fromFrame.',
    }),
} satisfies ToolRecord

/**
 * itemIds is required here, while compareReference can fall back on the visible layers. The bounds
 * let a caller place things by numbers: on a 1920 by 1080 canvas, left 860, top 500, width 300 and
 * height 100 put the centre at 1010, 550, which is 50 right of and 10 below the canvas centre.
 * Check for null bounds before such sums, since a layer can be hidden or empty at the frame.
 */
export const readLayerRender = {
  title: 'Render layers alone',
  effect: 'visual',
  description: prose(`
    Renders only the given layers at a frame on a transparent background, the way export draws them.
    Parents, links and expressions still apply, and a group or controller brings the layers attached to it.
    It returns a PNG cropped to what is drawn plus padding, and the measured pixel bounds in canvas
    coordinates (left, top, width, height, and the centre's offset from the canvas centre); the bounds are
    null when nothing is drawn. maxSize is the long edge of the picture in pixels.`),
  schema: editArguments({
    itemIds: idList(50),
    frame: frameSchema,
    maxSize,
    padding: z.int().min(0).max(200).default(16),
  }),
} satisfies ToolRecord
