import { reasonOf, TextError } from '@/base/text-error'
import type {
  CaptionCue,
  CaptionItem,
  CaptionPresentation,
  CaptionTranscriptRecord,
  CaptionWord,
  TimelineItem,
} from '@/document/records'
import { coversMost } from '@/document/values/cue-times'
import type { MediaMetadata, SourceRange, Transcript, TranscriptSegment } from '@/storage/records'
import {
  captionItemOf,
  captionSpanOnClip,
  captionStyleTemplate,
  isTranscriptCaption,
  type TranscriptCaptionAttachment,
} from '../captions/caption-items'
import { segmentTranscriptPhrases } from './transcripts'

/** A new number makes all captions take their times from their transcripts once more. */
const CAPTION_TIMING_VERSION = 1

/** Always the same list, by which the lines of new captions are known again. */
const NO_CUES: readonly CaptionCue[] = []

/** Throws when the medium can't be listened to as asked. */
export function assertTranscribable(
  { sourceRanges }: { sourceRanges?: readonly SourceRange[] },
  { mimeType, duration }: Pick<MediaMetadata, 'mimeType' | 'duration'>,
): void {
  if (!/^(audio|video)\//.test(mimeType)) {
    throw new TextError(reasonOf('Only audio and video files can be transcribed', 'errors.needsSpeech'))
  }
  if (sourceRanges?.some(({ end }) => !Number.isFinite(duration) || end > duration)) {
    throw new Error('An explicit audio range is outside the recorded source duration.')
  }
}

const cuesByTranscript = new WeakMap<Transcript, CaptionCue[]>()

/** The lines of a transcript, worked out once: each edit that adds pieces of its medium asks for them. */
export function sourceCuesOf(transcript: Transcript): readonly CaptionCue[] {
  const { mediaId, segments, sourceRanges } = transcript
  const cues =
    cuesByTranscript.get(transcript) ?? transcriptToSourceCues(mediaId, segments, Boolean(sourceRanges))
  cuesByTranscript.set(transcript, cues)
  return cues
}

/** The lines of a transcript in media seconds. Ids by time stay the same when other stretches are heard later. */
export function transcriptToSourceCues(
  mediaId: string,
  segments: readonly TranscriptSegment[],
  stableIds: boolean,
): CaptionCue[] {
  const phrases = stableIds ? segments : segmentTranscriptPhrases(segments)
  return phrases.map(({ text, start, end, words }, at) => {
    const times = stableIds ? `${Math.round(start * 1e6)}-${Math.round(end * 1e6)}-` : ''
    return {
      id: `transcript-${mediaId}-${times}${at}`,
      startSeconds: start,
      endSeconds: end,
      text,
      ...(words && {
        words: words.map(
          (word, place): CaptionWord => ({
            id: `transcript-${mediaId}-word-${Math.round(word.start * 1000)}-${Math.round(word.end * 1000)}-${place}`,
            text: word.text,
            startSeconds: word.start,
            endSeconds: word.end,
            ...(word.confidence !== undefined && { confidence: word.confidence }),
          }),
        ),
      }),
    }
  })
}

/** What a clip gets from the transcript of its medium; null when it plays none of it. */
export function buildClipCaptionAttachment(request: {
  clip: TimelineItem
  transcript: Transcript
  timelineFps: number
  timelineItems: readonly TimelineItem[]
  sourceCues: readonly CaptionCue[]
  defaultCaptionPresentation: CaptionPresentation
  mediaId: string
  /** The clip's captions go, and new ones take their style. */
  replaceExisting?: boolean
}): TranscriptCaptionAttachment | null {
  const { clip, transcript, timelineItems, sourceCues, mediaId, replaceExisting } = request
  if (!captionSpanOnClip(clip, transcript.segments, request.timelineFps)) return null
  const existing = captionItemOf(timelineItems, clip.id)
  const model =
    existing ?? timelineItems.find((item) => isTranscriptCaption(item) && item.source.mediaId === mediaId)
  const cues = (!replaceExisting && existing?.transcript.cues) || NO_CUES
  return {
    clipId: clip.id,
    transcript: captionRecord(transcript, renewCues(cues, sourceCues, transcript.sourceRanges)),
    presentation: request.defaultCaptionPresentation,
    ...(model?.type === 'subtitle' && { style: captionStyleTemplate(model) }),
  }
}

