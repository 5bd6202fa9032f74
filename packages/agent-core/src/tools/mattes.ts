/*
 * Declares the tool records with which an agent mattes people or objects in video clips, sets how
 * layers sit around them, and finds faces and poses to aim at. Each record pairs a description
 * with a zod schema for the arguments; no matte is computed here. The matting edits start
 * background work, so the usual path is an edit followed by readMatteStatus, and
 * readMatteCandidates comes before a refineMatte call that passes a candidate index. The
 * descriptions mention other tools by snake_case names in plain strings, which the compiler does
 * not check, so a renamed tool needs its mentions changed by hand.
 */
import { z } from 'zod'
import { editArguments, idSchema, pictureSchema } from '../fields'
import { flag, optionalFrame, optionalId, optionalShare } from '../operations/shared-fields'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { idList } from './shared-fields'

/**
 * One list schema serves the clip tools and the layer tools below, so a change to its argument of
 * 20 reaches them together. readMatteStatus wraps it as optional, the others require it.
 */
const itemIds = idList(20)
/**
 * Fractions pass, because there is no integer check. An absent value stays undefined, so whoever
 * runs the tool can tell it from an explicit 0.
 */
const edgePixels = z.number().min(0).max(500).optional()

/**
 * cutOut defaults to false here, while liftSubject and matteBox default to true: a call with
 * itemIds alone leaves the background in the picture.
 */
export const mattePerson = {
  title: 'Matte people',
  effect: 'edit',
  description: prose(`
    Gives video clips a person matte, as one undo step. Apple Vision works out every person in the shot, on
    the Mac, in the background; read_matte_status follows it. cutOut true draws only the people, as a
    cut-out over another background. cutOut false keeps the shot whole, for layers placed behind the people
    with place_behind_subject. Desktop app only.`),
  schema: editArguments({
    itemIds,
    cutOut: z.boolean().default(false),
  }),
} satisfies ToolRecord

/**
 * The point and the boxes of readFaces share one space, so a face box [0.4, 0.2, 0.1, 0.2] has its
 * centre at x 0.45 and y 0.3, which can be passed on as it is. The schema checks the numbers only;
 * whether a subject is there is known after the background work.
 */
export const liftSubject = {
  title: 'Lift subject',
  effect: 'edit',
  description: prose(`
    Lifts the subject under a point of a video clip, as one undo step, the way tapping a subject lifts it in
    the system's photo viewer. x and y are shares of the clip's picture from its top left (read_faces gives
    faces in the same space), at a timeline frame of the clip, by default its first. Apple Vision follows
    the subject through the clip, on the Mac, in the background. cutOut (the default) draws only the
    subject. When nothing stands out at the point, it is refused later, in read_matte_status. Desktop app
    only.`),
  schema: editArguments({
    itemId: idSchema,
    x: pictureSchema,
    y: pictureSchema,
    atFrame: optionalFrame,
    cutOut: z.boolean().default(true),
  }),
} satisfies ToolRecord

/**
 * The arguments carry no kind of matte, so a list that mixes person mattes and lifted subjects
 * needs no sorting first.
 */
export const removeMatte = {
  title: 'Remove matte',
  effect: 'edit',
  description: prose(`
    Takes the person matte or lifted subject away from video clips, so that the whole shot draws again, as
    one undo step. Layers placed behind their subject come out from behind it.`),
  schema: editArguments({ itemIds }),
} satisfies ToolRecord

/**
 * subjectId is nullable but not optional. Bringing layers out again takes an explicit null, and a
 * call that forgets the key is refused instead of being read as that request.
 */
export const placeBehindSubject = {
  title: 'Place behind subject',
  effect: 'edit',
  description: prose(`
    Puts layers (captions, titles, code layers, shapes) behind the subject of the video clip under them, as
    one undo step. Each shows only where the subject is not, so the speaker stands in front of the words. It
    is occlude_layers with mode behind. The clip gets a person matte when it has none; for something other
    than people, use lift_subject or matte_box first. subjectId null brings the layers out from behind.
    Until the matte is worked out the layers show whole. Person mattes need the desktop app on the Mac;
    object mattes made with matte_box work in the web app too.`),
  schema: editArguments({ itemIds, subjectId: idSchema.nullable() }),
} satisfies ToolRecord

