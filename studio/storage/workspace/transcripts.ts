/*
 * Reads, stores and combines the transcripts of media. On disk each is an envelope, which the two
 * envelope functions turn into a `Transcript` and back; reading also cleans the segments, so
 * callers get them sorted and with valid times. A small cache holds what was read last and is
 * checked against the state of the file, so saving and deleting need not touch it. A transcript at
 * the legacy path is read only when there is no envelope. For a partial run, the clip ranges say
 * what to hear, and the merge puts the result into the earlier transcript.
 */
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import type { TimelineItem } from '@/document/records'
import type {
  SourceRange,
  Transcript,
  TranscriptEnvelope,
  TranscriptSegment,
  TranscriptWord,
} from '../records'
import { currentWorkspaceRoot, isScopeError } from '../session'
import { readAiOutput, writeAiOutput } from './ai-outputs'
import { aiOutputPath } from './paths'
import { mergeSourceRanges } from './source-ranges'
import { legacyTranscriptPath } from './stored-media'
import { walkFolders } from './walk-folders'
import { readJson, readWorkspaceFile, removeEntry } from './workspace-files'

/**
 * Compared with a normalized id, so it has to stay in lower case and without a slash.
 */
const HOSTED_MODEL = 'quobrix-cloud-v1'

/** An hour of speech is some 10,000 words. */
const MOST_KEPT = 8

const log = createLogger('Transcripts')

/** By medium: what was read last and the state of the file that it was read from. */
const readTranscripts = new LruCache<string, { file: string; transcript: Transcript }>({
  maxEntries: MOST_KEPT,
})

/** Never starts a transcription; `readOnly` rewrites nothing on disk. The same record until the file changes. */
export async function getTranscript(
  mediaId: string,
  options: { signal?: AbortSignal; readOnly?: boolean } = {},
): Promise<Transcript | null> {
  const { signal, readOnly } = options
  try {
    signal?.throwIfAborted()
    const root = currentWorkspaceRoot()
    const file = await readWorkspaceFile(root, aiOutputPath(mediaId, 'transcript'))
    // Taken before the content is read: a write in between leaves an outdated state in the cache,
    // and the next call reads again. Without a file it is null, which matches no cached entry.
    const state = file && `${file.lastModified}:${file.size}`
    const known = readTranscripts.get(mediaId)
    // Callers share this object, so changing it in place would change what the next one gets.
    if (known && known.file === state) return known.transcript
    const stored = (await readAiOutput(mediaId, 'transcript')) as TranscriptEnvelope | null
    signal?.throwIfAborted()
    if (!stored) return await readLegacyTranscript(mediaId)
    const transcript = fromTranscriptEnvelope({ ...stored, mediaId })
    // Building the envelope anew shows the names it would get today. One stored with the model
    // 'owner/whisper-base' would now say 'whisper-base', so it has old names.
    const { service, model } = toTranscriptEnvelope(transcript)
    const hasOldNames = stored.service !== service || stored.model !== model
    // One with old names is not cached, as the rewrite below changes the file and its state.
    if (!hasOldNames && state) readTranscripts.set(mediaId, { file: state, transcript })
    if (hasOldNames && !readOnly) await renameProvider(transcript)
    return transcript
  } catch (error) {
    // After an abort its own reason is thrown, not the wrapped error below.
    signal?.throwIfAborted()
    if (isScopeError(error)) throw error
    log.error(`getTranscript(${mediaId}) failed`, error)
    throw new Error(`Failed to load transcript: ${mediaId}`, { cause: error })
  }
}

/** Which of these media have one. */
export async function getTranscriptMediaIds(mediaIds: readonly string[]): Promise<Set<string>> {
  // Nothing to look for, so neither the workspace nor a walk is needed.
  if (mediaIds.length === 0) return new Set()
  const root = currentWorkspaceRoot()
  try {
    return new Set(await walkFolders('findMediaWithTranscript', { root, mediaIds }, mediaIds.length))
  } catch (error) {
    if (isScopeError(error)) throw error
    log.error('getTranscriptMediaIds failed', error)
    throw new Error('Failed to enumerate transcripts', { cause: error })
  }
}

/** Answers the transcript as it was stored. */
export async function saveTranscript(transcript: Transcript): Promise<Transcript> {
  const { mediaId } = transcript
  try {
    const { service, model, params, data } = toTranscriptEnvelope(transcript)
    const stored = await writeAiOutput(mediaId, 'transcript', { service, model, params, data })
    // Only once the new file is written, so a failed save keeps the old copy. Nobody waits for it,
    // and a failure is merely logged, because reading prefers the envelope.
    removeEntry(currentWorkspaceRoot(), legacyTranscriptPath(mediaId)).catch((error) => {
      log.warn(`legacy transcript cleanup failed for ${mediaId}`, error)
    })
    // Built from what was written, so the times are those of the stored envelope and invalid
    // segments are gone.
    return fromTranscriptEnvelope(stored)
  } catch (error) {
    if (isScopeError(error)) throw error
    log.error(`saveTranscript(${mediaId}) failed`, error)
    throw new Error(`Failed to save transcript: ${mediaId}`, { cause: error })
  }
}

