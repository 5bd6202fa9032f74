/*
 * Describes the sound tools that agents are offered: what each one is called, what kind of effect
 * it has, what it tells the agent, and which arguments it accepts. Nothing here runs a tool. The
 * catalogue imports this module as a namespace and looks a record up by its tool name, so
 * `measure_mix` has to stay exported as `measureMix`. From there the schema serves both to check
 * calls and, turned into JSON Schema, to publish the arguments. Titles, descriptions and the order
 * of schema keys all go into the catalogue's fingerprint, so even a reworded sentence changes it.
 */
import { z } from 'zod'
import { SFX_KIND_IDS } from '../catalogue/audio-effects'
import {
  editArguments,
  frameSchema,
  idSchema,
  idsSchema,
  optionalRevision,
  revisionSchema,
  sourceRangeSchema,
} from '../fields'
import { audioPlacementSchema, mediaTrackTargetSchema } from '../operations/placement'
import { lengthSchema, optionalLength, seed, share, volumeDb } from '../operations/shared-fields'
import { sourceTargetSchema } from '../operations/transcripts'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { frameRangeSchema } from './shared-fields'

/**
 * Used as a shorthand property in the schemas of measure_audio, analyze_audio and the asset target
 * of read_waveform, so the name of this constant is also the published argument name. Renaming it
 * here would rename the argument for callers.
 */
const sourceRange = sourceRangeSchema.optional()
/**
 * Has no default on purpose of meaning: a missing volume stays undefined, which is different from
 * an explicit 0 dB. generate_sfx and fit_music need that difference, because a missing volume lets
 * the mix table or the role set the level.
 */
const optionalVolume = volumeDb.optional()
/**
 * A call without a seed is parsed as seed 1, not as a random one. Repeating the same make_music or
 * generate_sfx call therefore gives the same sound again, and a caller who wants another take has
 * to pass another seed.
 */
const variation = seed.default(1)

/**
 * `satisfies` checks the record but keeps the exact type of its schema, from which the catalogue
 * infers the tool's arguments; a plain `ToolRecord` annotation would lose it. The query is trimmed
 * before its length is checked, so surrounding spaces don't count towards the 100, and a query of
 * spaces alone arrives as an empty string. Paging is by offset: with the default limit of 40, the
 * second page starts at offset 40 and the third at 80.
 */
export const listAudioOptions = {
  title: 'List audio options',
  effect: 'read',
  description: prose(`
    Lists the sound effects that ship with the app, the voices or the presenters, by category. Category sfx
    gives the sounds with ids and tags: import one with import_sfx. Category voices gives the built-in
    voices with the languages they speak and the account's cloned ones, for generate_voiceover. Category
    avatars (quobrix avatar list) gives the presenters for an avatar video, built-in and the account's own;
    any picture in Assets can present too, as imageAssetId of quobrix avatar make. The query is a text that
    the entries match.`),
  schema: z.strictObject({
    category: z.enum(['sfx', 'voices', 'avatars']),
    query: z.string().trim().max(100).optional(),
    offset: z.int().min(0).max(10_000).default(0),
    limit: z.int().min(1).max(100).default(40),
  }),
} satisfies ToolRecord

/**
 * Both thresholds have defaults, so a bare assetId is a complete call. With them a dip to -45 dB
 * that lasts 0.4 s counts as a pause, while one of 0.2 s is too short and one that only falls to
 * -35 dB is too loud. Bounds are inclusive, so 0.05 s is the shortest pause that can be asked for.
 * The revision is optional here, as in the other reading tools of this module.
 */
