/*
 * Declares the tools that read the project, organise its library and plan, bring in media and
 * fonts, and index or search what the media shows and says. Media usually enters through
 * importAssets or importFolder, is indexed by analyzeMedia or logged by understandMedia, and is
 * then found by the observation tools, whose hits point back to source times. Each record is a
 * description with a zod schema, and the work is done elsewhere. Rules that span several fields,
 * such as one import source at a time, sit in refinements, which run after the defaults are filled
 * in. Several field schemas are shared between records.
 */
import { z } from 'zod'
import { editArguments, idSchema, optionalRevision, versionSchema, webLinkSchema } from '../fields'
import { graphicResourceNameSchema } from '../graphics/records'
import { organizationOperationSchema } from '../operations/library'
import { flag, MAX_BATCH_OPERATIONS, trimmedText } from '../operations/shared-fields'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { idList, noArguments, pageOffset } from './shared-fields'

/**
 * The default makes this a real boolean after parsing. analyzeMedia compares it with another
 * boolean, and an undefined here would let a call with neither option through that check.
 */
const resume = z.boolean().default(false)

/**
 * The presence of plan chooses what is read: an empty call reads the project, while an empty plan
 * object already asks for the current plan. Versions count from 1, so 0 is refused and cannot
 * stand for the latest; leave version out for that.
 */
export const readProject = {
  title: 'Read project',
  effect: 'read',
  description: prose(`
    Reads the project: canvas, frame rate, revision, tracks, clips, markers, selection, playhead and media
    context. Every turn already begins with this read, so read again only after changes. The receipt's data
    also carries the studio's capabilityManifest. With plan (quobrix plan read), it reads the project's plan
    instead: the brief (frame and pacing follow from the platform); each scene with its span in seconds
    (worked out from its words at the pacing), its words, its credits and its build state; the voice, music,
    references, assets, alternatives and outlines. With them quobrix plan read gives the person's open
    comments on phrases, each with its quoted phrase and where that phrase now stands, or marked detached
    once the phrase was rewritten. The totals of quobrix plan read are the length against the target and the
    credits that the plan's steps will use, with a count of the steps that carry no credit estimate. For
    quobrix plan read, version is an earlier version of the plan, by default the current one, and versions
    lists them all.`),
  schema: z.strictObject({
    plan: z.strictObject({ version: z.int().min(1).optional(), versions: flag }).optional(),
  }),
} satisfies ToolRecord

/**
 * It takes no arguments because the targets come from what the person pointed at, not from the
 * caller. They are resolved when the tool is called, so after an edit that moves or removes clips
 * an earlier answer may no longer fit; read again before acting on its frames.
 */
export const readPointedTargets = {
  title: 'Read pointed targets',
  effect: 'read',
  description: prose(`
    Reads what the person last pointed at together with a message, resolved against the timeline as it now
    stands. The words "this", "these", "here" and "that" in the message mean these targets. They are clips
    (ids, frames, track); a part of a layer (a caption line or word with its cue and word ids, or characters
    of a title); a box on the canvas (x, y, width and height in project pixels, at a frame); a spoken phrase
    (clip id, source seconds and timeline frames); or a span of time (frames). A target whose clip is gone
    says so.`),
  schema: noArguments,
} satisfies ToolRecord

/**
 * A useful read before organizeAssets: assign_assets takes a folder path, and knowing the paths
 * and tags in use avoids near-duplicates under slightly different names.
 */
export const readAssetOrganization = {
  title: 'Read asset organization',
  effect: 'read',
  description: prose(`
    Reads the library's folders (ids, paths and asset counts) and its tags. list_assets lists the assets of
    one folder with its folderId (null for the assets that lie in no folder) or with a tag.`),
  schema: noArguments,
} satisfies ToolRecord

