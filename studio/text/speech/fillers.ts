/*
 * Finds filler words in the speech of timeline clips and rates by ear how much each one sounds
 * like a filler. Detection groups the clips by medium, gets a transcript with word times, applies
 * the caption corrections, matches words and phrases against the settings, and keeps the ranges
 * that the clips show. Scoring is a separate pass over such ranges: it decodes a little sound
 * around each and compares filler labels with speech labels. Both passes work in source seconds
 * keyed by media id, whereas limits and padding in the settings are milliseconds.
 */
import { groupBy } from '@/base/group-by'
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { linesNearClip, showsMiddle } from '@/document/core/caption-timing'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import type { SourceRange, Transcript } from '@/storage/records'
import { mapWithConcurrency } from '@/storage/workspace/map-with-concurrency'
import { getTranscript } from '@/storage/workspace/transcripts'
import { isSpeechClip } from '../captions/caption-items'
import { keyedPositionOfSource } from '../captions/keyed-clip-times'
import { joinSpokenWords, plainWord } from '../captions/spoken-text'
import { withCorrections } from './corrections'
import { speechPorts } from './ports'
import { runMediaTranscriptionJob } from './transcription'
import { transcriptCoversClips } from './transcripts'

export interface FillerSettings {
  fillerWords: Set<string>
  /**
   * Split at white space and compared word by word, so a phrase matches across separate transcript
   * words.
   */
  fillerPhrases: string[]
  /** A longer sound of the same letters was meant. */
  maxSimpleFillerMs: number
  maxPhraseFillerMs: number
  /** Cut away on both sides, up to the words beside. */
  paddingMs: number
}

interface TimedWord {
  text: string
  start: number
  end: number
}

interface FillerRange extends SourceRange {
  text: string
}

/** How surely something sounds like a filler. */
export interface AudioConfidence {
  level: 'high' | 'medium' | 'low' | 'unknown'
  /** That of the best filler label. */
  score: number
  fillerScore: number
  nonFillerScore: number
  /**
   * Where the level is `unknown`, this holds the reason instead, such as 'unavailable media'.
   */
  label: string
}

/**
 * Compared as whole words once both sides have gone through `plainWord`, so a spelling counts only
 * if its plain form is listed.
 */
const HESITATIONS = [
  'um',
  'umm',
  'uhm',
  'uh',
  'uhh',
  'er',
  'err',
  'erm',
  'hm',
  'hmm',
  'mm',
  'mmm',
  'eh',
  'ah',
]
const PHRASES = ['you know', 'i mean', 'sort of', 'kind of', 'or something', 'you see', 'or whatever']
/**
 * Words that often carry meaning too, so only the aggressive preset takes them.
 */
const LOADED_WORDS = ['like', 'basically', 'actually', 'literally', 'honestly', 'obviously', 'anyway']
const LOADED_PHRASES = ['at the end of the day', 'to be honest', 'and stuff', 'and so on', 'if you will']

const LIMITS = { maxSimpleFillerMs: 900, maxPhraseFillerMs: 1400, paddingMs: 40 }

/** English alone. Each one takes what the one before it takes. */
export const FILLER_REMOVAL_PRESETS: readonly {
  id: 'conservative' | 'balanced' | 'aggressive'
  settings: FillerSettings
}[] = [
  { id: 'conservative', settings: { ...LIMITS, fillerWords: new Set(HESITATIONS), fillerPhrases: [] } },
  { id: 'balanced', settings: { ...LIMITS, fillerWords: new Set(HESITATIONS), fillerPhrases: PHRASES } },
  {
    id: 'aggressive',
    settings: {
      ...LIMITS,
      fillerWords: new Set([...HESITATIONS, ...LOADED_WORDS]),
      fillerPhrases: [...PHRASES, ...LOADED_PHRASES],
    },
  },
]

export function fillerSettings(preset: string): FillerSettings {
  return firstOf(FILLER_REMOVAL_PRESETS.filter(({ id }) => id === preset)).settings
}