/**
 * Only mode is required beside the layers. The settings for single modes are optional and not tied
 * to their mode by the schema, and no defaults are filled in: an absent part arrives as undefined,
 * and the lower default named in the text is left to the code that runs the tool. expand has its
 * own range because it can go below zero, which edgePixels refuses.
 */
export const occludeLayers = {
  title: 'Occlude layers',
  effect: 'edit',
  description: prose(`
    Sets how a subject in the shot occludes layers of any kind (captions, titles, code layers, shapes,
    images, video, groups and compositions), as one undo step. Mode behind hides the layer where the subject
    is (words behind the speaker), and inside shows it only over the subject. Mode around shows it only in a
    halo width pixels wide around the subject (an outline or glow), and front does not occlude it. Mode
    partial hides it behind one part of the subject: part lower (the default) is the part below a horizontal
    split at split, a share of the frame's height from the top, so that words sit behind the shoulders and
    over the head; upper is the part above. splitFeather, a share of the height, softens the split;
    read_faces tells where heads are, for placing it. expand grows the subject in pixels (a negative value
    shrinks it) and feather softens its edge in pixels. sourceId names the video clip whose subject
    occludes, followed through its cuts. Left out, at each frame the topmost clip under the layer that has a
    subject matte occludes it, so captions over several shots follow each speaker. The clip named, or the
    topmost clip under a layer when none under it has a matte, gets a person matte. Until the matte is
    worked out the layers show whole. Person mattes need the desktop app on the Mac; object mattes made with
    matte_box work in the web app too.`),
  schema: editArguments({
    itemIds,
    mode: z.enum(['front', 'behind', 'inside', 'around', 'partial']),
    sourceId: optionalId,
    feather: edgePixels,
    expand: z.number().min(-500).max(500).optional(),
    width: edgePixels,
    split: optionalShare,
    part: z.enum(['lower', 'upper']).optional(),
    splitFeather: optionalShare,
  }),
} satisfies ToolRecord

/**
 * The box holds two corners, unlike the [x, y, width, height] of readFaces: a face at [0.4, 0.2,
 * 0.1, 0.2] becomes [0.4, 0.2, 0.5, 0.4] here. On a 1920 by 1080 picture, [0.25, 0.5, 0.75, 0.9]
 * spans 480 to 1440 across and 540 to 972 down. The tuple fixes the count at four numbers but does
 * not compare the corners.
 */
export const matteBox = {
  title: 'Matte object by box',
  effect: 'edit',
  description: prose(`
    Picks an object in a video clip with a box, as if dragging one around it, as one undo step. box is [x0,
    y0, x1, y1], two opposite corners as shares of the clip's picture from its top left, on a timeline frame
    of the clip, by default its first. SAM 2.1 runs on this device (desktop app on the Mac and web app; the
    first use downloads its 83 MB model) and follows the object through the whole clip, forward and back
    from that frame, in the background; read_matte_status follows it. cutOut (the default) draws only the
    object; false keeps the shot whole for layers placed behind it with place_behind_subject. The box
    replaces the clip's matte.`),
  schema: editArguments({
    itemId: idSchema,
    box: z.tuple([pictureSchema, pictureSchema, pictureSchema, pictureSchema]),
    atFrame: optionalFrame,
    cutOut: z.boolean().default(true),
  }),
} satisfies ToolRecord

/**
 * A candidate index has meaning only for the click that produced it, so refineMatte should get the
 * same x, y and atFrame along with the index. This read changes nothing by itself.
 */
export const readMatteCandidates = {
  title: 'Matte candidates',
  effect: 'read',
  description: prose(`
    Reads the masks that SAM 2.1 offers for a click on a video clip, best first: typically the part clicked,
    the object, and the whole around it. x and y are shares of the picture, on a timeline frame of the clip,
    by default its first. Each mask comes with its candidate index, the model's score, its box [x0, y0, x1,
    y1] and the share of the picture that it covers. Apply one with refine_matte (x, y and candidate). It
    runs on this device, in the desktop app on the Mac and in the web app.`),
  schema: z.strictObject({
    itemId: idSchema,
    x: pictureSchema,
    y: pictureSchema,
    atFrame: optionalFrame,
  }),
} satisfies ToolRecord