export const measureAudio = {
  title: 'Measure audio',
  effect: 'read',
  description: prose(`
    Measures the sound of an audio or video asset on this device, without external programs or hosted
    services. It gives the peak and RMS level in dBFS, the integrated loudness in LUFS, where the sound
    starts and ends, and every pause of at least minSilenceSeconds below silenceDb, all in source seconds.
    sourceRange measures only that stretch. Use it to split a voiceover at its pauses, trim a sound to its
    hit and set music levels.`),
  schema: z.strictObject({
    expectedRevision: optionalRevision,
    assetId: idSchema,
    sourceRange,
    silenceDb: z.number().min(-90).max(-10).default(-40),
    minSilenceSeconds: z.number().min(0.05).max(10).default(0.3),
  }),
} satisfies ToolRecord

/**
 * A call without detail is parsed with an empty list, so what receives the arguments gets an array
 * and needs no check for undefined. The maximum of 5 matches the five names in the enum and has to
 * grow with them. It limits entries, not distinct names: a repeated 'beats' still passes. The
 * target's shape comes from the transcript operations, so a change there changes this tool's
 * published arguments too.
 */
export const analyzeAudio = {
  title: 'Analyse audio',
  effect: 'read',
  description: prose(`
    Analyses the sound of an asset (target {type: asset, assetId}) or a clip (target {type: clip, itemId}):
    loudness, tempo, bars, clipping and a cue map. It is measured on this device once per file and cached;
    beat cuts, code-layer beats, ducking and verify_video read the same numbers. Plain summary lines give
    the loudness (integrated LUFS, loudness range, true peak in dBTP, highest momentary and short-term
    loudness), the tempo (BPM, confidence, beats per bar, tempo changes), the bars and the clipping (share
    of samples in flat tops at a channel's limit). The cue map has the sections with their level, builds,
    drops, quiet passages, silences, tempo changes and the end, in source seconds; for a clip also the
    timeline frame at which each plays. detail adds capped lists: beats (beats and downbeats), onsets (with
    strength, accent and energy-shift candidates: places to listen, never beats), speech (speech ranges,
    level spread, noise floor, SNR, hum, sibilance, plosives), loudness (short-term, every 0.5 s) and bands
    (low, low-mid, high-mid and high energy every 0.5 s). sourceRange limits the lists. Mark cues on the
    timeline with edit_markers and see the sound itself with read_waveform.`),
  schema: z.strictObject({
    expectedRevision: optionalRevision,
    target: sourceTargetSchema,
    sourceRange,
    detail: z
      .array(z.enum(['beats', 'onsets', 'speech', 'loudness', 'bands']))
      .max(5)
      .default([]),
  }),
} satisfies ToolRecord

/**
 * The type field picks one branch, and both branches are strict: an asset target with fromFrame is
 * refused, and so is a timeline target with sourceRange. That keeps source seconds and timeline
 * frames from being mixed. The number of columns sets the resolution: at the default 60, a stretch
 * of 120 s gives each column 2 s, while 0.6 s gives each 10 ms, which is why a cut has to be
 * judged on a short stretch.
 */
export const readWaveform = {
  title: 'Read a waveform',
  effect: 'read',
  description: prose(`
    Shows a stretch of sound as text, so that you can see it without hearing it. The target is an asset on
    its source clock {type: asset, assetId, sourceRange}, at most 10 minutes, or the timeline's mix on the
    edit clock {type: timeline, fromFrame, toFrame}, at most 2 minutes, rendered as the export delivers it.
    The text has one row per channel (each column's peak on a square-root scale, a dot under -60 dBFS), a
    mono-sum row M for stereo, marker rows and a time axis. Channels in anti-phase read loud on each side
    and cancel in M. On the timeline a row c marks each clip's start and end (the joins). data.envelope
    holds each column's peak and RMS level per channel in dBFS, and data.marks the exact times. Mode music
    marks "|" a downbeat, "'" a beat, "^" an onset, and the cues "u" a build, "D" a drop, "q" a quiet
    passage, "_" a silence, "T" a tempo change and "E" the end. Mode speech marks "=" speech, "p" a plosive
    and "!" a clipped column. To judge a cut, zoom in to 0.5 to 2 s around the join.`),
  schema: z.strictObject({
    expectedRevision: optionalRevision,
    target: z.discriminatedUnion('type', [
      z.strictObject({ type: z.literal('asset'), assetId: idSchema, sourceRange }),
      z.strictObject({ type: z.literal('timeline'), fromFrame: frameSchema, toFrame: lengthSchema }),
    ]),
    mode: z.enum(['music', 'speech']).default('music'),
    columns: z.int().min(16).max(120).default(60),
  }),
} satisfies ToolRecord

