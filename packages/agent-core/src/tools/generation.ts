/*
 * Declares the arguments and the agent-facing descriptions of the tools that generate media on a
 * hosted service or bring in stock media. The records are plain data: `satisfies ToolRecord`
 * checks their shape while keeping their exact inferred types, and nothing here starts any work.
 * Ids link the calls: a model listing supplies the modelId for a generation, and a stock search
 * supplies the resultId for an import. Both generating tools also take an operationId that the
 * caller picks and must repeat on a retry. Results land in Assets, and other tools place them on
 * the timeline, except for an avatar video, which places itself.
 */
import { z } from 'zod'
import { idSchema, optionalRevision } from '../fields'
import { optionalId, trimmedText } from '../operations/shared-fields'
import { generationParamsSchema } from '../plan/records'
import type { ToolRecord } from '../records'
import { prose } from './prose'

/** Names one piece of hosted work, so that a retry never starts it twice. */
const operationId = z.uuid()

/**
 * Both presenter ids are optional here, because the rule that exactly one is given is checked in
 * generateVoiceover, next to the rules that also involve text and voiceId. atFrame has no default,
 * so that leaving it out can mean the playhead at the time the video is made.
 */
const avatarSchema = z.strictObject({
  actorId: optionalId,
  imageAssetId: optionalId,
  audioAssetId: optionalId,
  resolution: z.enum(['480p', '720p']).default('480p'),
  atFrame: z.int().min(0).optional(),
})

/**
 * text and voiceId are optional in the shape because one form of the call forbids them;
 * superRefine then decides which form applies. language is filled with 'en' even when the
 * presenter speaks an existing audio file, so its presence says nothing about the form chosen.
 */
export const generateVoiceover = {
  title: 'Generate voiceover',
  effect: 'service',
  description: prose(`
    Generates narration from a script of up to 5,000 characters, in one of six languages, on the hosted
    speech service after the person approves. The voice is a built-in one or one of the account's cloned
    voices, by voiceId from list_audio_options. The audio is imported into Assets: place it with
    insert_media, or with place_audio for one take per line. operationId names this script's work: send the
    same id, unchanged, on every retry, also in a later turn, so that the work never starts twice. A changed
    script or voice needs a new one. With avatar (quobrix avatar make), a presenter speaks the script in
    that voice as a lip-synced video. The presenter of quobrix avatar make is actorId, from quobrix avatar
    list, or imageAssetId: any picture with a face in Assets, such as an imported photo or an image that a
    generation step made. Instead of text and voiceId, quobrix avatar make takes audioAssetId, an audio file
    in Assets (a recording, or a voiceover made earlier) that the presenter speaks; no narration is
    generated. The video of quobrix avatar make renders as background work that survives closing the
    project, so the receipt returns at once; it lands once, as its own undo step, on a new track at the
    avatar's atFrame, by default the playhead when it is made.`),
  schema: z
    .strictObject({
      expectedRevision: optionalRevision,
      operationId,
      text: trimmedText(5000).optional(),
      voiceId: optionalId,
      language: z.enum(['en', 'es', 'fr', 'de', 'it', 'pt']).default('en'),
      avatar: avatarSchema.optional(),
    })
    .superRefine(({ text, voiceId, avatar }, context) => {
      // Adding an issue does not end the check, so one parse can report both problems: an empty
      // avatar without text or voiceId gets the presenter message and the speech message.
      const refuse = (message: string) => context.addIssue({ code: 'custom', message })
      // The two tests are equal when both ids are missing or both are given, and either case is
      // refused. With actorId alone they are false and true, so the call passes.
      if (avatar && (avatar.actorId === undefined) === (avatar.imageAssetId === undefined)) {
        refuse('Give the avatar one presenter: actorId (quobrix avatar list) or imageAssetId.')
      }
      // An existing audio file replaces narration, so even one of text and voiceId is refused
      // beside it. Without that file both are needed, with or without an avatar.
      if (avatar?.audioAssetId !== undefined) {
        if (text !== undefined || voiceId !== undefined) {
          refuse('audioAssetId is what the presenter says: leave out text and voiceId.')
        }
      } else if (text === undefined || voiceId === undefined) {
        // audioAssetId exists only inside avatar, so the message offers it only when an avatar was
        // given.
        refuse(
          avatar
            ? 'Give text and voiceId, or audioAssetId for an audio file the presenter speaks.'
            : 'Give text and voiceId.',
        )
      }
    }),
} satisfies ToolRecord