/**
 * Both places have to go: with only the envelope removed, `getTranscript` would fall back to the
 * legacy file and the transcript would reappear.
 */
export async function deleteTranscript(mediaId: string): Promise<void> {
  const root = currentWorkspaceRoot()
  await removeEntry(root, aiOutputPath(mediaId, 'transcript'))
  await removeEntry(root, legacyTranscriptPath(mediaId))
}

/**
 * The normalized model id decides the service, while `modelVariant` keeps the id as it was given,
 * so that `fromTranscriptEnvelope` can restore it. A sync policy is stored only when it is
 * 'manual'.
 */
export function toTranscriptEnvelope(transcript: Transcript): TranscriptEnvelope {
  const { mediaId, language, outputMode, sourceRanges, captionSyncPolicy, quantization } = transcript
  const model = normalizeModelId(transcript.model)
  return {
    schemaVersion: 1,
    kind: 'transcript',
    mediaId,
    service: model === HOSTED_MODEL ? 'quobrix-captioning' : 'local-captioning',
    model,
    params: { quantization, language },
    createdAt: transcript.createdAt,
    updatedAt: transcript.updatedAt ?? transcript.createdAt,
    data: {
      language,
      ...(outputMode && { outputMode }),
      ...(sourceRanges && { sourceRanges }),
      ...(captionSyncPolicy === 'manual' && { captionSyncPolicy }),
      quantization,
      modelVariant: transcript.model,
      text: transcript.text,
      segments: transcript.segments,
    },
  }
}

/**
 * Optional fields that are missing stay out of the result instead of being set to undefined. A
 * missing quantization becomes 'hybrid' and a missing text becomes empty.
 */
export function fromTranscriptEnvelope(envelope: TranscriptEnvelope): Transcript {
  const { mediaId, data } = envelope
  return {
    id: mediaId,
    mediaId,
    model: data.modelVariant ?? envelope.model,
    ...(data.language && { language: data.language }),
    ...(data.outputMode && { outputMode: data.outputMode }),
    ...(data.sourceRanges && { sourceRanges: data.sourceRanges }),
    ...(data.captionSyncPolicy === 'manual' && { captionSyncPolicy: data.captionSyncPolicy }),
    quantization: data.quantization ?? 'hybrid',
    text: data.text ?? '',
    segments: normalizeTranscriptSegments(data.segments),
    createdAt: envelope.createdAt,
    updatedAt: envelope.updatedAt,
  }
}

/** Drops what is no segment or word; times are seconds. */
export function normalizeTranscriptSegments(value: unknown): TranscriptSegment[] {
  if (!Array.isArray(value)) return []
  const segments: TranscriptSegment[] = []
  for (const entry of value) {
    // Null for anything that is not an object with text and times, so `entry.words` is read only
    // from a real segment.
    const segment = normalizeSpan(entry)
    if (!segment) continue
    const words = Array.isArray(entry.words) ? entry.words.map(normalizeWord) : []
    const kept = words.filter((word: TranscriptWord | null) => word !== null)
    segments.push({ ...segment, ...(kept.length > 0 && { words: kept }) })
  }
  return segments.sort((one, other) => one.start - other.start)
}

/** What was heard in some ranges goes into the earlier transcript, when both come from the same kind of run. */
export function mergePartialTranscript(earlier: Transcript | null, made: Transcript): Transcript {
  // A run without ranges covered everything and replaces the earlier transcript whole.
  if (!earlier || !made.sourceRanges || !isFromSameRun(earlier, made)) return made
  const ranges = mergeSourceRanges(made.sourceRanges)
  // The middle of a segment decides, and the end of a range is exclusive. With the range 2–4, a
  // segment 1–4 (middle 2.5) is replaced, while 3–5 (middle 4) stays.
  const isHeardAgain = ({ start, end }: SourceRange) =>
    ranges.some((range) => (start + end) / 2 >= range.start && (start + end) / 2 < range.end)
  const segments = [...earlier.segments.filter((segment) => !isHeardAgain(segment)), ...made.segments].sort(
    (one, other) => one.start - other.start,
  )
  // The ranges of the new run are left out, since the result covers more. They return, joined with
  // the earlier ones, only if the earlier transcript was partial too.
  const { sourceRanges: _partial, ...rest } = made
  return {
    ...rest,
    ...(earlier.sourceRanges && { sourceRanges: mergeSourceRanges([...earlier.sourceRanges, ...ranges]) }),
    text: segments
      .map((segment) => segment.text)
      .filter(Boolean)
      .join(' '),
    segments,
    createdAt: earlier.createdAt,
  }
}

