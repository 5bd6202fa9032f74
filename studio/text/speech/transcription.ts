/*
 * Turns a medium's sound into a stored transcript, for the whole source or for chosen ranges. A
 * request is checked, reduced to settings and ranges, and queued under a key made from them, so
 * equal requests share one run. The run loads the medium and its sound, lets a recognizer listen
 * to what is still missing, saves the result and then brings the captions on the timeline up to
 * date unless that is deferred. The job function wraps this with the library's status and
 * progress, one retry on a smaller model, and a quiet result for a cancelled request.
 */
import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { isAbortError } from '@/base/failures'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { needsCustomAudioDecoder } from '@/storage/library/audio-codecs'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaFileById, getMediaMetadataById } from '@/storage/library/media-lookup'
import { audioCodecOf } from '@/storage/library/post-import'
import type { MediaMetadata, SourceRange, Transcript } from '@/storage/records'
import { getMedia } from '@/storage/workspace/media-records'
import { mergeSourceRanges, subtractSourceRanges } from '@/storage/workspace/source-ranges'
import {
  computeClipSourceRanges,
  getTranscript,
  isFromSameRun,
  mergePartialTranscript,
  saveTranscript,
} from '@/storage/workspace/transcripts'
import { isSpeechClip } from '../captions/caption-items'
import { hostedRecognizer } from './hosted-recognizer'
import { ModelUnavailableError, type SpeechSegment, speechPorts, type TranscriptionProgress } from './ports'
import {
  type AttachResult,
  type CaptionAttachOptions,
  enablePreparedTranscriptCaptions,
  syncTranscriptCaptions,
} from './transcript-attachment'
import { assertTranscribable, sourceCuesOf } from './transcript-captions'
import { FALLBACK_MODEL, HOSTED_MODEL, LARGE_MODEL, type OutputMode } from './transcription-models'
import { queueTranscription, type TranscriptionListener } from './transcription-queue'
import { createTranscript } from './transcripts'

export interface TranscriptionOptions extends TranscriptionListener {
  /** Only what these clips play. */
  clipIds?: readonly string[]
  /**
   * Wins over clipIds when both are given. With neither, the whole source is heard.
   */
  sourceRanges?: readonly SourceRange[]
  /** One on the device when absent: no sound leaves it unless the person chose the hosted service. */
  model?: string
  /**
   * Taken as "hybrid" when absent. A stored transcript with another value is not reused for
   * ranges.
   */
  quantization?: string
  /** Found out by the model when absent. */
  language?: string
  /**
   * Native when absent. Romanized output is refused for any model but the hosted one.
   */
  outputMode?: OutputMode
  /** Hears again what has been heard. */
  forceTranscription?: boolean
  /** What is heard goes into the transcript that there is, whichever model made that. */
  joinsTranscript?: boolean
  /** The captions on the timeline stay as they are. */
  deferTimelineSync?: boolean
  /**
   * Stops this request. The run itself listens to the signal that the queue gives it.
   */
  signal?: AbortSignal
}

/**
 * Copied into the transcript that is made, and compared with a stored one to decide whether that
 * can be continued.
 */
type TranscriptionSettings = Pick<
  Transcript,
  'mediaId' | 'model' | 'quantization' | 'language' | 'outputMode'
>

interface TranscriptionRun {
  settings: TranscriptionSettings
  options: TranscriptionOptions
  /** Absent for the whole source. */
  sourceRanges?: SourceRange[]
  /**
   * Comes from the queue together with onProgress and not from the options, since one run may
   * serve several requests.
   */
  signal: AbortSignal
  onProgress(event: TranscriptionProgress): void
}

interface HeardSpeech {
  segments: readonly SpeechSegment[]
  /** The one that was asked for, else the one that was found out. */
  language?: string
}

/** Rounding leaves slivers between ranges that touch. */
const SHORTEST_RANGE_SECONDS = 0.02

/**
 * No member uses `this`, so each can be taken off the object and called alone.
 */