/**
 * generateMedia checks only the form of modelId and of the input keys, not whether a model has
 * them, so the agent needs this listing first to get names that exist.
 */
export const listGenerationModels = {
  title: 'List generation models',
  effect: 'read',
  description: prose(`
    Lists the hosted generation models by modality: image, video, audio (music and sound effects) and voice.
    Each comes with what it is for, its prompt limits, its settings and its media inputs. Use the exact
    modelId, setting keys and input keys with generate_media.`),
  schema: z.strictObject({ modality: z.enum(['image', 'video', 'audio', 'voice']).optional() }),
} satisfies ToolRecord

/**
 * modelId is trimmed, then needs lower-case letters, a dot and a rest that starts with a letter or
 * digit: 'abc.x-1' passes, 'abc1.x' does not. `abort` on the length limit keeps the pattern from
 * running on an overlong id. An input key is one letter and up to 39 more letters or digits.
 * params and references default to empty, so code after parsing need not test for undefined.
 */
export const generateMedia = {
  title: 'Generate media',
  effect: 'service',
  description: prose(`
    Generates images, a video clip, music, sound effects or a voice take with one model from
    list_generation_models, on the hosted generation service after the person approves. references attach
    project images as model inputs: [{input, assetId}]. The call waits up to about 10 minutes; when it
    reports that the generation is still running, call again with the same operationId to keep waiting.
    Finished outputs are imported into Assets: place them with insert_media or place_audio. operationId
    names this work: send the same id, unchanged, on every retry, also in a later turn, so that the work
    never starts twice. A changed prompt or setting needs a new one.`),
  schema: z.strictObject({
    expectedRevision: optionalRevision,
    operationId,
    modelId: z
      .string()
      .trim()
      .min(3)
      .max(80, { abort: true })
      .regex(/^[a-z]+\.[a-z0-9][a-z0-9.-]*$/),
    prompt: z.string().trim().max(20_000).optional(),
    params: generationParamsSchema.default({}),
    references: z
      .array(z.strictObject({ input: z.string().regex(/^[a-zA-Z][a-zA-Z0-9]{0,39}$/), assetId: idSchema }))
      .max(16)
      .default([]),
  }),
} satisfies ToolRecord

/**
 * page and limit both stop at 20, so with 20 results a page one query reaches at most 400 results.
 */
export const searchStock = {
  title: 'Search stock media',
  effect: 'service',
  description: prose(`
    Searches Pexels stock video or images, sending only the query. It returns metadata and temporary result
    ids for import_stock, not the media itself. Look at an imported result before you describe it.`),
  schema: z.strictObject({
    expectedRevision: optionalRevision,
    kind: z.enum(['video', 'image']),
    query: trimmedText(100),
    page: z.int().min(1).max(20).default(1),
    limit: z.int().min(1).max(20).default(12),
    orientation: z.enum(['landscape', 'portrait', 'square']).optional(),
  }),
} satisfies ToolRecord

/**
 * The ids of a search are temporary, so an import belongs soon after it. The 128 MiB limit appears
 * only in the description; this schema cannot check it.
 */
export const importStock = {
  title: 'Import stock choice',
  effect: 'asset',
  description: prose(`
    Downloads one stock result, by resultId from search_stock, into Assets with its attribution. A file may
    have up to 128 MiB. Place it with insert_media.`),
  schema: z.strictObject({ expectedRevision: optionalRevision, resultId: idSchema }),
} satisfies ToolRecord