/**
 * The click, the strokes and cutOut can each be left out, so a call may only brush or only switch
 * the cut-out. An absent strokes list becomes an empty one, which adds nothing to those already
 * there. One call carries at most 20 strokes of 200 points, 4000 points in all. The default radius
 * of 0.03 is 57.6 pixels on a picture 1920 wide.
 */
export const refineMatte = {
  title: 'Refine matte',
  effect: 'edit',
  description: prose(`
    Corrects an object matte on the frame it was picked on, as one undo step. x, y and candidate pick one of
    the masks of read_matte_candidates, which makes the clip's matte an object matte if it is not one.
    strokes [{mode: add or subtract, radius, points: [[x, y]]}] brush the mask, in shares of the picture
    (radius of its width). They are added to the strokes already there; clearStrokes starts again. SAM 2.1
    follows the corrected mask through the clip again, on this device, in the background. cutOut sets
    whether only the object is drawn.`),
  schema: editArguments({
    itemId: idSchema,
    x: optionalShare,
    y: optionalShare,
    candidate: z.int().min(0).max(3).optional(),
    atFrame: optionalFrame,
    strokes: z
      .array(
        z.strictObject({
          mode: z.enum(['add', 'subtract']),
          /** A share of the picture's width. */
          radius: z.number().min(0.002).max(0.5).default(0.03),
          points: z
            .array(z.tuple([pictureSchema, pictureSchema]))
            .min(1)
            .max(200),
        }),
      )
      .max(20)
      .default([]),
    clearStrokes: z.boolean().default(false),
    cutOut: flag,
  }),
} satisfies ToolRecord

/**
 * A refusal or failure of the background work shows up here and not in the reply to the edit that
 * started it, so a caller reads this before relying on a matte.
 */
export const readMatteStatus = {
  title: 'Matte status',
  effect: 'read',
  description: prose(`
    Tells where the mattes of video clips stand, for all matted clips or for itemIds. It gives the kind
    (person matte, lifted subject or object matte), whether it cuts out, and whether it is ready, working
    (with progress), failed (with the reason) or unavailable (the web app has no Apple Vision). For object
    mattes it gives the frames per second at which they are worked out. It also names the layers placed
    behind each subject.`),
  schema: z.strictObject({ itemIds: itemIds.optional() }),
} satisfies ToolRecord

/** Samples a second of the clip. */
const sampleFps = z.number().min(0.25).max(30).default(1)

/**
 * A plain object of schemas, spread into the strict objects of readFaces and readPose so that both
 * page alike. At the default rate of 1 a page of 30 samples covers 30 seconds. Keep sampleFps the
 * same from page to page: sample 30 lies near second 30 at a rate of 1, but near second 15 at a
 * rate of 2.
 */
const samplePage = {
  offset: z.int().min(0).default(0),
  limit: z.int().min(1).max(120).default(30),
}

/**
 * At the lowest sampleFps, 0.25, samples lie 4 seconds apart, so a face seen for less than that
 * can fall between two of them.
 */
export const readFaces = {
  title: 'Find faces',
  effect: 'read',
  description: prose(`
    Reads the faces in a video clip that Apple Vision finds, on the Mac (desktop app only). The first read
    of a clip takes a few seconds; later reads come from the workspace. It gives sampleFps samples a second,
    each with its timeline frame and each face's box [x, y, width, height] as shares of the picture from its
    top left, and with landmarks the eyes, brows, nose, lips and outline as points. It pages with offset and
    limit.`),
  schema: z.strictObject({
    itemId: idSchema,
    sampleFps,
    landmarks: z.boolean().default(false),
    ...samplePage,
  }),
} satisfies ToolRecord

/**
 * hands switches the read from body joints to hand joints, so getting both takes two calls.
 */
export const readPose = {
  title: 'Find poses',
  effect: 'read',
  description: prose(`
    Reads the body poses in a video clip, or with hands the joints of the hands (each left or right), that
    Apple Vision finds, on the Mac (desktop app only). It gives sampleFps samples a second, each with its
    timeline frame and every joint as [x, y, confidence], with x and y as shares of the picture from its top
    left. It pages with offset and limit.`),
  schema: z.strictObject({
    itemId: idSchema,
    hands: z.boolean().default(false),
    sampleFps,
    ...samplePage,
  }),
} satisfies ToolRecord