export const mediaTranscriptionService = {
  transcribeMedia,
  getTranscript,
  enablePreparedTranscriptCaptions,
  /** From the stored transcript. */
  async enableTranscriptCaptions(mediaId: string, options?: CaptionAttachOptions): Promise<AttachResult> {
    // Nothing is transcribed here: a medium without a stored transcript is an error.
    const transcript = await getTranscript(mediaId)
    if (!transcript) throw new TextError(newReason('errors.noTranscript'))
    // An hour of speech has thousands of lines: they are worked out in a turn of their own, and kept for the edit.
    sourceCuesOf(transcript)
    await yieldToBrowserEventLoop()
    return enablePreparedTranscriptCaptions(mediaId, transcript, options)
  },
}

/** Transcribes, stores and keeps the medium's status up to date. Throws on failure. */
export async function runMediaTranscriptionJob(
  mediaId: string,
  options: TranscriptionOptions & { onModelFallback?(from: string, to: string): void } = {},
): Promise<{ status: 'completed'; transcript: Transcript } | { status: 'cancelled' }> {
  const { setTranscriptStatus, clearTranscriptProgress, transcriptStatus } = MediaLibraryStore.getState()
  // Read before the run changes it, because a cancelled or failed job needs it to restore the
  // status.
  const before = transcriptStatus[mediaId] ?? 'idle'
  // Takes the model as an argument so that the retry differs from the first attempt in nothing
  // else.
  const run = (model = options.model) =>
    transcribeMedia(mediaId, {
      ...options,
      model,
      // This and onProgress replace the caller's callbacks from the spread above, so each has to
      // pass the event on itself.
      onQueueStatusChange(status) {
        options.onQueueStatusChange?.(status)
        setTranscriptStatus(mediaId, status === 'queued' ? 'queued' : 'transcribing')
        showProgress(mediaId, { stage: status === 'queued' ? 'queued' : 'decoding', progress: 0 })
      },
      onProgress(event) {
        options.onProgress?.(event)
        showProgress(mediaId, event)
      },
    })
  try {
    // Only a large model that is unavailable gets a second attempt. A failure of that attempt is
    // not caught here but goes to the outer catch, so there is no further fallback.
    const transcript = await run().catch((error) => {
      if (options.model !== LARGE_MODEL || !(error instanceof ModelUnavailableError)) throw error
      options.onModelFallback?.(LARGE_MODEL, FALLBACK_MODEL)
      return run(FALLBACK_MODEL)
    })
    setTranscriptStatus(mediaId, 'ready')
    return { status: 'completed', transcript }
  } catch (error) {
    // The signal is asked as well, so that a stopped request counts as cancelled whatever error it
    // ended with.
    if (isAbortError(error) || options.signal?.aborted) {
      setTranscriptStatus(mediaId, before)
      return { status: 'cancelled' }
    }
    // A failed new attempt does not hide a transcript that was ready before. From "idle" the
    // status becomes "error".
    setTranscriptStatus(mediaId, before === 'ready' ? 'ready' : 'error')
    throw error
  } finally {
    // Runs for success, cancel and failure alike, so no stale progress stays behind.
    clearTranscriptProgress(mediaId)
  }
}

function showProgress(mediaId: string, event: TranscriptionProgress): void {
  // The updater starts from the current state, which keeps the progress of other media that
  // changed in the meantime.
  MediaLibraryStore.setState(({ transcriptProgress }) => ({
    transcriptProgress: { ...transcriptProgress, [mediaId]: event },
  }))
}

/**
 * Checks that need no loading happen before the queue, so a bad request fails without waiting its
 * turn. As the function is async, they still reach the caller as a rejection.
 */