/**
 * One summary covers the whole batch, and the batch is undone as a whole, so put together only
 * what belongs together. An empty list is refused. Each entry is parsed alone by
 * organizationOperationSchema, which cannot see its neighbours, so the rule that plan and library
 * operations go in separate calls is told to the caller in the text and is not expressed by this
 * array. The limit comes from MAX_BATCH_OPERATIONS, but the description spells out 24 by hand;
 * change the two together, or callers will be told a wrong size.
 */
export const organizeAssets = {
  title: 'Organize assets',
  effect: 'edit',
  description: prose(`
    Organises the project's media library, or writes the project's plan, as one undo step of up to 24
    operations. Plan operations and library operations go in separate calls.

    create_folder makes a folder path, rename_folder and move_folder change a folder, and delete_folder
    deletes an empty one. assign_assets files assets under a folder path, label_asset names one and
    tag_assets adds and removes tags. Files on disk never move. Group by real evidence such as names,
    metadata and transcripts.

    The plan is the video before it is built: the person sees it in the planner and approves it.
    propose_plan writes the whole plan: title, brief, scenes, voice, music, references with their facts and
    the scenes that cite them, assets, alternatives, and outlines (2 or 3 whole alternative outlines to pick
    from, each a title, a summary and scenes). A scene of propose_plan has beat, narration, on-screen text
    and a visual of kind footage, stock, generated, avatar or code-layer, with a description, asset ids, a
    search query, a model id with prompt and parameters, an actor id and a resolution. In propose_plan scene
    ids default to s1, s2 and so on, and a scene may set its own voice and pacing. In propose_plan an avatar
    whose presenter is still to be generated names its portrait by model id, prompt and parameters; it
    counts once in the credit estimate, however many scenes it presents. Given a blueprint id (from the
    Blueprint line of the request), propose_plan starts from that saved blueprint, whose brief, scenes,
    voice and music fill what the operation leaves out.

    write_script replaces the scenes. revise_script changes only what it names: scene fields by scene id, a
    scene inserted after another, removals, the order, brief fields, voice, music, alternatives, outlines,
    and comments marked resolved once you acted on them. revise_script can also take an outline as the
    scenes (useOutline) or go back to an earlier version (backTo). Each of the three makes a new version
    with its note and its changes and keeps the version before.

    save_blueprint keeps this plan, or the request and look of a project without one, as a blueprint of the
    workspace (name, description) from which later videos start. delete_blueprint removes a saved blueprint
    by its id, which the Blueprint line of the request names.

    save_series keeps this video's style (its look, sound and flow, and its graphics as a reference to read,
    never to place) as a series of the workspace (a name, and rules one per line) in which later episodes
    are made. In an episode and without a name, save_series gives that episode's series this video's style.
    remember_series adds one rule to the series of which the project is an episode: only when the person
    says that a correction is to hold for every later episode.

    mark_build reports the build of one scene while you make it: scene id, status queued, making, ready or
    failed, progress from 0 to 1, the task key of its background job, a preview frame inside the scene's
    span, item ids, the id of its range marker, and an error. The planner's storyboard lights each scene as
    it becomes ready.`),
  schema: editArguments({
    summary: trimmedText(300),
    operations: z.array(organizationOperationSchema).min(1).max(MAX_BATCH_OPERATIONS),
  }),
} satisfies ToolRecord

/** Files of one import. */
const maxFiles = z.int().min(1).max(10).default(5)
/**
 * Absent means that the person picks the files. An empty list is refused, so it cannot be mistaken
 * for that. The upper bound of 10 matches the one in maxFiles and the number written out in the
 * descriptions of importAssets and importFonts, so the places have to change together.
 */
const projectFiles = z.array(graphicResourceNameSchema).min(1).max(10).optional()
/**
 * Used for both the width and the height of a captured page. It stays undefined when left out,
 * since the fallback is the canvas's shape, which is not known while arguments are parsed.
 */
const pageSide = z.int().min(320).max(3840).optional()