const FILLER_LABELS = ['a person saying um', 'a person saying uh', 'a hesitating voice']
/**
 * Silence and music count against a filler just as clear speech does. A label must not stand in
 * both lists, or it would raise both scores and leave no margin between them.
 */
const SPEECH_LABELS = ['a person saying a clear word', 'fluent speech', 'silence', 'music']
const MOST_SCORED_AT_ONCE = 4
/** They are heard one by one: the next is made ready meanwhile. */
const MOST_TRANSCRIBED_AT_ONCE = 2
/** Heard beside the word, as a classifier knows little of a fifth of a second. */
const LISTENING_SECONDS = 0.15

const log = createLogger('FillerWords')

/** Word indices, both included, in order and without overlap. */
export function findFillerWordMatches(
  words: readonly TimedWord[],
  settings: FillerSettings,
): { firstIndex: number; lastIndex: number }[] {
  // Fillers, phrases and transcript words all pass through the same `plainWord`, as the
  // comparisons below are exact.
  const fillers = new Set(Array.from(settings.fillerWords, plainWord))
  // Longest first, because the search below takes the first phrase that fits; a short one would
  // otherwise hide a longer one with the same beginning. Phrases left without words are dropped,
  // since `every` on an empty list would match everywhere.
  const phrases = settings.fillerPhrases
    .map((phrase) => phrase.split(/\s+/).map(plainWord).filter(Boolean))
    .filter((phrase) => phrase.length > 0)
    .sort((a, b) => b.length - a.length)
  const texts = words.map((word) => plainWord(word.text))
  // From the start of the first word to the end of the last in ms, pauses between them included:
  // words at 1.2 to 1.4 s and 1.6 to 1.9 s last 700 ms.
  const lasts = (first: number, last: number) => (words[last]!.end - words[first]!.start) * 1000
  const matches: { firstIndex: number; lastIndex: number }[] = []
  for (let at = 0; at < words.length; at++) {
    if (!texts[at]) continue
    // A single filler word goes before a phrase that begins with it. One that lasts too long, say
    // 1000 ms against a limit of 900, can still open a phrase.
    let last = fillers.has(texts[at]!) && lasts(at, at) <= settings.maxSimpleFillerMs ? at : -1
    if (last < 0) {
      // Past the last word `texts` gives undefined, which equals no part, so a phrase can't run
      // over the end and `end` stays a valid index.
      const phrase = phrases.find((parts) => parts.every((part, offset) => texts[at + offset] === part))
      const end = at + (phrase?.length ?? 0) - 1
      if (phrase && lasts(at, end) <= settings.maxPhraseFillerMs) last = end
    }
    if (last < 0) continue
    matches.push({ firstIndex: at, lastIndex: last })
    // The loop's own step then goes on behind the match, which keeps matches from overlapping.
    at = last
  }
  return matches
}

/** The same as source seconds, with the padding where no other word stands. */
export function findFillerRanges(transcript: Transcript, settings: FillerSettings): FillerRange[] {
  // Words of all segments form one list, so a phrase may cross a segment border. `flatMap` makes a
  // new array, and sorting it leaves the transcript as it was.
  const words = transcript.segments
    .flatMap((segment) => segment.words ?? [])
    .sort((a, b) => a.start - b.start)
  const padding = settings.paddingMs / 1000
  return findFillerWordMatches(words, settings).map(({ firstIndex, lastIndex }) => {
    const { start } = words[firstIndex]!
    const { end } = words[lastIndex]!
    // Without a neighbour the start is bounded by 0 and the end by nothing. With 40 ms of padding,
    // a filler at 2.00 to 2.30 s between words that end at 1.98 and start at 2.50 becomes 1.98 to
    // 2.34. The outer `min` and `max` below keep the filler's own span whole even where a
    // neighbour overlaps it.
    const before = words[firstIndex - 1]?.end ?? 0
    const after = words[lastIndex + 1]?.start ?? Number.POSITIVE_INFINITY
    return {
      start: Math.min(start, Math.max(before, start - padding)),
      end: Math.max(end, Math.min(after, end + padding)),
      text: joinSpokenWords(words.slice(firstIndex, lastIndex + 1).map((word) => word.text)),
    }
  })
}