/** The captions with the lines of a newer transcript; null when they have them already. */
export function refreshCaptionTranscript(
  item: TimelineItem,
  mediaId: string,
  transcript: Transcript,
  sourceCues: readonly CaptionCue[],
): CaptionItem | null {
  if (!isTranscriptCaption(item) || item.source.mediaId !== mediaId) return null
  const { cues, sourceTranscriptUpdatedAt, timingVersion } = item.transcript
  const isCurrent =
    sourceTranscriptUpdatedAt === transcript.updatedAt && timingVersion === CAPTION_TIMING_VERSION
  if (isCurrent) return null
  return {
    ...item,
    transcript: captionRecord(transcript, renewCues(cues, sourceCues, transcript.sourceRanges)),
  }
}

function captionRecord({ updatedAt, language }: Transcript, cues: CaptionCue[]): CaptionTranscriptRecord {
  return {
    updatedAt: Date.now(),
    sourceTranscriptUpdatedAt: updatedAt,
    timingVersion: CAPTION_TIMING_VERSION,
    ...(language && { language }),
    cues,
  }
}

/** Pieces of one source have the same lines, so that they are renewed and stored once. */
const renewedCues = new WeakMap<readonly CaptionCue[], WeakMap<readonly CaptionCue[], CaptionCue[]>>()

/**
 * New lines where the source was heard. A line whose words were changed by hand stays in place of the new one, and
 * new lines take over the looks of those that they replace.
 */
function renewCues(
  cues: readonly CaptionCue[],
  heard: readonly CaptionCue[],
  ranges?: readonly SourceRange[],
): CaptionCue[] {
  const known = renewedCues.get(heard) ?? new WeakMap<readonly CaptionCue[], CaptionCue[]>()
  renewedCues.set(heard, known)
  const renewed = known.get(cues) ?? joinCues(cues, heard, ranges)
  known.set(cues, renewed)
  return renewed
}

function joinCues(
  cues: readonly CaptionCue[],
  heard: readonly CaptionCue[],
  ranges?: readonly SourceRange[],
): CaptionCue[] {
  const isHeard = (cue: CaptionCue) => {
    const middle = (cue.startSeconds + cue.endSeconds) / 2
    return !ranges || ranges.some(({ start, end }) => middle >= start && middle < end)
  }
  const kept = cues.filter((cue) => cue.textEditedAt !== undefined || !isHeard(cue))
  const ids = new Set(cues.map(({ id }) => id))
  const renewed = heard.flatMap((cue): CaptionCue[] => {
    if (kept.some((own) => coversMost(own, cue))) return []
    const before = cues.find((own) => coversMost(own, cue))
    // Numbered ids may have named other lines before.
    const isOther = ids.has(cue.id) && before?.id !== cue.id
    const named = isOther ? { ...cue, id: `${cue.id}-${Math.round(cue.startSeconds * 1e6)}` } : cue
    return [before ? withLookOf(before, named) : named]
  })
  return [...kept, ...renewed].sort((a, b) => a.startSeconds - b.startSeconds)
}

function withLookOf(before: CaptionCue, cue: CaptionCue): CaptionCue {
  const { emoji, hidden, presentation, words: styled = [] } = before
  return {
    ...cue,
    ...(emoji && { emoji }),
    ...(hidden && { hidden }),
    ...(presentation && { presentation }),
    ...(cue.words && {
      words: cue.words.map((word) => {
        const own = styled.find(
          ({ text, startSeconds, endSeconds }) =>
            text === word.text && startSeconds < word.endSeconds && endSeconds > word.startSeconds,
        )
        if (!own) return word
        const { emphasis, breakAfter, style, motion } = own
        return {
          ...word,
          ...(emphasis && { emphasis }),
          ...(breakAfter && { breakAfter }),
          ...(style && { style }),
          ...(motion && { motion }),
        }
      }),
    }),
  }
}