/**
 * The refinement counts how many of the four sources are present and allows one at most. None is
 * valid too and lets the person pick; a link together with a page counts two and is refused.
 * sequenceFps is not counted, because it describes how numbered stills play and is not a source. A
 * page with just a url gets 6 screens and 0 scroll seconds, so screenshots but no video. A link's
 * maxHeight stays undefined when absent, and the 1080 in the text is applied later. A new kind of
 * source must be added to the array in the check, or it could be combined with the others.
 */
export const importAssets = {
  title: 'Import assets',
  effect: 'asset',
  description: prose(`
    Imports media into the project library and returns the new asset ids. Place them with insert_media, a
    model with add_model of edit_3d, an environment with its add_light operation. Name files that already
    lie in the project folder, such as renders or downloads under authoring/, in projectFiles with
    project-relative paths of letters, digits and _ @ - . / only: rename other files or copy them there. The
    person's own terminal names files anywhere. Without projectFiles the person picks files. One call takes
    at most 10 files, from the project folder of 2 GiB each, picked ones of 128 MiB each. Imports stay after
    an undo.

    It takes video (M4V and 10-bit HDR video too), audio (FLAC too) and still images; an animated PNG or
    APNG, a GIF or an animated WebP plays its frames. A 3D model is a GLB, or a glTF with its buffer file
    and textures, which is packed into one GLB and validated. A refused model reports model_too_large,
    unsupported_model_extension, model_external_uri or asset_not_model; an imported one lists its materials,
    animation clips and morph targets. An HDR image (HDR or EXR) with a 2:1 shape becomes an environment,
    refused as environment_too_large or asset_not_environment; any other becomes a picture named after the
    file with ".png" appended. A PDF, or an Illustrator file saved PDF-compatible, imports its first page as
    a picture drawn at twice the project's size, in the desktop app only. A layered Photoshop file imports
    flattened (a picture named after the file with ".png" appended) and its layers as a compound clip in the
    library (compositionId, as list_compositions shows it): one image layer per layer, placed with its
    opacity, blend mode and visibility; notes tell what was left out, and of which layers. Three or more
    stills numbered with three or more digits, such as shot_0001.png, that are imported together become one
    video at sequenceFps, by default the editor's setting for image sequences, else the project's frame rate.
    sequenceFolder imports every such run in a project folder (PNG, JPEG or WebP), at most 14,400 frames.

    With link, quobrix fetch downloads a video page (YouTube, Vimeo and the many other sites that yt-dlp
    reads) or the link of a media file, in the desktop app or on a project file. The video that quobrix
    fetch downloads is at most maxHeight tall (by default 1080), or the sound alone with audioOnly, at most
    2 GiB.
    DRM-protected sites, subscription sites, paywalls and media behind a sign-in or a bot check are refused
    by quobrix fetch and never worked around.

    With page, quobrix capture draws a web page in Chromium, in a private, isolated browser context, in the
    desktop app or on a project file. The page of quobrix capture is width by height, by default the canvas's
    shape, at most 1920 pixels wide. quobrix capture imports one screenshot per screenful, at most
    maxScreens, and with scrollSeconds a video that scrolls from the page's top to its end. quobrix capture
    also writes the page's text map into the project (the receipt gives its path): each heading, paragraph,
    list item and quote with its box in page pixels and its region, the pictures with their links, and the
    page's title, author and licence.

    Assets of quobrix fetch and quobrix capture keep their source (link, site, title, author, stated licence
    and when it was fetched), which inspect_assets reads. The receipt of quobrix fetch and quobrix capture
    says what the licence allows; a page or file that states none counts as all rights reserved.`),
  schema: z
    .strictObject({
      expectedRevision: optionalRevision,
      maxFiles,
      projectFiles,
      sequenceFolder: graphicResourceNameSchema.optional(),
      sequenceFps: z.number().min(1).max(240).optional(),
      link: z
        .strictObject({
          url: webLinkSchema,
          audioOnly: flag,
          maxHeight: z.int().min(144).max(2160).optional(),
        })
        .optional(),
      page: z
        .strictObject({
          url: webLinkSchema,
          width: pageSide,
          height: pageSide,
          maxScreens: z.int().min(1).max(20).default(6),
          scrollSeconds: z.number().min(0).max(30).default(0),
        })
        .optional(),
    })
    .refine(
      ({ projectFiles, sequenceFolder, link, page }) =>
        [projectFiles, sequenceFolder, link, page].filter((source) => source !== undefined).length <= 1,
      'Import one source at a time: projectFiles, sequenceFolder, link or page.',
    ),
} satisfies ToolRecord