async function transcribeMedia(mediaId: string, options: TranscriptionOptions = {}): Promise<Transcript> {
  const { signal, forceTranscription, deferTimelineSync } = options
  signal?.throwIfAborted()
  const { model = FALLBACK_MODEL, quantization = 'hybrid' } = options
  const { language, outputMode = 'native' } = options
  if (outputMode === 'romanized' && model !== HOSTED_MODEL) {
    throw new TextError(newReason('errors.latinSignIn'))
  }
  const settings = { mediaId, model, quantization, language: language || undefined, outputMode }
  // The clips are looked up only when no ranges are given. An empty clip list still counts as
  // given, and the lookup refuses it.
  const { sourceRanges = options.clipIds && resolveTranscriptionRanges(mediaId, options.clipIds) } = options
  const ranges = sourceRanges && mergeSourceRanges(sourceRanges)
  // Each part that tells two results apart belongs in the key. A request for 0 to 2 seconds with
  // the defaults gives "media:whisper-small:hybrid:auto:native:0-2:false:false".
  const key = [
    ...[mediaId, model, quantization, language || 'auto', outputMode],
    ranges?.map(({ start, end }) => `${start}-${end}`).join(',') ?? 'whole',
    ...[Boolean(forceTranscription), Boolean(deferTimelineSync)],
  ].join(':')
  // The context brings the run's signal and progress callback. The options go along separately so
  // that the queue can report to this caller.
  return queueTranscription(
    key,
    (context) => executeTranscriptionJob({ settings, options, sourceRanges: ranges, ...context }),
    options,
  )
}

function resolveTranscriptionRanges(mediaId: string, clipIds: readonly string[]): SourceRange[] {
  // A set, so that an id given twice counts once. Otherwise the comparison of lengths below would
  // report a clip as gone.
  const wanted = new Set(clipIds)
  const clips = ItemsStore.getState().items.filter(
    (item) => wanted.has(item.id) && isSpeechClip(item) && item.mediaId === mediaId,
  )
  // All or nothing: one id that is missing, holds no speech or plays another medium fails the
  // request. The test for zero is needed for an empty list, where 0 < 0 would let it through.
  if (clips.length === 0 || clips.length < wanted.size) {
    throw new TextError(newReason('errors.captionClipsGone'))
  }
  if (clips.some((clip) => clip.isReversed)) {
    throw new TextError(newReason('errors.captionsFirst'))
  }
  // Turns timeline frames into source seconds: at 30 frames a second, a clip at frames 90 to 150
  // that plays the source in step gives 3 to 5.
  return computeClipSourceRanges(clips, useTimelineStore.getState().fps, getMediaMetadataById(mediaId)?.fps)
}

/**
 * The signal is checked after each wait, so a stopped run does not go on to load the file, prepare
 * the sound or start the recognizer.
 */
async function executeTranscriptionJob(run: TranscriptionRun): Promise<Transcript> {
  const { settings, options, signal, sourceRanges } = run
  const { mediaId } = settings
  const media = await getMedia(mediaId)
  if (!media) throw new TextError(reasonOf(`Media not found: ${mediaId}`, 'errors.assetGone'))
  signal.throwIfAborted()
  // Only ranges that the caller gave are handed over. Those worked out from clips may run past the
  // end and are cut later.
  assertTranscribable({ sourceRanges: options.sourceRanges }, media)
  const file = await getMediaFileById(mediaId)
  if (!file) throw new TextError(reasonOf(`Could not load media file: ${media.fileName}`, 'errors.notOpened'))
  signal.throwIfAborted()
  const sound = await resolveTranscriptionBlob(media, file)
  signal.throwIfAborted()
  if (sourceRanges) return executeScopedTranscription(run, sound, media.duration, sourceRanges)
  return persistTranscriptSegments(run, await collectTranscript(run, sound, media.duration))
}

async function resolveTranscriptionBlob(media: MediaMetadata, file: Blob): Promise<Blob> {
  const codec = audioCodecOf(media)
  // Most of the work is skipped for a codec that can be read directly: the file itself is used.
  // Otherwise the prepared audio is fetched by the medium's id, and a failure keeps its cause.
  if (!needsCustomAudioDecoder(codec)) return file
  try {
    return await speechPorts.conformedAudio(media.id)
  } catch (cause) {
    const message = `Failed to prepare ${codec} audio for transcription`
    throw new TextError(reasonOf(message, 'errors.soundUnread'), { cause })
  }
}