/** The vocabulary is English, and the times of a translation are not those of the speech. */
export class NotSpokenEnglishError extends TextError {
  override name = 'NotSpokenEnglishError'
}

/** What the clips say, as source seconds by media id. A medium that fails is left out; when all do, it throws. */
export async function detectFillersInClips(
  itemIds: readonly string[],
  settings = fillerSettings('conservative'),
  signal?: AbortSignal,
): Promise<Record<string, FillerRange[]>> {
  const { itemById } = ItemsStore.getState()
  const spoken = itemIds.map((id) => itemById.get(id)).filter(isSpeechClip)
  // One entry for each medium, so several clips of it share one transcript and one job.
  const clipsOf = groupBy(spoken, ({ mediaId }) => mediaId)
  let cause: unknown
  const found = await mapWithConcurrency([...clipsOf], MOST_TRANSCRIBED_AT_ONCE, async ([mediaId, clips]) => {
    if (signal?.aborted) return null
    try {
      const transcript = await wordTimedTranscript(mediaId, clips, signal)
      assertSpokenEnglish(transcript)
      // Corrections are applied only after the language check, and the result serves the matching
      // alone; clips then narrow the ranges to what they show.
      return [mediaId, saidBy(clips, findFillerRanges(withCorrections(transcript), settings))] as const
    } catch (error) {
      if (signal?.aborted) return null
      // A language error, once caught, is kept over later errors, so that the person can be told
      // the real reason; otherwise the latest error stands.
      if (!(cause instanceof NotSpokenEnglishError)) cause = error
      log.warn('Filler word detection failed for media', { mediaId, error })
      return null
    }
  })
  // Aborted workers return null like failed ones. Throwing here keeps a stop from passing as a
  // failure or as a partial result.
  signal?.throwIfAborted()
  const heard = found.filter((entry) => entry !== null)
  // A medium without fillers still has its entry here, with an empty list, so finding nothing is
  // no error. Such entries are dropped only from the returned record.
  if (clipsOf.size > 0 && heard.length === 0) {
    if (cause instanceof NotSpokenEnglishError) throw cause
    throw new Error('Could not generate word-timestamp transcript for filler detection', { cause })
  }
  return Object.fromEntries(heard.filter(([, ranges]) => ranges.length > 0))
}

/** Of the ranges of a source those that the clips say. */
function saidBy<Range extends SourceRange>(
  clips: readonly TimelineItem[],
  ranges: readonly Range[],
): Range[] {
  const { fps } = useTimelineStore.getState()
  const { getKeyframesForItem } = KeyframesStore.getState()
  const said = clips.flatMap((clip) => {
    const positionOf = keyedPositionOfSource(getKeyframesForItem(clip.id))
    // A clip with a keyed position has all ranges tested; for others `linesNearClip` narrows them
    // first.
    const near = positionOf ? ranges : linesNearClip(ranges, clip, fps, (range) => range)
    return near.filter(({ start: startSeconds, end: endSeconds }) =>
      showsMiddle({ startSeconds, endSeconds }, clip, fps, positionOf),
    )
  })
  // The set compares by identity, so a range object that several clips yield stays once.
  return [...new Set(said)].sort((a, b) => a.start - b.start)
}

function assertSpokenEnglish({ language, outputMode = 'native' }: Transcript): void {
  // A transcript that names no language passes as English. Only the part before the hyphen counts,
  // so 'en-GB' passes too.
  if (outputMode === 'native' && (!language || language.split('-')[0] === 'en')) return
  throw new NotSpokenEnglishError(newReason('errors.englishFillers'))
}