/**
 * Shares maxFiles and projectFiles with importAssets, so a call without names lets the person pick
 * and asks for 5 files unless told otherwise. Some files of a call can be refused while others are
 * added, so read both lists in the result before using a family. Take the family name from the
 * result and not from the file name, since the two often differ.
 */
export const importFonts = {
  title: 'Import fonts',
  effect: 'asset',
  description: prose(`
    Embeds TrueType, OpenType, WOFF or WOFF2 font files in the project so that its native text can use them,
    a brand font for instance. Name files in the project folder (saved under authoring/, for example) in
    projectFiles with project-relative paths; otherwise the person picks files. One call takes at most 10
    files of 32 MiB each. Each file is read on its own and validated: font collections, damaged files and
    fonts whose licence forbids embedding are refused. It returns each face that it added (family, style,
    weights, variable axes with their ranges and defaults, switchable OpenType features and licence) and
    each file that it refused, with the reason. Use the family as fontFamily, with fontFeatures and
    fontAxes, in set_text_style of finish_timeline or in the text of run_script. Imports stay after an undo.`),
  schema: z.strictObject({ expectedRevision: optionalRevision, maxFiles, projectFiles }),
} satisfies ToolRecord

/**
 * No path can be passed, because the person chooses the folder. The strict object also refuses
 * maxFiles and projectFiles, so the limit of 256 stands in the text and cannot be changed by the
 * caller. Without resume, which defaults to false, a call starts a new import instead of
 * continuing one.
 */
export const importFolder = {
  title: 'Import media folder',
  effect: 'asset',
  description: prose(`
    Lets the person pick a folder and imports the media in it, subfolders included, at most 256 files. With
    resume it continues a folder import that was interrupted.`),
  schema: z.strictObject({ expectedRevision: optionalRevision, resume }),
} satisfies ToolRecord

/** Assets of one analysis or search. */
const assetIds = idList(256).optional()
/**
 * Shared by the paged read and the search, so both know the same kinds. Leaving it out includes
 * visual descriptions and speech alike.
 */
const observationKind = z.enum(['all', 'visual', 'speech']).default('all')

/**
 * The refinement demands exactly one of the two ways to start. With assetIds given and resume
 * false, it compares true with false and passes; with resume alone, false with true, it passes
 * too. With both or with neither the two sides are equal, and the call is refused. An empty call
 * therefore never means the whole library here, unlike in understandMedia.
 */
export const analyzeMedia = {
  title: 'Analyze local media',
  effect: 'service',
  description: prose(`
    Indexes the project's video on this device so that visual search works: it samples at most 240 frames of
    each asset and describes them. It asks the person before the one-time download of its model; nothing is
    uploaded and no credits are used. Give assetIds for a new analysis, or resume to continue the saved
    queue.`),
  schema: z
    .strictObject({ expectedRevision: optionalRevision, assetIds, resume })
    .refine(
      ({ assetIds, resume }) => (assetIds !== undefined) !== resume,
      'Provide assetIds for a new analysis or resume=true for the saved queue.',
    ),
} satisfies ToolRecord

/**
 * expectedVersion is optional because the first page has none to pass yet. Sending it with later
 * pages ties them to the same state of the index; without it, a new analysis between two calls
 * could shift entries, so that some are read twice or missed. With 50 entries and the default
 * limit of 20, the offsets are 0, 20 and 40, and the last page holds 10.
 */
