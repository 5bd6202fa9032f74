/*
 * Declares four pairs of tools for work on footage: motion tracks, stabilisation, the solved 3D
 * camera, and fixes such as reframing or depth effects. In each pair an editing tool takes a list
 * of operations and a reading tool reports the state that results. The editing schemas wrap their
 * lists with editArguments and take the shape of an operation from the operations module, while
 * the reading tools share one filter. Results build on each other: a motion track can steer
 * attached layers or a reframe, and stabilisation affects which tracked layers still fit the
 * picture.
 */
import { z } from 'zod'
import { editArguments } from '../fields'
import {
  cameraTrackOperationSchema,
  footageOperationSchema,
  motionTrackOperationSchema,
  stabilizationOperationSchema,
} from '../operations/footage'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { idList } from './shared-fields'

/**
 * Caps the list in the four editing tools: eight operations parse, nine are refused, and min(1)
 * refuses none at all. The descriptions spell out the number 8 as text and do not read this
 * constant, so changing it means changing those four sentences as well.
 */
const MAX_OPERATIONS = 8

/** Without clips every clip with a result is reported. */
const reportedClips = z.strictObject({ itemIds: idList(50).optional() })

/**
 * The operation shapes live in motionTrackOperationSchema; the text repeats their types and
 * defaults and has to be kept in step with it by hand. Coordinates come in two systems: points,
 * corners and boxes are source pixels, while offset is canvas pixels. The ways to end a follow
 * differ in what survives: bake leaves editable keyframes, remove with trackId leaves the
 * followers' keys, and remove with itemId drops that layer's keys. cornerPin works for planes
 * only, which is why a plane adds it to the default position channel.
 */
export const editMotionTracks = {
  title: 'Track motion',
  effect: 'edit',
  description: prose(`
    Tracks what moves in a video clip's picture and attaches layers to it, up to 8 operations as one undo
    step. All of it runs on this device and spends no credits. Each operation is also a command of its own,
    named here with its type.

    Tracking follows a region of clip itemId from fromFrame to toFrame (timeline frames, by default the
    whole clip) and keeps the track on the clip, named by label. Places are source pixels on the first frame
    tracked: inspect_assets gives the picture's size and read_source_frame shows it. A track ends where its
    region is lost, and the receipt says where.

    quobrix track point (point) follows a point, at {x, y} in source pixels on the first frame tracked.
    quobrix track plane (plane) follows four corners in source pixels, clockwise from the top left. quobrix
    track object (object) follows the object in box (source pixels), or without a box that of the clip's
    cut-out made by matte_box or matte_person. quobrix track face (face) and quobrix track hand (hand)
    follow the one in box (source pixels), or without a box the largest that Apple Vision finds in the
    desktop app on the Mac, with how it leans.

    quobrix attach (apply) attaches a layer of any kind (text, shape, code layer, image, caption) to a
    track: trackId, by default the newest on clipId, which may be left out when trackId is given. The
    channels of quobrix attach are position (every track), scale (object, face and hand), rotation (a face
    or hand found by Apple Vision, and a plane) and cornerPin (a plane); the default is position, plus
    cornerPin for a plane. In quobrix attach headLock follows position, scale and rotation together, for a
    hat, label or blur stuck to a head. In quobrix attach offset moves the layer in canvas pixels from the
    tracked place, and grows and turns with the subject when scale and rotation are followed; place puts the
    layer's box above, below, left or right of the tracked box, keepInFrame keeps it inside the title-safe
    area, and smoothing averages that many frames on each side. A follow made by quobrix attach is keyed on
    every frame and stays on the subject through trims, moves, splits and speed changes of the clip.

    blur_faces blurs each face track of a clip (trackIds, by default all of them) with an ellipse on its own
    track that blurs what lies behind it by size pixels and head-locks to its face. In the desktop app on
    the Mac blur_faces first finds every face of a clip without face tracks.

    quobrix track bake (bake) turns a layer's follow into plain keyframes that can be edited; detaching
    keeps the motion. quobrix track remove (remove) takes a track off its clips (trackId; the followers keep
    their keys) or ends a layer's follow and drops its keys (itemId).`),
  schema: editArguments({
    operations: z.array(motionTrackOperationSchema).min(1).max(MAX_OPERATIONS),
  }),
} satisfies ToolRecord

/**
 * Supplies the track ids that attach, blur_faces and remove take. itemIds may name clips or the
 * layers following them; the other reading tools here narrow by clips alone. An empty list fails
 * to parse, so leaving the key out is the way to ask for everything.
 */
export const listMotionTracks = {
  title: 'Read motion tracks',
  effect: 'read',
  description: prose(`
    Lists the motion tracks on clips (id, kind, label, tracked source frames, where they start and end on
    the timeline) and the layers following them, with their channels and offset. itemIds narrows the list to
    those clips and layers.`),
  schema: reportedClips,
} satisfies ToolRecord

