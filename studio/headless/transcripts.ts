/*
 * Makes, stores and reuses the transcripts of media, and uses them to caption clips or to clean
 * speech. transcribeMedia is the core: it returns the stored transcript or has hear produce words,
 * lets the engine compose them into a transcript and writes that to the workspace. The two
 * commands reach it through ensureTranscripts, which goes from clip ids to their media. They call
 * the engine for the edit after that, so the transcripts are already in the workspace by then.
 */
import { removeFillers } from '@quobrix/agent-core/tools/speech'
import { counted } from '@quobrix/agent-core/wording/counted'
import type { Project } from '@/document/records'
import type { SourceRange, TranscriptEnvelope } from '@/storage/records'
import { type EngineCall, engineCall, type MethodAnswer, runEngine } from './engine-calls'
import { readJson } from './files'
import { CliError } from './lib/cli-error'
import { listOption, numberOption, type Options, type ParsedCommand } from './lib/engine-cli'
import { type HeardSpeech, whisperModelName, whisperRun } from './lib/heard-speech'
import { withScratchFolder } from './lib/scratch-folder'
import { withProjectIds } from './lib/whole-ids'
import { findMedium, readStoredTranscript, writeStoredTranscript } from './lib/workspace'
import { projectEdit, projectToEdit, required, requiredWorkspace } from './project-edits'
import { chooseEngine, transcribeHosted, transcribeLocal } from './speech-recognition'

/**
 * The fields from out onwards depend on the way taken: cached marks a reused transcript, while out
 * and engine come with a new one, and credits just when the engine reported them.
 */
interface TranscriptSummary {
  assetId: string
  model: string
  language?: string
  words: number
  segments: number
  /** Where it was stored. */
  out?: string
  cached?: true
  engine?: 'hosted' | 'whisper'
  credits?: number
}

interface HeardMedium extends HeardSpeech {
  engine: 'hosted' | 'whisper'
  /** The file of the whisper.cpp model. */
  modelFile?: string
}

/** Seconds of a pause that stay on each side. */
const PAD_SECONDS = 0.1

/**
 * Assumed for a --from file that does not name its model.
 */
const DEFAULT_MODEL_FILE = 'ggml-base.bin'

/** Makes the transcript that lies beside a medium, or reuses it. */
export async function transcribeMedia(
  options: Options,
  mediaId: string,
  { force = false, range }: { force?: boolean; range?: SourceRange } = {},
): Promise<TranscriptSummary> {
  const workspace = requiredWorkspace(options)
  const stored = force ? undefined : readStoredTranscript(workspace, mediaId)
  // Reuse ends here, before the medium is looked up or any engine is chosen, so it costs nothing.
  if (stored) return { ...transcriptSummary(mediaId, stored), cached: true }
  const file = soundFileOf(workspace, mediaId)
  // The scratch folder has to last as long as the engine works on its files; the transcript itself
  // goes to the workspace.
  return withScratchFolder('speech', async (scratch) => {
    const { words, language, engine, modelFile, credits } = await hear(options, file, scratch, range)
    // Keys without a value are left out and not sent as undefined. A hosted run has no modelFile
    // and so sends no model; "ggml-small.bin" is sent as "whisper-small".
    const { transcript } = await engineCall(options, 'composeTranscript', {
      mediaId,
      words,
      engine: engine === 'hosted' ? 'quobrix-cloud' : 'whisper-cpp',
      ...(modelFile && { model: whisperModelName(modelFile) }),
      ...(language && { language }),
      ...(range && { sourceRange: range }),
    })
    const made = transcript as TranscriptEnvelope
    const out = writeStoredTranscript(workspace, made)
    // Compared with undefined so that a run charged 0 credits still reports them.
    return { ...transcriptSummary(mediaId, made), out, engine, ...(credits !== undefined && { credits }) }
  })
}

/** The `captions` command. */
export async function captionsTask(parsed: ParsedCommand): Promise<object> {
  const { options } = parsed
  const { project, itemIds, write } = speechProject(options)
  // Has to finish before addCaptions, whose input names the clips but carries no transcripts.
  const transcripts = await ensureTranscripts(options, project, itemIds)
  const input = {
    project,
    itemIds,
    ...(options.style !== undefined && { recipeId: required(options, 'style') }),
    ...(options['track-id'] !== undefined && { trackId: required(options, 'track-id') }),
  }
  const answer = await engineCall(options, 'addCaptions', input, required(options, 'project'))
  const { updatedClipCount, captionIds } = answer as MethodAnswer & { updatedClipCount: number }
  return {
    out: await write(answer.project as Project),
    summary: `Captioned ${counted(updatedClipCount, 'clip')}.`,
    updatedClipCount,
    captionIds,
    transcripts,
  }
}

/** The `speech clean` command. Filler words are found in the transcripts. */
export async function speechCleanTask(parsed: ParsedCommand): Promise<object> {
  // Checked first, so that a wrong option fails before any transcription is started, which may
  // take long or cost credits.
  const request = speechCleaning(parsed)
  const { options } = parsed
  // Cutting pauses alone needs no words, so nothing is transcribed without --fillers.
  const transcripts =
    options.fillers === undefined
      ? []
      : await ensureTranscripts(options, request.input.project as Project, clipIds(options))
  const answer = await runEngine('cleanSpeech', request, parsed)
  return { ...answer, ...(transcripts.length > 0 && { transcripts }) }
}

function speechProject(options: Options) {
  return { ...projectToEdit(options), itemIds: clipIds(options) }
}