/**
 * The effect is 'asset' and not 'edit', because the sound goes into Assets and the timeline stays
 * as it is; hence the revision may be left out. Getting a bundled sound into a video takes three
 * calls in order: list_audio_options for the id, this one, then place_audio.
 */
export const importSfx = {
  title: 'Import bundled sound',
  effect: 'asset',
  description: prose(`
    Imports one sound effect that ships with the app, by soundId from list_audio_options, into Assets. Place
    every sound of a video in one place_audio call.`),
  schema: z.strictObject({ expectedRevision: optionalRevision, soundId: idSchema }),
} satisfies ToolRecord

/**
 * The target has no default because leaving it out means something of its own: the project's
 * loudness master applies, whereas 'off' is an explicit choice. The end of the range is excluded,
 * so fromFrame 0 and toFrame 90 measure the 90 frames 0 to 89, and a following range can start at
 * 90 without measuring a frame twice.
 */
export const measureMix = {
  title: 'Measure the mix',
  effect: 'read',
  description: prose(`
    Renders the timeline's sound on this device exactly as the export will, and reports what is wrong with
    it. The sound goes through the project's loudness master, or through target; range {fromFrame, toFrame}
    measures only those frames, the last one excluded. The report has the integrated loudness, loudness
    range and true peak against the target (social -14 LUFS, web -16 LUFS, true peak -1 dBTP), the master's
    gain and the short-term loudness every 0.5 s. It finds gaps in the music, which it measures alone, clicks
    (sample discontinuities) and silent edges. It holds each hit's onset (impacts, pops, clicks) against the
    frame that its picture lands on, in milliseconds early or late; a whoosh peaks mid-move and is not held to
    a landing. It holds each effect's level against the mix table. data.findings lists what fails or warns,
    with codes such as loudness_off_target, true_peak_over, dropout, discontinuity, sfx_off_landing and
    sfx_too_loud; an empty list is a mix that passes. Run it after you place sound and before your final
    message.`),
  schema: z.strictObject({
    expectedRevision: optionalRevision,
    range: frameRangeSchema.optional(),
    target: z.enum(['social', 'web', 'off']).optional(),
  }),
} satisfies ToolRecord

/**
 * The bpm limits of 60 to 180 are the same for each style and wider than the styles' own ranges,
 * so corporate at 140 passes the schema although the style by itself stays within 96 to 112.
 * Leaving bpm out gives the generator room to fit whole bars into the length: with four beats to a
 * bar, 120 BPM makes a bar of 2 s, and 30 s holds 15 of them.
 */
export const makeMusic = {
  title: 'Make music',
  effect: 'asset',
  description: prose(`
    Composes a music bed with the built-in generator on this device; the result belongs to the person. style
    is launch (upbeat, 116 to 128 BPM), corporate (96 to 112), ambient (68 to 84) or cinematic (a build, 84
    to 100). durationSeconds is the exact length: make it the video's. Whole bars end on a final hit that
    rings out to the last sample; bpm is chosen in the style's range for that unless you give it. The music
    is stereo, mastered to -14 LUFS, and the same settings and seed always make the same piece. It returns
    the asset and its grid (bpm, downbeats, beats, final hit and sections, in seconds); place it with
    fit_music. This is your default music. Offer hosted generated music (generate_media) only when the brief
    needs a bespoke track, and never synthesise music with a script.`),
  schema: z.strictObject({
    expectedRevision: optionalRevision,
    style: z.enum(['launch', 'corporate', 'ambient', 'cinematic']),
    durationSeconds: z.number().min(3).max(600),
    bpm: z.number().min(60).max(180).optional(),
    energy: z.enum(['low', 'medium', 'high']).default('medium'),
    ending: z.enum(['ring', 'button']).default('ring'),
    seed: variation,
  }),
} satisfies ToolRecord