/**
 * The measurement is made once for the whole clip, so a later stabilize call with another strength
 * or mode reuses it and changes only the correction. Order matters with tracking: layers attached
 * to the unstabilised picture would no longer fit once it is corrected, so such a clip is refused
 * and has to be stabilised before it is tracked. The defaults named in the text, strength 50 and
 * crop auto, are not set in this record and must match the place that applies them.
 */
export const editStabilization = {
  title: 'Stabilise clips',
  effect: 'edit',
  description: prose(`
    Stabilises video clips, up to 8 operations as one undo step. It runs on this device and spends no
    credits. Each operation is also a command of its own, named here with its type.

    quobrix stabilize clip (stabilize) measures the camera through the whole clip once (later calls only
    change the settings) and draws every frame through its correction, in preview and export alike. In
    quobrix stabilize clip strength (default 50) keeps the camera's own moves and removes the shake; 100
    smooths over a second. In quobrix stabilize clip mode locked holds the first frame's view still, like a
    tripod, instead of smooth; crop auto (the default) zooms in just enough to hide the moving edges, and
    none leaves them showing. The receipt gives the zoom. Trims, splits and copies of the clip keep the
    stabilisation. A clip that carries tracked or matchmoved layers is stabilised only when those layers
    were made on the stabilised picture.

    quobrix stabilize remove (remove) takes the stabilisation off.`),
  schema: editArguments({
    operations: z.array(stabilizationOperationSchema).min(1).max(MAX_OPERATIONS),
  }),
} satisfies ToolRecord

/**
 * Gives the settings together with the shake before and after, so the effect of a strength can be
 * judged from numbers. The shake is in source pixels per frame, so values from clips of different
 * resolution do not compare directly.
 */
export const readStabilization = {
  title: 'Read stabilisation',
  effect: 'read',
  description: prose(`
    Reports the stabilised video clips: strength, mode, crop, the zoom needed to hide the edges, the
    measured source frames and the measured camera shake (mean movement from frame to frame before and
    after, in source pixels). itemIds narrows the report to those clips.`),
  schema: reportedClips,
} satisfies ToolRecord

/**
 * The operations depend on one another: ground and camera need a solve, and text needs a ground,
 * laying the camera itself when there is none. A camera layer is laid again when the solve or
 * ground changes, but removing the solve leaves an already laid camera with its keys. The solve
 * uses the clip without its stabilisation, so its points refer to the original picture.
 * focalLength means little without the right filmSize: 50 mm on the default 36 is a different
 * angle of view from 50 mm on 24.
 */
export const editCameraTrack = {
  title: 'Solve 3D camera',
  effect: 'edit',
  description: prose(`
    Solves a video clip's 3D camera and places 3D layers that stay put on the footage (matchmove), up to 8
    operations as one undo step. It runs on this device and spends no credits. Each operation is also a
    command of its own, named here with its type.

    quobrix track camera solve (solve) tracks features through the whole clip and solves the camera's path
    and lens; give focalLength in mm when it is known, with filmSize in mm (default 36), otherwise it is
    found. For quobrix track camera solve the camera has to travel, not only turn, and the receipt gives the
    reprojection error in pixels (under about 1 is a good solve). A camera is solved on the clip without its
    stabilisation.

    quobrix track camera ground (ground) chooses the floor: the plane of the solved points inside box
    (source pixels) at atFrame, by default the clip's first frame, or without a box the plane on which most
    points lie; scale multiplies the scene's size. quobrix track camera lay (camera) lays a camera layer
    from the solve, with a key on every frame, laid again when the solve or the ground changes.

    quobrix track camera text (text) lays a 3D text flat on the ground, its top away from the camera, and
    lays the camera first when there is none. The x of quobrix track camera text is across and its z away
    from the camera, in scene pixels from the ground's origin, which shows at the middle of the picture, or
    of the box. Any 3D layer placed on that ground (y 0 from the canvas centre, orientation X 90) stays on
    it.

    quobrix track camera remove (remove) drops the solve; a camera already laid keeps its keys.`),
  schema: editArguments({
    operations: z.array(cameraTrackOperationSchema).min(1).max(MAX_OPERATIONS),
  }),
} satisfies ToolRecord

/**
 * Millimetres are given on a 36 mm film whatever filmSize the solve was told. A lens entered as 50
 * mm on a 24 mm film therefore corresponds to 75 mm here (50 / 24 × 36), which is the same angle
 * of view and not a changed solve.
 */
export const readCameraTrack = {
  title: 'Read 3D camera solves',
  effect: 'read',
  description: prose(`
    Reports the clips with a solved camera: reprojection error, focal length in source pixels and in
    millimetres on a 36 mm film, the solved source frames, the ground (its frame and scale) and the camera
    layer laid from it. itemIds narrows the report to those clips.`),
  schema: reportedClips,
} satisfies ToolRecord

