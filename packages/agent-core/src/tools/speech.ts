/*
 * Declares the tools that work on speech: making, reading and searching transcripts, cutting clips
 * by words or pauses, and adding, styling and placing captions. The records only describe calls;
 * parsing one against its schema fills the defaults before a handler sees the arguments. Ids and
 * versions flow from the reading tools into the editing ones: read_transcript supplies the word
 * ids and transcriptVersion that the word cuts need, and list_captions and list_caption_styles
 * supply cue ids and style names for the caption tools. The usual order is therefore transcribe,
 * read, then cut or caption.
 */
import { z } from 'zod'
import {
  editArguments,
  idSchema,
  idsSchema,
  revisionSchema,
  sourceRangeSchema,
  spokenLanguageSchema,
  versionSchema,
} from '../fields'
import { flag, optionalId, trimmedText } from '../operations/shared-fields'
import { sourceTargetSchema, transcriptClipSchema, transcriptCutSchema } from '../operations/transcripts'
import type { ToolRecord } from '../records'
import { prose } from './prose'
import { noArguments, pageOffset } from './shared-fields'

/**
 * Shared by the transcript tools so that a range read and a range transcribed have the same shape.
 * Left out, it stays undefined, which stands for the whole asset or clip.
 */
const sourceRange = sourceRangeSchema.optional()

/**
 * The one record here with effect service, since a call may upload audio and spend credits.
 * refresh parses to false when omitted, so an existing transcript is reused unless the caller asks
 * for a new one; turning that default round would make repeated calls cost credits.
 */
export const transcribeMedia = {
  title: 'Transcribe source audio',
  effect: 'service',
  description: prose(`
    Makes a word-timed transcript of an asset or clip, or of a source range in seconds, in its spoken
    language. It reuses an existing transcript unless refresh is true. Otherwise it uploads the audio (a
    whole asset of up to 4 hours in one request and one approval) and spends credits, after the person
    approves. Read the result with read_transcript. It adds no captions and cuts nothing.`),
  schema: z.strictObject({
    target: sourceTargetSchema,
    sourceRange,
    expectedRevision: revisionSchema,
    language: spokenLanguageSchema,
    refresh: z.boolean().default(false),
  }),
} satisfies ToolRecord

/**
 * With the defaults, 150 words take three pages: offsets 0, 60 and 120, the last holding 30
 * entries. expectedVersion is optional because the first page has no version to pass yet; later
 * pages send it so that offsets are not applied to a transcript that changed in between. The
 * schema cannot tell a first page from a later one, so it does not enforce this.
 */
export const readTranscript = {
  title: 'Read source transcript',
  effect: 'read',
  description: prose(`
    Reads the cached transcript of one asset or clip: word entries with source times (and timeline frames
    for a clip target), coverage and missing ranges. It pages with offset; every later page passes
    expectedVersion from the first page. lines gives the whole range at once as [startSeconds, endSeconds,
    text] lines (sentences, broken at pauses): for a long talk, save them to a file and read there. No
    transcript does not mean silence; transcribe_media makes one.`),
  schema: z.strictObject({
    target: sourceTargetSchema,
    sourceRange,
    offset: pageOffset,
    limit: z.int().min(1).max(100).default(60),
    expectedVersion: versionSchema.optional(),
    lines: z.boolean().default(false),
  }),
} satisfies ToolRecord

/**
 * Takes a query and nothing else: the strict object refuses an offset or limit, so results cannot
 * be paged through this schema. It looks only at transcripts that already exist, so words in an
 * untranscribed clip are not found.
 */
export const searchTranscript = {
  title: 'Search spoken words',
  effect: 'read',
  description: prose(`
    Searches the words spoken in the timeline's existing transcripts and returns clip ids, snippets and
    frames.`),
  schema: z.strictObject({ query: trimmedText(200) }),
} satisfies ToolRecord

/**
 * Each target carries its own sourceRange, and the list is not checked for duplicates, so one clip
 * may appear twice with different ranges. limit caps the matches at 10 by default and 20 at most,
 * apart from the separate cap of 10 targets.
 */
export const findRetakes = {
  title: 'Find matching takes',
  effect: 'read',
  description: prose(`
    Finds where a phrase of up to 16 words was spoken inside the transcripts of up to 10 clips. It returns
    whole-word selections with transcript versions and timings, ready for assemble_ranges. It matches words
    only: choosing the best take is left to you and the person.`),
  schema: editArguments({
    query: trimmedText(200),
    targets: z
      .array(z.strictObject({ itemId: idSchema, sourceRange }))
      .min(1)
      .max(10),
    limit: z.int().min(1).max(20).default(10),
  }),
} satisfies ToolRecord