/**
 * The refinement refuses a call with both atFrames and on; with neither, the sound is only
 * imported. An empty atFrames list is refused by min(1), so importing alone means leaving the
 * field out. JSON Schema can't carry the refinement, so agents learn of it from the description or
 * from the error text. The accepted kinds come from SFX_KIND_IDS while the description spells them
 * out by hand, so a new kind has to be added to that text as well. The target is filled in even
 * when nothing is placed.
 */
export const generateSfx = {
  title: 'Make a sound effect',
  effect: 'edit',
  description: prose(`
    Makes a sound accent on this device; the result belongs to the person. kind is whoosh, swoosh-in,
    swoosh-out, riser, swell (a transition swell), downlifter (a drop), hit, sub-boom, pop, click, blip (an
    interface blip), typewriter, glitch or shimmer. Set durationSeconds (by default the kind's own length),
    pitch in semitones, brightness and intensity from 0 to 1, and seed. The same settings and seed always
    make the same sound; another seed makes a variation. The file is imported into Assets. With atFrames, or
    with on (cuts: every cut between different shots; beats or bars: the markers of fit_music), it is also
    placed there as one undo step, the way place_audio places. Its hit falls on the frame: a whoosh, riser
    or swell peaks there, a hit, pop or click strikes there. It plays at its mix-table level unless you give
    volumeDb, on target, by default the effects lane, else a new track. Without atFrames and on it is only
    imported, to be placed later with place_audio.`),
  schema: editArguments({
    kind: z.enum(SFX_KIND_IDS),
    durationSeconds: z.number().min(0.03).max(8).optional(),
    pitch: z.number().min(-24).max(24).default(0),
    brightness: share.default(0.5),
    intensity: share.default(0.7),
    seed: variation,
    atFrames: z.array(frameSchema).min(1).max(64).optional(),
    on: z.enum(['cuts', 'beats', 'bars']).optional(),
    target: mediaTrackTargetSchema.default({ type: 'new' }),
    volumeDb: optionalVolume,
  }).refine(
    ({ atFrames, on }) => atFrames === undefined || on === undefined,
    'Give atFrames or on, not both.',
  ),
} satisfies ToolRecord

/**
 * The bar or beat markers set here are what generate_sfx looks for with on, and what
 * assemble_ranges snaps to with cutOn, so this call comes before those. With markers 'none' it
 * leaves them nothing to work from. durationFrames and volumeDb stay undefined when missing,
 * because their fallbacks depend on the picture's end and on the role, which a fixed default in
 * the schema could not express.
 */
export const fitMusic = {
  title: 'Fit music',
  effect: 'edit',
  description: prose(`
    Fits a music asset to the video and places it as one undo step. Music from the built-in generator is
    composed again to the exact length. Other music is cut or looped on its bar lines (its beats are
    detected), keeping its own ending, with a fade to silence on the last frame. The fitted file is
    imported. The clip goes on target, by default a new track named Music, at atFrame for durationFrames, by
    default up to where the picture ends. Its level follows role (music -18 to -14 LUFS; a bed under voice
    -24 to -20 LUFS) unless you give volumeDb. It fades in over 0.5 s when it opens the video, else over 30
    ms, and out over 0.3 s; set_audio changes the fades. Markers are placed on its bars or beats. The
    receipt gives barFrames and beatFrames: cut and land key moments on those frames.`),
  schema: editArguments({
    assetId: idSchema,
    atFrame: frameSchema.default(0),
    durationFrames: optionalLength,
    target: mediaTrackTargetSchema.default({ type: 'new', name: 'Music' }),
    role: z.enum(['music', 'bed']).default('music'),
    volumeDb: optionalVolume,
    markers: z.enum(['bars', 'beats', 'none']).default('bars'),
  }),
} satisfies ToolRecord