/**
 * One list can mix unrelated fixes, and the same word may change unit between them. A box is in
 * source pixels for reframe but in shares of the picture for erase_object, and amount of set_depth
 * is pixels for blur but 0 to 1 for fog and matte. With the blur defaults, range 0.2 around focus
 * 1, depths from 0.8 to 1 stay sharp. As a reframe example, a 1920×1080 shot covering a 1080×1920
 * canvas is scaled by about 1.78 to 3413 wide, so its position can move about 1167 pixels either
 * way before an edge shows.
 */
export const editFootage = {
  title: 'Fix footage',
  effect: 'edit',
  description: prose(`
    Fixes footage on clips: reframing, cursor zooms, eye contact, object removal and depth effects, up to 8
    operations as one undo step. All of it runs on this device and spends no credits.

    Each operation is also a command of its own; where its type differs from the command, it stands in
    parentheses.

    quobrix reframe clip (reframe) fits a video or image clip to the canvas it plays on when the shapes
    differ (a 16:9 shot on a 9:16 canvas): its picture covers the canvas, and position keys move it so that
    the subject stays in the middle, calmly (smoothing, default 0.5) and never past the picture's edge. For
    quobrix reframe clip subject face uses Apple Vision in the desktop app on the Mac; elsewhere give a box.
    For quobrix reframe clip subject object tracks the object in box (source pixels on the clip's first
    frame), track uses a motion track on the clip (trackId) and center keeps the middle; zoom tightens past
    just covering. The keys of quobrix reframe clip are ordinary keyframes.

    reframe_timeline gives the open timeline another shape, aspect 9:16, 1:1, 4:5 or 16:9: the canvas keeps
    its long side and every sequence tab follows. With reframe_timeline layers are laid out again and every
    video and image clip on this timeline is reframed. reframe_timeline changes the project itself:
    duplicate the project first when the earlier shape is to stay available, as quobrix engine checkout
    does with a project file.

    follow_cursor is for a screen recording: it finds the cursor and its clicks and keys zooms (zoom,
    default 2) that ease in as each click lands, follow the cursor, and ease out after hold seconds of quiet
    (default 1.5). The receipt of follow_cursor gives the clicks and zooms.

    eye_contact turns a talking head's gaze to the lens: Apple Vision finds the eyes once (desktop app on
    the Mac), then each pupil moves toward the middle of the eye's opening by strength (default 80). In
    eye_contact lift nudges the gaze up (positive) or down; a later call only changes the settings.

    erase_object removes the clip's matted object and fills its place from the frames around it (first the
    background that the object reveals, then the surroundings of what it never leaves), drawn in preview and
    export alike. With box, two opposite corners as shares of the picture at atFrame, erase_object picks the
    object with SAM 2.1 first; otherwise it uses the clip's matte (matte_box picks one). The matte and the
    fill of erase_object are worked out in the background, and read_footage follows them. It works best on a
    still or stabilised camera. quobrix footage remove (remove) takes eye contact or an erased object off
    again, whichever fix names.

    set_depth gives a video clip an effect from its own depth, estimated on this device by Depth Anything V2
    in the background (the first use downloads 50 MB). Depths of set_depth run from 0 (farthest) to 1
    (nearest). In set_depth mode blur is depth of field: sharp within range of focus (defaults 0.2 and 1)
    and blurred beyond, up to amount pixels (default 24). In set_depth mode fog fades into color (default
    #c8d2dc) from focus farther, over range, up to amount 0 to 1. In set_depth mode matte keeps only the
    depths within range of focus, with edges soft over amount 0 to 1; invert keeps the rest instead.
    Settings not given to set_depth keep the clip's own. remove_depth takes the depth effect off.

    For video denoise, upscaling and frame interpolation use add_effect gpu-video-denoise, add_effect
    gpu-upscale and set_frame_blending with mode interpolate.`),
  schema: editArguments({
    operations: z.array(footageOperationSchema).min(1).max(MAX_OPERATIONS),
  }),
} satisfies ToolRecord

/**
 * Mattes, fills and depth maps are worked out in the background after edit_footage, so this is
 * where a caller sees whether they are ready; the edit alone does not show that. Reframes and
 * cursor zooms are absent from the report because they end up as keys on the clip.
 */
export const readFootage = {
  title: 'Read footage fixes',
  effect: 'read',
  description: prose(`
    Reports the clips with eye contact (strength, lift, the frames where eyes were found), erased objects
    (where their matte and fill stand, and how much of the object the frames themselves filled) and depth
    effects (settings, and where the depth map stands). itemIds narrows the report to those clips.`),
  schema: reportedClips,
} satisfies ToolRecord