/** Only what an earlier run of the same kind has not heard. */
async function executeScopedTranscription(
  run: TranscriptionRun,
  sound: Blob,
  duration: number,
  ranges: readonly SourceRange[],
): Promise<Transcript> {
  const { settings, options } = run
  // Force leaves the stored transcript out of the comparison only. The new words are still merged
  // into it when they are saved.
  const stored = options.forceTranscription ? null : await getTranscript(settings.mediaId)
  const earlier = stored?.quantization === settings.quantization && isContinuedBy(stored, run) ? stored : null
  // A transcript without ranges covers the whole source, so nothing can be missing.
  if (earlier && !earlier.sourceRanges) return earlier
  // Cuts at the medium's end: 7 to 10 of an 8 second medium becomes 7 to 8. A duration of 0 sets
  // no limit.
  const playable = ranges.map(({ start, end }) => ({
    start,
    end: duration > 0 ? Math.min(end, duration) : end,
  }))
  // A range that starts at or after the end is empty once cut, and a single one fails the request.
  if (playable.some(({ start, end }) => end <= start)) {
    throw new TextError(newReason('errors.silentRange'))
  }
  // With 0 to 2 stored and 0 to 2.01 wanted, the 0.01 seconds left over are under the limit and
  // are not heard.
  const missing = subtractSourceRanges(playable, earlier?.sourceRanges ?? []).filter(
    ({ start, end }) => end - start >= SHORTEST_RANGE_SECONDS,
  )
  let transcript = earlier
  // One range at a time, each saved before the next begins, so a stop or failure halfway keeps
  // what was already heard. Each save merges with the store, so the last one returned holds them
  // all.
  for (const range of missing) {
    run.signal.throwIfAborted()
    transcript = await persistTranscriptSegments(
      run,
      await collectTranscript(run, sound, duration, range),
      range,
    )
  }
  // Reached when nothing earlier fits and each wanted range is too short to be heard.
  if (!transcript)
    throw new TextError(reasonOf('No transcript found for the selected source range.', 'errors.noTranscript'))
  return transcript
}

async function collectTranscript(
  { settings, signal, onProgress }: TranscriptionRun,
  sound: Blob,
  durationSeconds: number,
  sourceRange?: SourceRange,
): Promise<HeardSpeech> {
  const { model, language, quantization, outputMode } = settings
  const recognizer = model === HOSTED_MODEL ? hostedRecognizer : speechPorts.speechRecognizer
  // A requested language stays. Without one the first language found is kept, and later reports do
  // not change it.
  let spoken = language
  const stream = recognizer.transcribe(sound, {
    onLanguage: (found) => {
      spoken ??= found
    },
    model,
    language,
    quantization,
    outputMode,
    durationSeconds,
    signal,
    onProgress,
    ...(sourceRange && { sourceRange }),
  })
  const segments = await stream.collect()
  // Without this check, a run stopped while the last segments came in would still be saved.
  signal.throwIfAborted()
  return { segments, language: spoken }
}

/** What was heard in a range goes into the transcript that there is. */
async function persistTranscriptSegments(
  run: TranscriptionRun,
  { segments, language }: HeardSpeech,
  range?: SourceRange,
): Promise<Transcript> {
  const { settings, options } = run
  // Read again for each range, since the previous range has just changed the store. A whole-source
  // run takes no earlier transcript and so replaces it.
  const earlier = range ? await getTranscript(settings.mediaId) : null
  const isContinued = earlier !== null && isContinuedBy(earlier, run)
  // A continued transcript keeps its model and language: if "en" is stored and the new range turns
  // out "de", the result still says "en". A deferred sync also marks the transcript as manual.
  const made = createTranscript(
    {
      ...settings,
      // Some words of another language divide no transcript.
      ...(isContinued ? { model: earlier.model, language: earlier.language } : { language }),
      ...(range && { sourceRanges: [range] }),
    },
    segments,
    !options.deferTimelineSync,
  )
  // Saving comes before the caption sync, so the captions are made from what the store returned.
  const stored = await saveTranscript(mergePartialTranscript(earlier, made))
  if (!options.deferTimelineSync) syncTranscriptCaptions(stored)
  return stored
}

function isContinuedBy(earlier: Transcript, { settings, options }: TranscriptionRun): boolean {
  // With joinsTranscript the earlier model stands in for the requested one, so a difference in
  // model cannot part them. The other settings are still compared.
  const { model } = options.joinsTranscript ? earlier : settings
  return isFromSameRun(earlier, { ...settings, model })
}