/**
 * mode has no default because the two choices do opposite things with the same spans. In a window
 * of ten words with words 3 and 4 listed, delete removes those two and keep removes the other
 * eight. The sourceRange must match the one that was read, since under keep it also bounds what
 * gets removed. The limit of 400 moved clips depends on the timeline, so it is stated in the text
 * and not in the schema.
 */
export const cutTranscript = {
  title: 'Cut from transcript',
  effect: 'edit',
  description: prose(`
    Cuts speech by words in up to 20 clips as one undo step. Mode delete removes the listed word spans, and
    keep removes everything else inside the read window. The word ids and transcriptVersion come from a
    read_transcript of the clip with the same sourceRange. It needs word-level timing. A cut that moves over 400 clips
    is refused: in a long film, cut the speech before captions and shots lie on it.`),
  schema: editArguments({
    mode: z.enum(['delete', 'keep']),
    targets: z.array(transcriptCutSchema).min(1).max(20),
  }),
} satisfies ToolRecord

/**
 * Unlike cut_transcript, the caller names a preset and not the words to remove. The default is the
 * narrowest preset, so a call that leaves it out never reaches words that may carry meaning.
 */
export const removeFillers = {
  title: 'Remove filler words',
  effect: 'edit',
  description: prose(`
    Removes English filler words from clips with word-level transcripts as one undo step, after the person
    reviews each one. Preset conservative takes short hesitations, balanced adds common filler phrases, and
    aggressive also takes words that may carry meaning. The transcriptVersion of a clip comes from
    read_transcript. A cut that moves over 400 clips
    is refused: in a long film, cut the speech before captions and shots lie on it.`),
  schema: editArguments({
    targets: z.array(transcriptClipSchema).min(1).max(20),
    preset: z.enum(['conservative', 'balanced', 'aggressive']).default('conservative'),
  }),
} satisfies ToolRecord

/**
 * minPauseMs is filled with 350 in both modes, so its presence does not show that the caller asked
 * for pauses; at decides that. At pauses, a gap from 2.0 s to 2.6 s lasts 600 ms and is cut at 2.3
 * s, while one of 300 ms is left whole by default. Nothing is removed, so the pieces keep their
 * timing.
 */
export const splitVoiceover = {
  title: 'Split a voiceover',
  effect: 'edit',
  description: prose(`
    Splits voice clips into pieces at their pauses, as one undo step, so that each line can go on its own
    shot. At sentences it cuts in the pause after each sentence, found from the clip's transcript; when the
    clip has none it falls back to pauses and says so. At pauses it cuts in every pause of at least
    minPauseMs, measured on this device. Each cut sits in the middle of its pause, and the pieces stay where
    they play. The receipt lists each clip's pieces with their ids and timeline frames.`),
  schema: z.strictObject({
    itemIds: idsSchema,
    expectedRevision: revisionSchema,
    at: z.enum(['sentences', 'pauses']).default('sentences'),
    minPauseMs: z.int().min(100).max(5000).default(350),
  }),
} satisfies ToolRecord

/**
 * paddingMs is taken from both ends of a pause: with the defaults a pause of 900 ms loses 700 and
 * keeps 200. The two numbers are bounded separately, and a pause no longer than twice the padding
 * has nothing left to cut. The default minimum of 500 is looser than the 400 the text gives for
 * social video, so a caller who wants that result has to pass it.
 */
export const removeSilence = {
  title: 'Remove silence',
  effect: 'edit',
  description: prose(`
    Finds silent pauses in audio and video clips and cuts them as one undo step, after the person reviews
    the ranges. In a transcribed clip a pause is a quiet gap between words, measured the way verify_video
    measures dead air, so minSilenceMs 400 leaves none for a social video. paddingMs of sound is left on
    each side of a cut. Later clips and linked or sync-locked tracks move with the cuts. It uploads nothing
    and spends no credits. A cut that moves over 400 clips
    is refused: in a long film, cut the speech before captions and shots lie on it.`),
  schema: z.strictObject({
    itemIds: idsSchema,
    expectedRevision: revisionSchema,
    minSilenceMs: z.int().min(200).max(10_000).default(500),
    paddingMs: z.int().min(0).max(1000).default(100),
  }),
} satisfies ToolRecord

/**
 * recipeId here is a caption style, unrelated to the recipe groups that regenerate_recipe
 * rebuilds, and trackId is a timeline track, whereas in the follow tool below it names a face
 * track. outputMode parses to native, so words are translated or transliterated only on request.
 */