async function wordTimedTranscript(
  mediaId: string,
  clips: readonly TimelineItem[],
  signal: AbortSignal | undefined,
): Promise<Transcript> {
  const { fps } = useTimelineStore.getState()
  const stored = await getTranscript(mediaId, { readOnly: true })
  // Checked before a job is started, so that a stored transcript in another language costs no new
  // transcription. The caller checks again, for the transcript that a job returns.
  if (stored) assertSpokenEnglish(stored)
  const hasWords = stored?.segments.some((segment) => segment.words?.length)
  const sourceFps = getMediaMetadataById(mediaId)?.fps || fps
  if (stored && hasWords && transcriptCoversClips(stored, clips, fps, sourceFps)) return stored
  // A new transcription is forced only where the stored transcript has no word times at all. One
  // that has words but doesn't cover the clips goes through the job unforced.
  const job = await runMediaTranscriptionJob(mediaId, {
    clipIds: clips.map(({ id }) => id),
    forceTranscription: stored !== null && !hasWords,
    // A transcript may have cost credits.
    joinsTranscript: true,
    deferTimelineSync: true,
    signal,
  })
  if (job.status === 'cancelled') throw new TextError(newReason('errors.transcriptionStopped'))
  return job.transcript
}

/** How surely each one sounds like a filler; `unknown` where it could not be heard. */
export async function scoreFillers<T extends SourceRange>(
  rangesByMediaId: Record<string, T[]>,
): Promise<Record<string, (T & { audioConfidence: AudioConfidence })[]>> {
  const scored: Record<string, (T & { audioConfidence: AudioConfidence })[]> = {}
  for (const [mediaId, ranges] of Object.entries(rangesByMediaId)) {
    // Gives every range of the medium the same `unknown` result, so callers find a confidence on
    // each range even after a failure.
    const withAll = (label: string) => ranges.map((range) => ({ ...range, audioConfidence: unheard(label) }))
    try {
      const source = await resolveMediaUrl(mediaId)
      // Results are paired with their ranges by index below; a null among them marks that one
      // range alone, whereas an error caught here marks the whole medium.
      const confidences =
        source &&
        (await mapWithConcurrency(ranges, MOST_SCORED_AT_ONCE, (range) => hearFiller(source, range)))
      scored[mediaId] = confidences
        ? ranges.map((range, at) => ({
            ...range,
            audioConfidence: confidences[at] ?? unheard('processing error'),
          }))
        : withAll('unavailable media')
    } catch (error) {
      log.warn('Audio confidence scoring failed for media', { mediaId, error })
      scored[mediaId] = withAll('processing error')
    }
  }
  return scored
}

async function hearFiller(source: string, { start, end }: SourceRange): Promise<AudioConfidence | null> {
  const from = Math.max(0, start - LISTENING_SECONDS)
  // The last argument is a length, not an end. A word at 0.10 to 0.30 s is heard from 0 for 0.45
  // s, as the lead-in is cut at the start of the source.
  const sound = await speechPorts.decodeMono(source, from, end + LISTENING_SECONDS - from)
  if (!sound) return null
  const scores = await speechPorts.classifyAudio(sound.samples, sound.rate, [
    ...FILLER_LABELS,
    ...SPEECH_LABELS,
  ])
  if (scores.length === 0) return null
  const best = (labels: readonly string[]) =>
    scores.filter(({ label }) => labels.includes(label)).sort((a, b) => b.score - a.score)[0]
  const filler = best(FILLER_LABELS)
  const fillerScore = filler?.score ?? 0
  const nonFillerScore = best(SPEECH_LABELS)?.score ?? 0
  return {
    level: confidenceLevel(fillerScore, fillerScore - nonFillerScore),
    score: fillerScore,
    fillerScore,
    nonFillerScore,
    label: filler?.label ?? 'filler word',
  }
}

/**
 * The score must be high in itself and also ahead of the best speech label. A filler score of 0.45
 * is high against 0.30, medium against 0.40 and low against 0.44.
 */
function confidenceLevel(score: number, margin: number): 'high' | 'medium' | 'low' {
  if (score >= 0.42 && margin >= 0.12) return 'high'
  return score >= 0.28 && margin >= 0.02 ? 'medium' : 'low'
}

function unheard(label: string): AudioConfidence {
  return { level: 'unknown', score: 0, fillerScore: 0, nonFillerScore: 0, label }
}
