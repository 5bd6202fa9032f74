/*
 * Finds the quiet stretches of source that clips play and reports them by medium. Clips are
 * gathered into merged source spans, and two runners take media from one queue. In speech mode the
 * pauses come from word times alone; in signal mode the sound is read, gaps between known words
 * are judged by its level, and spans without words go to the detector in a worker. An abort
 * rejects the whole analysis, while other failures mark just the medium concerned. The results are
 * in source seconds and change nothing on the timeline.
 */
import { askNewWorker } from '@/base/ask-worker'
import { groupBy } from '@/base/group-by'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { reasonOf, TextError } from '@/base/text-error'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { isNumber } from '@/document/values/stored-fields'
import { playedSource } from '@/editing/clips/time-lanes'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import type { SourceRange, TranscriptWord } from '@/storage/records'
import { mergeSourceRanges } from '@/storage/workspace/source-ranges'
import { getTranscript } from '@/storage/workspace/transcripts'
import { isSpeechClip } from '../captions/caption-items'
import { speechPorts } from './ports'
import { findQuietPauses, type LevelTrack, levelBetween, speechLevelOf } from './quiet-pauses'
import type { SilenceWorkerAnswer, SilenceWorkerRequest } from './silence-detection.worker'
import { findSilences, type SilenceSettings } from './silence-detector'

/** Stored settings of older builds name a threshold and one padding for both sides. */
type SilenceRequest = Partial<SilenceSettings> & { thresholdDb?: number; paddingMs?: number }

/** Stretches of one medium, in source seconds. */
interface SilenceTarget {
  mediaId: string
  spans: SourceRange[]
}

interface SilenceOptions {
  signal?: AbortSignal
  onProgress?(fraction: number): void
  /** The words of the stored transcript, unless the caller has others. */
  words?(mediaId: string): Promise<TranscriptWord[]>
}

/**
 * Used for each field a request leaves out. With the padding of 100 ms on both sides, a silence of
 * 500 ms between two words loses its middle 300 ms.
 */
export const DEFAULT_SILENCE_REMOVAL_SETTINGS: SilenceSettings = {
  mode: 'signal',
  windowMs: 20,
  smoothingMs: 60,
  autoThresholds: true,
  silenceThresholdDb: -45,
  audioThresholdDb: -38,
  minSilenceMs: 500,
  minAudioMs: 80,
  paddingStartMs: 100,
  paddingEndMs: 100,
}

/** Media whose sound is decoded at the same time. */
const MOST_RUNNERS = 2
/** A pause is a little longer than asked for, or a limit taken from a check would leave what the check finds. */
const ROUNDING_SECONDS = 1e-6

const log = createLogger('SilenceDetection')

interface FoundSilence {
  rangesByMediaId: Record<string, SourceRange[]>
  analyzedMediaIds: string[]
  failedMediaIds: string[]
}

/** Quiet stretches of what the clips play. */
export function analyzeSilenceForItems(
  itemIds: readonly string[],
  request: SilenceRequest,
  options?: SilenceOptions,
): Promise<FoundSilence> {
  return analyzeSilence(silenceTargets(itemIds), request, options)
}

/** Nothing leaves the device. One medium that fails does not stop the others. */
export async function analyzeSilence(
  targets: readonly SilenceTarget[],
  request: SilenceRequest,
  options: SilenceOptions = {},
): Promise<FoundSilence> {
  const { signal, onProgress } = options
  const settings = resolveSilenceSettings(request)
  // Null stands for failed and is replaced on success. Each medium starts that way, so one that
  // throws needs no further entry.
  const results = new Map<string, SourceRange[] | null>(targets.map(({ mediaId }) => [mediaId, null]))
  // A copy that both runners share. Taking a target is a single synchronous shift, so no target is
  // handled twice, and the caller's list stays as it was.
  const waiting = [...targets]
  let done = 0
  const run = async () => {
    for (let target = waiting.shift(); target; target = waiting.shift()) {
      signal?.throwIfAborted()
      const { mediaId } = target
      try {
        const find = settings.mode === 'speech' ? pausesBetweenWords : quietSound
        results.set(mediaId, await find(target, settings, options))
      } catch (reason) {
        // After an abort any error may surface here; throwing the abort keeps it from being logged
        // as a failure of the medium.
        signal?.throwIfAborted()
        // An abort raised further down ends the run too, even where the caller passed no signal.
        if (reason instanceof DOMException && reason.name === 'AbortError') throw reason
        log.warn('Silence detection failed for media', { mediaId, reason })
      }
      // Counts a failed medium as done, so the fraction reaches 1 whatever fails.
      onProgress?.(++done / targets.length)
    }
  }
  await Promise.all(Array.from({ length: MOST_RUNNERS }, run))
  // With no targets the loop never reports, so a progress display would otherwise not be told of
  // the end.
  if (targets.length === 0) onProgress?.(1)
  // An empty list is not null: a medium without silence is listed as analysed, yet gets no entry
  // in rangesByMediaId.
  const found = [...results].filter((entry): entry is [string, SourceRange[]] => entry[1] !== null)
  return {
    rangesByMediaId: Object.fromEntries(found.filter(([, ranges]) => ranges.length > 0)),
    analyzedMediaIds: found.map(([mediaId]) => mediaId),
    failedMediaIds: [...results].flatMap(([mediaId, ranges]) => (ranges ? [] : [mediaId])),
  }
}