export const addCaptions = {
  title: 'Add captions',
  effect: 'edit',
  description: prose(`
    Adds word-timed captions to audio and video clips. Each clip gets a caption item that follows it,
    returned as captionIds; the caption item is a layer on a track like any other. With trackId, new caption
    items go on that track where it is free (else on a free Captions track), in the look that the track's
    captions have. language is the spoken language, and auto detects it. outputMode native keeps that
    language, english translates and romanized transliterates. recipeId is a style from list_caption_styles.
    Existing transcripts are reused; otherwise the audio is uploaded to the hosted caption service, which
    spends credits, and only after the person approves.`),
  schema: z.strictObject({
    itemIds: idsSchema,
    expectedRevision: revisionSchema,
    language: spokenLanguageSchema,
    outputMode: z.enum(['native', 'english', 'romanized']).default('native'),
    recipeId: optionalId,
    trackId: optionalId,
  }),
} satisfies ToolRecord

/**
 * Pages like read_transcript but in smaller steps and without a version: 45 cues at the default
 * limit come at offsets 0, 20 and 40, the last page holding five. The cue ids it returns are what
 * cueIds of the caption look tool expects.
 */
export const listCaptions = {
  title: 'Read captions',
  effect: 'read',
  description: prose(`
    Reads a clip's caption cues (ids, text and source times), so that you can correct their text with
    set_caption_text of edit_timeline.`),
  schema: z.strictObject({
    itemId: idSchema,
    offset: pageOffset,
    limit: z.int().min(1).max(50).default(20),
  }),
} satisfies ToolRecord

/**
 * An empty object is the only input that parses; any key is refused. The result serves two
 * namespaces that must not be mixed: style ids go to recipeId, and htmlLooks names go to look.
 */
export const listCaptionStyles = {
  title: 'Find caption styles',
  effect: 'read',
  description: prose(`
    Lists the built-in caption style ids with their descriptions, for recipeId of add_captions and of
    set_caption_style in edit_timeline. htmlLooks names the HTML caption looks for set_caption_look.`),
  schema: noArguments,
} satisfies ToolRecord

/**
 * look is text and not an enum, so a misspelt name can pass the schema and has to be resolved by
 * the handler. The same holds for graphicId, which belongs with look graphic but is not tied to it
 * here. An empty cueIds is refused because leaving it out already means every line. The list takes
 * up to 1000 ids, which is 20 pages of list_captions at its largest limit.
 */
export const setCaptionLook = {
  title: 'Set caption look',
  effect: 'edit',
  description: prose(`
    Chooses how captions look, per range of lines, as one undo step. look native gives the lines the
    caption's own style, which set_caption_style sets. An HTML look named in htmlLooks of
    list_caption_styles (html-pop, html-sweep, html-kinetic) draws the lines as a code layer that reads the
    caption's live words. look graphic binds graphicId, an HTML code layer that you made for the caption's
    words. itemIds are captions or the clips that they follow; cueIds (from list_captions) pick the lines,
    all of them when left out. A look lies over its lines through every trim, speed change and cut. It is a
    layer of its own: restyle it through the graphic tools, and put it behind or in front by moving its
    track. Subtitle files read the words whatever the look.`),
  schema: z.strictObject({
    itemIds: idsSchema,
    expectedRevision: revisionSchema,
    look: trimmedText(64),
    cueIds: z.array(idSchema).min(1).max(1000).optional(),
    graphicId: optionalId,
  }),
} satisfies ToolRecord

/**
 * place parses to below even in a call that only sets stop, so a handler cannot read it as a
 * request for a new position. smoothing has no schema default; the 3 in the text is applied
 * elsewhere and must agree with it. A value of 3 spans seven frames, the frame itself and three on
 * each side, and 0 leaves just the frame itself.
 */
export const followCaptions = {
  title: 'Captions follow the speaker',
  effect: 'edit',
  description: prose(`
    Makes captions follow their speaker's face, as one undo step. Each caption sits below the head (the
    default), above it or beside it: beside takes the side of the frame with more room and narrows the
    caption to 40 % of the frame's width, while left and right choose the side. The position is keyed on
    every frame, smoothed over smoothing frames on each side (3 when left out), kept inside the area where
    caption lines may sit, and kept through every trim and cut of the caption's clip. itemIds are captions
    or the clips that they follow. It uses the clip's newest face track; trackId names another. A clip
    without one has its largest face tracked first in the desktop app on the Mac; elsewhere track a face
    with a box first (edit_motion_tracks). behind puts the captions behind the speaker: hidden where the
    person is, by a person matte, on the Mac. stop ends the follow, and the captions return to their place.`),
  schema: z.strictObject({
    itemIds: idsSchema,
    expectedRevision: revisionSchema,
    place: z.enum(['below', 'above', 'beside', 'left', 'right']).default('below'),
    trackId: optionalId,
    smoothing: z.int().min(0).max(30).optional(),
    behind: flag,
    stop: flag,
  }),
} satisfies ToolRecord