function clipIds(options: Options): string[] {
  const ids = listOption(options, 'ids') ?? []
  if (ids.length === 0) throw new CliError('usage', 'Pass --ids <clip ids>.')
  return ids
}

/** One after the other, each medium once; those that were made stay when a later one fails. */
async function ensureTranscripts(
  options: Options,
  project: Project,
  named: readonly string[],
): Promise<TranscriptSummary[]> {
  // The ids as typed go through withProjectIds before they are compared with the items.
  const { itemIds } = withProjectIds(project, { itemIds: named })
  const items = project.timeline?.items ?? []
  // A clip that is not found or has no medium, such as a title, adds nothing and raises no error
  // here.
  const mediaIds = itemIds.flatMap((id) => items.find((item) => item.id === id)?.mediaId ?? [])
  const summaries: TranscriptSummary[] = []
  // The set keeps the order of the clips. Three clips of media A, B and A give two summaries, A
  // then B.
  for (const mediaId of new Set(mediaIds)) summaries.push(await transcribeMedia(options, mediaId))
  return summaries
}

function soundFileOf(workspace: string, mediaId: string): string {
  const medium = findMedium(workspace, mediaId)
  if (!medium) throw new CliError('not_found', `No media “${mediaId}” in the workspace library.`)
  const { file, metadata } = medium
  // Refused just when the metadata shows there is no sound: neither an audio type nor an audio
  // codec. A medium without metadata is let through for the engine to try.
  if (metadata && !metadata.mimeType.startsWith('audio/') && !metadata.audioCodec) {
    throw new CliError('invalid_input', `${metadata.fileName} has no sound to transcribe.`)
  }
  return file
}

async function hear(
  options: Options,
  file: string,
  scratch: string,
  range?: SourceRange,
): Promise<HeardMedium> {
  // An option that was not given stays undefined; one that was given has to pass required.
  const textOf = (key: string) => (options[key] === undefined ? undefined : required(options, key))
  const asked = textOf('language')
  // No language means that the engine detects it, so "auto" is turned into that.
  const language = asked === 'auto' ? undefined : asked
  // Words from a file replace listening: no engine is chosen and none is run, though the medium
  // must still exist, as its file was looked up before.
  if (options.from !== undefined) {
    const output = readJson(required(options, 'from'), 'whisper.cpp output') as object
    const heard = readWhisperOutput(output, range)
    // The asked language comes first in the object, so one found in the output takes its place.
    return { language, ...heard, engine: 'whisper', modelFile: heard.model ?? DEFAULT_MODEL_FILE }
  }
  const chosen = chooseEngine(textOf('engine'), textOf('model'))
  const listening = { file, scratch, ...(range && { range }), ...(language && { language }) }
  if (chosen.engine === 'hosted') {
    // No modelFile is set, which is how the caller knows to send no model name.
    return { ...(await transcribeHosted({ ...listening, ...chosen })), engine: 'hosted' }
  }
  const heard = await transcribeLocal({ ...listening, ...chosen })
  // The model reported by the run is preferred to the one that was chosen.
  return { language, ...heard, engine: 'whisper', modelFile: heard.model ?? chosen.model }
}

function readWhisperOutput(output: object, range?: SourceRange): HeardSpeech {
  try {
    // Any error while reading the output means the wrong kind of file, so the user gets one plain
    // message in place of a parsing error.
    return whisperRun(output, range)
  } catch {
    throw new CliError('invalid_input', 'The file of --from is not the full JSON that whisper.cpp writes.')
  }
}

/**
 * Segments without a words list count as 0 words: lists of 3 and 2 words and a segment without one
 * give 5 words in 3 segments.
 */
function transcriptSummary(assetId: string, { model, data }: TranscriptEnvelope): TranscriptSummary {
  const { language, segments } = data
  return {
    assetId,
    model,
    ...(language && { language }),
    words: segments.reduce((sum, { words = [] }) => sum + words.length, 0),
    segments: segments.length,
  }
}

/** What `speech clean` asks of the page; filler words are found in the stored transcripts. */
function speechCleaning({ options }: ParsedCommand): EngineCall {
  const itemIds = listOption(options, 'ids') ?? []
  if (itemIds.length === 0) throw new CliError('usage', 'Pass --ids <clip ids>.')
  const pause = numberOption(options, 'pauses')
  const { fillers } = options
  // Tested against undefined and not for truth, so that a pause of 0 is not taken for a missing
  // option.
  if (pause === undefined && fillers === undefined) {
    throw new CliError('usage', 'Pass --pauses <seconds>, --fillers <preset>, or both.')
  }
  // The schema of the tool decides which presets exist, but the message lists them by hand and has
  // to be kept in step.
  if (fillers !== undefined && !removeFillers.schema.shape.preset.safeParse(fillers).success) {
    throw new CliError('usage', '--fillers is conservative, balanced or aggressive.')
  }
  // Options are in seconds and the engine takes whole milliseconds: --pauses 0.6 without --pad
  // gives minSilenceMs 600 and paddingMs 100.
  const milliseconds = (seconds: number) => Math.round(seconds * 1000)
  const input = {
    itemIds,
    ...(pause !== undefined && {
      pauses: {
        minSilenceMs: milliseconds(pause),
        paddingMs: milliseconds(numberOption(options, 'pad', PAD_SECONDS)),
      },
    }),
    ...(fillers !== undefined && { fillers }),
  }
  // Picks what the command reports from the answer. The ids there are called pieces here to keep
  // them apart from the itemIds that were asked for.
  return projectEdit(options, input, ({ removed, seconds, itemIds: pieces }) => ({
    removed,
    seconds,
    itemIds: pieces,
  }))
}