function silenceTargets(itemIds: readonly string[]): SilenceTarget[] {
  const { itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const clips = itemIds.map((id) => itemById.get(id)).filter(isSpeechClip)
  const spanOf = (clip: TimelineItem): SourceRange => {
    // The played stretch comes in frames of the source, so it is divided by the source rate, and
    // by the timeline rate only where none is known. Frames 600 to 750 at 30 a second are 20 to 25
    // s.
    const { start, end } = playedSource(clip, fps)
    const sourceFps = clip.sourceFps ?? fps
    return { start: start / sourceFps, end: end / sourceFps }
  }
  // One target per medium, with spans merged so that a picture and its linked sound are not
  // analysed twice.
  return Array.from(
    groupBy(clips, ({ mediaId }) => mediaId),
    ([mediaId, played]) => ({ mediaId, spans: mergeSourceRanges(played.map(spanOf)) }),
  )
}

/** Where words are known, their pauses are judged; elsewhere the sound alone. */
async function quietSound(
  { mediaId, spans }: SilenceTarget,
  settings: SilenceSettings,
  { signal, words: readWords = storedWords }: SilenceOptions,
): Promise<SourceRange[]> {
  const source = await resolveMediaUrl(mediaId)
  if (!source) throw new TextError(reasonOf('Could not load media for silence detection', 'errors.notOpened'))
  const level = await speechPorts.soundLevels(source, spans, signal)
  signal?.throwIfAborted()
  if (!level)
    throw new TextError(reasonOf('Could not read the sound for silence detection', 'errors.soundUnread'))

  // Words are a help and not a condition: if reading them fails, the sound alone decides. They are
  // sorted because wordGaps takes the first and last entries as the outermost words.
  const words = (await readWords(mediaId).catch(() => [])).toSorted((a, b) => a.start - b.start)
  // A word belongs to a span as soon as they overlap, even by a trace; wordGaps sorts out the
  // traces.
  const spoken = spans.map((span) => ({
    span,
    words: words.filter((word) => word.start < span.end && word.end > span.start),
  }))
  const allSpoken = spoken.flatMap((entry) => entry.words)
  // One speech level for the whole medium, from the words of its spans together, so a span with
  // few words is measured by the same yardstick as the others.
  const speechLevel = speechLevelOf(level, allSpoken) ?? 0
  const gapLevel = (start: number, end: number) => levelBetween(level, start, end)
  const pauses = spoken.flatMap((entry) => wordGaps(entry.span, entry.words, settings, gapLevel, speechLevel))
  // Decided span by span: one medium can have some spans judged by words and others by the
  // detector.
  const wordless = spoken.filter((entry) => entry.words.length === 0).map((entry) => entry.span)
  const silences = wordless.length > 0 ? await detectInWorker(level, wordless, settings, signal) : []
  // The two lists were made apart and can interleave in time, so they are put in order here.
  return [...pauses, ...silences].sort((a, b) => a.start - b.start)
}

/** From word times alone; only where somebody listened. */
async function pausesBetweenWords(
  { mediaId, spans }: SilenceTarget,
  settings: SilenceSettings,
  { signal }: SilenceOptions,
): Promise<SourceRange[]> {
  const transcript = await getTranscript(mediaId, { signal, readOnly: true })
  const words = transcript?.segments.flatMap((segment) => segment.words ?? []) ?? []
  // Cuts each span down to what was transcribed, since missing words elsewhere do not mean
  // silence. A span of 10 to 40 s with a transcript of 0 to 25 s leaves 10 to 25. Without recorded
  // ranges the span counts as heard in full.
  const heard = spans.flatMap((span) =>
    (transcript?.sourceRanges ?? [span]).flatMap((range) => {
      const part = { start: Math.max(span.start, range.start), end: Math.min(span.end, range.end) }
      return part.end > part.start ? [part] : []
    }),
  )
  return heard.flatMap((span) => {
    const inside = words.filter((word) => word.start < span.end && word.end > span.start)
    // No sound is read in this mode, so each gap is given the lowest possible level and its length
    // is what decides.
    return wordGaps(span, inside, settings, () => Number.NEGATIVE_INFINITY, 0)
  })
}

/** The pauses less what stays of them beside the words. */
function wordGaps(
  span: SourceRange,
  words: readonly SourceRange[],
  { minSilenceMs, paddingStartMs, paddingEndMs }: SilenceSettings,
  levelOf: (start: number, end: number) => number | null,
  speechLevel: number,
): SourceRange[] {
  // A minimum of 500 ms becomes 0.499999 s, so a pause of that very length survives rounding.
  const minSeconds = minSilenceMs / 1000 - ROUNDING_SECONDS
  const bounds = { from: span.start, to: span.end }
  // Of a word that was cut out a trace may be left: kept with some silence beside it, that would flash by.
  const spoken = words.filter((word) => {
    const middle = (word.start + word.end) / 2
    return middle >= span.start && middle < span.end
  })
  // Just the words whose middle lies in the span can ask for padding; with none of them both stay
  // undefined.
  const [first, last] = [spoken[0], spoken.at(-1)]
  // The search itself still sees the traces, which the padding ignores. A pause of 2 to 4 s
  // between words becomes 2.1 to 3.9; one with no such word before it is drawn out to the span
  // start, and likewise to the span end. Pauses that the padding uses up are dropped.
  return findQuietPauses(words, levelOf, minSeconds, speechLevel, bounds)
    .map(({ start, end }) => ({
      start: first && first.start < start ? start + paddingStartMs / 1000 : span.start,
      end: last && last.end > end ? end - paddingEndMs / 1000 : span.end,
    }))
    .filter(({ start, end }) => end > start)
}

async function storedWords(mediaId: string): Promise<TranscriptWord[]> {
  // Segments stored without word times add nothing, and a medium without a transcript gives an
  // empty list, which leads to the detector.
  const transcript = await getTranscript(mediaId, { readOnly: true })
  return transcript?.segments.flatMap((segment) => segment.words ?? []) ?? []
}

/** With every field, none below what makes sense. */
function resolveSilenceSettings(request: SilenceRequest): SilenceSettings {
  const defaults = DEFAULT_SILENCE_REMOVAL_SETTINGS
  // Takes the first value that is a number and then raises it to the lowest allowed. A windowMs of
  // 0 is a number, so it becomes 1 and not the default of 20.
  const pick = (lowest: number, ...values: [...(number | undefined)[], number]) =>
    Math.max(lowest, values.find(isNumber) ?? lowest)
  // Serves either side that has no padding of its own: paddingMs 50 with paddingStartMs 200 gives
  // 200 and 50.
  const { paddingMs } = request
  return {
    mode: request.mode ?? defaults.mode,
    autoThresholds: request.autoThresholds ?? defaults.autoThresholds,
    windowMs: pick(1, request.windowMs, defaults.windowMs),
    smoothingMs: pick(0, request.smoothingMs, defaults.smoothingMs),
    silenceThresholdDb: pick(
      Number.NEGATIVE_INFINITY,
      request.silenceThresholdDb,
      request.thresholdDb,
      defaults.silenceThresholdDb,
    ),
    audioThresholdDb: pick(Number.NEGATIVE_INFINITY, request.audioThresholdDb, defaults.audioThresholdDb),
    minSilenceMs: pick(1, request.minSilenceMs, defaults.minSilenceMs),
    minAudioMs: pick(1, request.minAudioMs, defaults.minAudioMs),
    paddingStartMs: pick(0, request.paddingStartMs, paddingMs, defaults.paddingStartMs),
    paddingEndMs: pick(0, request.paddingEndMs, paddingMs, defaults.paddingEndMs),
  }
}

async function detectInWorker(
  level: LevelTrack,
  spans: SourceRange[],
  settings: SilenceSettings,
  signal?: AbortSignal,
): Promise<SourceRange[]> {
  // Where there are no workers the same search runs here and holds up the thread until it is done.
  if (typeof Worker === 'undefined') return findSilences(level, spans, settings)
  const request: SilenceWorkerRequest = { id: newId(), level, spans, settings }
  const answer = await askNewWorker<SilenceWorkerAnswer>(
    () => new Worker(new URL('./silence-detection.worker.ts', import.meta.url), { type: 'module' }),
    request,
    { signal, failure: 'The silence detector stopped' },
  )
  // Thrown again on this side, so that analyzeSilence logs it and counts the medium as failed.
  if ('error' in answer) throw new Error(answer.error)
  return answer.ranges
}
