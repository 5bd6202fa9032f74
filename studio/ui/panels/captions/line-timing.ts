import { clampUnit } from '@/base/clamp'
import { endsOf } from '@/base/known-entries'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import type { CaptionCueEdit } from '@/text/captions/cue-edits'
import { MIN_WORD_SECONDS } from '@/text/captions/word-edits'
import type { CaptionPhrase, PhraseWord } from './caption-phrases'

interface TimePoint {
  frame: number
  /** Of the source. */
  seconds: number
}

/** Seconds of the source at a frame of the timeline, on the straight line through two known points. */
function sourceSecondsAt(frame: number, from: TimePoint, to: TimePoint): number {
  const span = to.frame - from.frame
  if (span === 0) return from.seconds
  return from.seconds + ((frame - from.frame) / span) * (to.seconds - from.seconds)
}

/** The edit that brings an end of the line to a time of the timeline, as far as its neighbours allow. */
export function moveLineEnd(
  { caption, cue, words }: CaptionPhrase,
  end: 'start' | 'end',
  timelineSeconds: number,
  bounds: { minStartFrame: number; maxEndFrame: number },
  fps: number,
): CaptionCueEdit {
  const frame = Math.min(bounds.maxEndFrame, Math.max(bounds.minStartFrame, timelineSeconds * fps))
  if (!isTranscriptCaption(caption)) {
    const moved = (frame - caption.from) / fps
    const { startSeconds, endSeconds } = cue
    return end === 'start'
      ? { type: 'cue-timing', startSeconds: Math.min(moved, endSeconds - MIN_WORD_SECONDS), endSeconds }
      : { type: 'cue-timing', startSeconds, endSeconds: moved }
  }
  const [first, last] = endsOf(words)
  const seconds = sourceSecondsAt(frame, startOf(first), endOf(last))
  const { id, startSeconds, endSeconds } = end === 'start' ? first : last
  return end === 'start'
    ? { type: 'word-timing', wordId: id, startSeconds: seconds, endSeconds }
    : { type: 'word-timing', wordId: id, startSeconds, endSeconds: seconds }
}

/** The edit that moves the whole line by frames of the timeline. */
export function moveLine(phrase: CaptionPhrase, frames: number, fps: number): CaptionCueEdit {
  const { startSeconds, endSeconds } = phrase.cue
  if (isTranscriptCaption(phrase.caption)) {
    return { type: 'shift-cue', deltaSeconds: frames * sourceSecondsPerFrame(phrase, fps) }
  }
  const later = frames / fps
  return { type: 'cue-timing', startSeconds: startSeconds + later, endSeconds: endSeconds + later }
}

/** Where the border behind a word lies when the pointer is at this share of the line. */
export function borderAt(
  { startFrame, endFrame }: CaptionPhrase,
  word: PhraseWord,
  next: PhraseWord,
  share: number,
): { frame: number; seconds: number } {
  const [from, to] = [startOf(word), endOf(next)]
  const pointed = startFrame + clampUnit(share) * Math.max(1, endFrame - startFrame)
  const [low, high] = [word.startSeconds + MIN_WORD_SECONDS, next.endSeconds - MIN_WORD_SECONDS]
  const seconds = Math.min(high, Math.max(low, sourceSecondsAt(pointed, from, to)))
  const spoken = to.seconds - from.seconds
  const way = spoken === 0 ? 0 : (seconds - from.seconds) / spoken
  return { frame: Math.round(from.frame + way * (to.frame - from.frame)), seconds }
}

/** Seconds of the source that pass in one frame of the timeline. */
export function sourceSecondsPerFrame({ caption, words }: CaptionPhrase, fps: number): number {
  if (!isTranscriptCaption(caption)) return 1 / fps
  const [first, last] = endsOf(words)
  const [from, to] = [startOf(first), endOf(last)]
  return to.frame === from.frame ? 1 / fps : (to.seconds - from.seconds) / (to.frame - from.frame)
}

function startOf({ startFrame, startSeconds }: PhraseWord): TimePoint {
  return { frame: startFrame, seconds: startSeconds }
}

function endOf({ endFrame, endSeconds }: PhraseWord): TimePoint {
  return { frame: endFrame, seconds: endSeconds }
}