/**
 * The frame given is where the hit lands, not where the clip starts: a whoosh whose loudest point
 * comes 12 frames after its start, placed at atFrame 100, starts at frame 88. The arguments are
 * defined wholly in the placement operations, so the limits and role names in this text are copies
 * that have to be changed together with that schema.
 */
export const placeAudio = {
  title: 'Place sounds',
  effect: 'edit',
  description: prose(`
    Places up to 64 sounds on an audio track at exact frames as one undo step: every sound effect of a
    video, or voiceover lines at their scene starts. A sound effect (role ui, whoosh, impact or sfx) given
    its whole file is trimmed to its sound, from its rise to its decay around its hit, and fades out where
    it is cut. Music and beds fade in over 0.5 s when they start at frame 0, else over 30 ms, and fade out
    over 0.3 s. The sound's hit lands on atFrame: its measured onset for clicks and impacts, its loudest
    point for whooshes, its start for voice and music. hit overrides this. The role defaults from the sound
    library's record of the sound, else there is none.

    alignTo {itemId, event, offsetFrames} lands the hit on a layer instead: land is where its entrance
    settles (precompositions included; a layer unseen until late in its beat lands where it is first shown),
    start and end are where the layer starts and ends. A recipe rebuild that retimes the layer lands the
    sound there again, and its receipt's sounds say so. Aligning to the landing of a layer that nothing
    brings in is refused: use start or atFrame.

    Without volumeDb, a sound with a role gets its level from the mix table: ui -24 to -18, whoosh -20 to
    -14, impact -16 to -10 and sfx -20 to -14 LUFS momentary; voice -16 to -14, music -18 to -14 and a bed
    under voice -24 to -20 LUFS integrated. A gain more than 6 dB over its range is flagged, and a source
    range where the sound is silent is refused. The receipt gives each clip's start, hit frame and level.

    A new target track reuses the timeline's lane of the same kind (whooshes, or hits and interface sounds)
    when that lane is free at every clip's frames, and takes over an empty A1. A clip that would cover
    another one, of the call or already on the track, goes on a new lane track beside it. Ranges past the
    end of the recording end at its end. Sounds end with the picture (the last frame that anything draws, or
    the composition's length): a sound running past it is trimmed, and one starting after it is refused. The
    call is planned against the timeline at the moment it runs, so edits elsewhere since your revision do
    not make it stale. Nothing ripples.`),
  schema: audioPlacementSchema,
} satisfies ToolRecord

/**
 * The new volume is the target minus the measured loudness. A clip at -23 LUFS needs +7 dB to
 * reach the default -16; one at -40 would need +24, gets the limit of +12 and plays at -28. Since
 * loudness is measured before the clip's volume, the volume it had doesn't enter the sum, and
 * running the tool twice gives the same result. The revision is required, as this changes the
 * timeline.
 */
export const normalizeAudio = {
  title: 'Normalise loudness',
  effect: 'edit',
  description: prose(`
    Sets the volume of each clip so that it plays at targetLufs, as one undo step. The integrated loudness
    is measured on this device (ITU-R BS.1770 with gating), through the clip's EQ and audio effects, before
    its volume. A clip whose volume is keyed, or that is silent, is skipped with the reason. A clip that
    would need more than +12 dB gets +12 dB, and the receipt says so. The receipt gives each clip's measured
    loudness and new volume. Mastering the whole mix to a target is the project's loudness target, not this
    tool.`),
  schema: z.strictObject({
    itemIds: idsSchema,
    expectedRevision: revisionSchema,
    targetLufs: z.number().min(-40).max(-5).default(-16),
  }),
} satisfies ToolRecord