export const readMediaObservations = {
  title: 'Read media observations',
  effect: 'read',
  description: prose(`
    Reads one asset's indexed visual descriptions and speech segments with their source times, a page at a
    time. Every page after the first passes the expectedVersion that the first page returned. The
    descriptions are samples: confirm a shot with read_source_frame.`),
  schema: z.strictObject({
    assetId: idSchema,
    kind: observationKind,
    offset: pageOffset,
    limit: z.int().min(1).max(40).default(20),
    expectedVersion: versionSchema.optional(),
  }),
} satisfies ToolRecord

/**
 * There is no offset, so a search cannot be paged: what ranks below the limit, 30 at most, is
 * reached by a narrower query, a kind or a shorter list of assetIds. An empty result in keyword
 * mode says only that the words were not found, and auto may still find the meaning.
 */
export const searchMediaObservations = {
  title: 'Search media observations',
  effect: 'read',
  description: prose(`
    Searches the library by file name, indexed visual descriptions and transcript text, and returns asset
    ids with source times, best first. Without assetIds it searches the library's assets, at most 256. Mode
    keyword matches words only; auto also matches by meaning where the text and picture embeddings of an
    asset exist on this device. A match is a lead: confirm it with read_source_frame before you rely on it.`),
  schema: z.strictObject({
    query: trimmedText(200),
    assetIds,
    kind: observationKind,
    mode: z.enum(['keyword', 'auto']).default('auto'),
    limit: z.int().min(1).max(30).default(12),
  }),
} satisfies ToolRecord

/**
 * Two uses share this schema: logging shots, and saving notes about shots already logged. The
 * refinement keeps them apart by refusing notes beside assetIds, since a note refers to a shot by
 * number and those numbers exist only after the log is made. With both absent the call is valid
 * and logs the library. Shots count from 1, as on the labels of a contact sheet, so a note for the
 * first shot has shot 1 and 0 is refused. An empty notes list is refused as well.
 */
export const understandMedia = {
  title: 'Understand footage',
  effect: 'read',
  description: prose(`
    Logs the shots of video and music assets on this device, without hosted services and without pictures. A
    video gets its probe and its shots: cut times found to the frame, camera motion, sharpness, brightness,
    loudness, the words of an existing transcript, and on-device descriptions when the media was analysed. A
    music asset gets its tempo, bars and sections by level. Without assetIds it logs the whole library, up
    to 24 assets. The full log is saved to authoring/shot-log.json and reused by later runs (refresh
    measures again); the receipt is one line per shot. To see the shots, use read_contact_sheet with the
    target {type: shots, assetId}: one labelled frame per shot. Then save what you saw as notes [{assetId,
    shot, text}], in a call of their own, so that no one has to look again.`),
  schema: z
    .strictObject({
      expectedRevision: optionalRevision,
      assetIds: idList(24).optional(),
      refresh: z.boolean().default(false),
      notes: z
        .array(z.strictObject({ assetId: idSchema, shot: z.int().min(1).max(500), text: trimmedText(400) }))
        .min(1)
        .max(100)
        .optional(),
    })
    .refine(
      ({ notes, assetIds }) => notes === undefined || assetIds === undefined,
      'Save notes on their own, after the shots are understood.',
    ),
} satisfies ToolRecord

/**
 * The arguments name the asset but no file, because the person picks it. Byte identity means that
 * the source times, durations and shots already recorded for the asset still hold; a re-encoded
 * copy is refused even if it looks the same, and has to come in as a new asset.
 */
export const relinkAsset = {
  title: 'Relink asset',
  effect: 'asset',
  description: prose(`
    Reconnects a missing asset to a file that the person picks. The file must be byte-identical to the
    asset's own file.`),
  schema: z.strictObject({ expectedRevision: optionalRevision, assetId: idSchema }),
} satisfies ToolRecord