/** The stretches of source that the clips cover, merged. */
export function computeClipSourceRanges(
  clips: readonly TimelineItem[],
  timelineFps: number,
  fallbackSourceFps?: number,
): SourceRange[] {
  if (!isPositive(timelineFps)) throw new Error('Invalid timeline frame rate.')
  const fallbackFps = isPositive(fallbackSourceFps) ? fallbackSourceFps : timelineFps
  return mergeSourceRanges(
    clips.map((clip) => {
      const timing = clip as { sourceFps?: number; speed?: number; sourceStart?: number; sourceEnd?: number }
      // Only a missing rate falls back; a stored 0 is kept and throws below.
      const sourceFps = timing.sourceFps ?? fallbackFps
      const speed = timing.speed ?? 1
      if (!isPositive(sourceFps) || !isPositive(speed)) {
        throw new Error('The selected clip has invalid source timing.')
      }
      // Source positions count source frames, the duration counts timeline frames. With
      // `sourceStart` 50 at 25 fps and 48 frames at 24 fps and speed 1.5, the stretch is 2 to 2 +
      // 2 × 1.5 = 5; a `sourceEnd` of 100 cuts it to 4.
      const start = (timing.sourceStart ?? 0) / sourceFps
      const end = start + (clip.durationInFrames / timelineFps) * speed
      return {
        start,
        end: timing.sourceEnd === undefined ? end : Math.min(end, timing.sourceEnd / sourceFps),
      }
    }),
  )
}

/** Older builds stored other names of services and models. */
async function renameProvider(transcript: Transcript): Promise<void> {
  // A failed rewrite does not spoil the reading: the old names stay on disk, and the next read
  // that may write tries again.
  const { service, model, params, data } = toTranscriptEnvelope(transcript)
  try {
    await writeAiOutput(transcript.mediaId, 'transcript', { service, model, params, data })
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn(`provider-neutral transcript migration failed for ${transcript.mediaId}`, error)
  }
}

/**
 * The legacy file holds the bare transcript without an envelope. It is not moved here, but stays
 * until a save or a deletion removes it.
 */
async function readLegacyTranscript(mediaId: string): Promise<Transcript | null> {
  const stored = (await readJson(currentWorkspaceRoot(), legacyTranscriptPath(mediaId))) as Transcript | null
  return stored && { ...stored, id: mediaId, mediaId, segments: normalizeTranscriptSegments(stored.segments) }
}

/** Only then what was heard later can join the earlier transcript. Who names no language takes any. */
export function isFromSameRun(
  earlier: Transcript,
  made: Pick<Transcript, 'mediaId' | 'model' | 'language' | 'outputMode'>,
): boolean {
  // The language rule is one-sided: a new run in 'en' does not join an earlier transcript that
  // names none.
  return (
    earlier.mediaId === made.mediaId &&
    normalizeModelId(earlier.model) === normalizeModelId(made.model) &&
    (made.language === undefined || earlier.language === made.language) &&
    (earlier.outputMode ?? 'native') === (made.outputMode ?? 'native')
  )
}

/** Without the owner before the slash, in lower case. */
function normalizeModelId(model: string): string {
  // The match is greedy, so everything up to the last slash goes: 'a/b/Model' becomes 'model'.
  return model.trim().toLowerCase().replace(/.*\//s, '')
}

/**
 * Unlike a segment, a word with empty text is dropped. A confidence that is no finite number is
 * left out, but the word stays.
 */
function normalizeWord(value: unknown): TranscriptWord | null {
  const word = normalizeSpan(value)
  if (!word || word.text === '') return null
  const { confidence } = value as { confidence?: unknown }
  return Number.isFinite(confidence) ? { ...word, confidence: confidence as number } : word
}

/**
 * Accepts a span only if it starts at 0 or later and ends after its start, so 2–2 is refused. Null
 * and undefined are taken as an empty object and refused as well.
 */
function normalizeSpan(value: unknown): { text: string; start: number; end: number } | null {
  const { text, start, end } = (value ?? {}) as { text?: unknown; start?: unknown; end?: unknown }
  if (typeof text !== 'string' || !Number.isFinite(start) || !Number.isFinite(end)) return null
  if ((start as number) < 0 || (end as number) <= (start as number)) return null
  return { text: text.trim(), start: start as number, end: end as number }
}

function isPositive(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value) && value > 0
}
